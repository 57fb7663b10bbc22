import { Pipe, PipeTransform } from '@angular/core';
import { settings } from '../../frame/filters/settings';
import { ConvertOptions, convert } from './convert';
import { Unit } from './table';

/** An amount with the name of its unit, such as "1.5 kg"; nothing for none. */
export function qvUnits(
  value: number | null | undefined,
  unit?: Unit | string | null,
  options: ConvertOptions & { separator?: string; language?: string } = {},
): string {
  if (!value) return '';
  if (!unit) return decimal(value);
  const { value: amount, names } = convert(value, unit, options);
  const label = [options.language, settings.language.culture, 'en'].map(culture => names[culture ?? '']).find(Boolean);
  return decimal(amount) + (options.separator ?? ' ') + (label?.[0] ?? '');
}

/** With two digits after the point at most. */
const decimal = (value: number) => (/\.\d{3}|e-/.test(String(value)) ? value.toFixed(2) : String(value));

@Pipe({ name: 'qvUnits', pure: false })
export class QvUnitsPipe implements PipeTransform {
  readonly transform = qvUnits;
}
