import { Pipe, PipeTransform } from '@angular/core';
import { currency } from '../../frame/filters/currency';
import { display } from '../../frame/filters/display';
import { unitNameFor } from './amount';
import { convert, getGroup } from './convert';
import { QV_UNITS } from './table';

/** The word before the amount in a unit price, by culture. */
const PER: Record<string, string> = { en: 'per ', he: 'ל-', ru: 'за ', es: 'por ', fr: 'le ', ar: 'لكل ' };
const perWord = () => PER[display.language.culture] ?? PER['en'];

export interface UnitPrice {
  names: Partial<Record<string, string[]>>;
  normalizer: number;
  price: number;
}

/**
 * Converts `price` for `amount` of a unit to the price of the usual amount, such as 100 grams. Returns undefined if
 * there is no unit price, for example for a single piece.
 */
export function normalizePrice(
  price: number,
  amount: number,
  unitName: string,
  quantityNormalizer?: number,
): UnitPrice | undefined {
  const unit = QV_UNITS.BY_NAME[unitName.toLowerCase()];
  const group = unit?.universal ? unit.group : getGroup()?.name;
  const target = unit && group && QV_UNITS.NORMALIZERS[group][unit.type];
  if (!target) return undefined;
  const override = target.type === 'mass' ? display.retailer?.displayedPriceMeasureUnit : undefined;
  const normalizer = Number(override) || target.normalizer;
  const converted = convert(amount, unit, { to: target }).value;
  if (target.universal && converted <= normalizer) return undefined;
  const quantity = (target.type === 'unit' && quantityNormalizer) || undefined;
  const shown = normalizer === target.normalizer ? undefined : convert(normalizer, target, { convertInGroup: true });
  const names = { ...(shown?.names ?? target.names) };
  const [first] = Object.values(names)[0] ?? [];
  // Uses the product's own name for the unit, except for pieces, whose name may be a plural.
  if (!unit.universal && QV_UNITS.BY_NAME[first?.toLowerCase() ?? ''] === unit) {
    const culture = QV_UNITS.LANGUAGE_BY_NAME[unitName.toLowerCase()];
    names[culture] = [unitName, ...(names[culture] ?? []).filter(each => each !== unitName)];
  }
  return {
    names,
    normalizer: quantity ?? shown?.value ?? normalizer,
    price: price / (converted / (quantity ?? normalizer)),
  };
}

/** Returns a unit price as text, such as "$2.00 per 100 g". Empty if there is none. */
export function qvUnitsPrice(
  price: number | null | undefined,
  amount: number | null | undefined,
  unitName: string | null | undefined,
  culture: string = display.language.culture,
  quantityNormalizer?: number | string | null,
  lengthNormalizer?: string | null,
): string {
  const result = price && amount && unitName && normalizePrice(price, amount, unitName, Number(quantityNormalizer));
  if (!result) return '';
  const { names } = result;
  const perOne = result.normalizer === 1;
  const perMeter = lengthNormalizer === '1' && result.normalizer === 100 && names['en']?.includes('meter');
  const text = currency(perMeter ? result.price / 100 : result.price);
  const normalizer = perMeter ? 1 : result.normalizer;
  const label = (names[culture] ?? names[display.language.culture] ?? names['en'])?.[0] ?? '';
  if (culture === 'fr' && label === 'unité') return `${text} ${perOne ? '' : normalizer + ' '}l'${label}`;
  if (!perOne) return `${text} ${perWord()}${normalizer} ${unitNameFor(label, normalizer)}`;
  return culture === 'he' ? `${text} ל${label}` : text + ' ' + perWord() + label;
}

/** Returns a unit price as text. The back end has calculated the price, and sends the name of the unit. */
export const qvDynamicUnitsPrice = (price: number | null | undefined, unit: string | null | undefined): string =>
  price && unit ? `${currency(price)} ${perWord()}${unit}` : '';

@Pipe({ name: 'qvUnitsPrice', pure: false })
export class QvUnitsPricePipe implements PipeTransform {
  readonly transform = qvUnitsPrice;
}

@Pipe({ name: 'qvDynamicUnitsPrice', pure: false })
export class QvDynamicUnitsPricePipe implements PipeTransform {
  readonly transform = qvDynamicUnitsPrice;
}
