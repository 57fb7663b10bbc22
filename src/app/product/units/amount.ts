import { Pipe, PipeTransform } from '@angular/core';
import { display } from '../../frame/filters/display';
import { translate } from '../../frame/filters/translate';
import { ConvertOptions, convert } from './convert';
import { Unit } from './table';

/** Returns an amount with the name of its unit, such as "1.5 kg". Empty if the amount is missing or 0. */
export function qvUnits(
  value: number | null | undefined,
  unit?: Unit | string | null,
  options: ConvertOptions & { separator?: string; language?: string } = {},
): string {
  if (!value) return '';
  if (!unit) return formatDecimal(value);
  const { value: amount, names } = convert(value, unit, options);
  const label = [options.language, display.language.culture, 'en'].map(culture => names[culture ?? '']).find(Boolean);
  return formatDecimal(amount) + (options.separator ?? ' ') + unitNameFor(label?.[0] ?? '', amount);
}

/** Translation keys of the units whose names have a plural. Other units are mostly shown as abbreviations. */
const WRITTEN_OUT = ['units', 'pieces', 'pounds', 'ounces', 'fluid ounces', 'pints', 'quarts', 'gallons'];

/** Returns the name of a unit in the form that fits the number: "units" for 12, even if the product says "unit". */
export function unitNameFor(name: string, count: number): string {
  const { translations, plurals = {} } = display.language;
  const isForm = (text: string) => [text, translations[text], ...Object.values(plurals[text] ?? {})].includes(name);
  const text = WRITTEN_OUT.find(isForm);
  return text ? translate(text, count) : name;
}

/** Formats a number with at most two decimals. */
const formatDecimal = (value: number) => (/\.\d{3}|e-/.test(String(value)) ? value.toFixed(2) : String(value));

@Pipe({ name: 'qvUnits', pure: false })
export class QvUnitsPipe implements PipeTransform {
  readonly transform = qvUnits;
}
