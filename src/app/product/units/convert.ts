import { display } from '../../frame/filters/display';
import { GroupName, QV_UNITS, Unit, UnitType } from './table';

/** How many of the smallest metric unit make one of the smallest US unit. For example, an ounce has 28.35 grams. */
const US_TO_EU: Record<UnitType, number> = { mass: 28.349523125, volume: 29.5735295625, length: 2.54, unit: 1 };

export interface ConvertOptions {
  /** The target unit. By default, US units are converted if the retailer uses metric ones, and the other way round. */
  to?: Unit | string;
  /** Whether to convert also between units that the retailer uses, such as 1500 grams to kilograms. */
  convertInGroup?: boolean;
  /** The smallest unit to which amounts may be converted, given by its `Unit.size`. */
  minUnitSize?: number;
}
export interface Amount {
  value: number;
  /** Always 100. No code reads it yet. */
  accuracy: number;
  names: Partial<Record<string, string[]>>;
}

/** Returns the unit in which the retailer weighs products. Its name may be known in only some of the languages. */
export const retailerWeightUnit = (): Unit | undefined =>
  Object.values(display.defaultWeightUnitNames ?? {})
    .map(name => QV_UNITS.BY_NAME[name.toLowerCase()])
    .find(Boolean);

/**
 * Returns the units that the retailer uses, US or metric. This follows from its weight unit, or else from its currency.
 * Undefined until the retailer is known.
 */
export function getGroup() {
  const { currencySymbol, retailer } = display;
  if (!retailer) return undefined;
  const name: GroupName = retailerWeightUnit()?.groupName ?? (currencySymbol === '$' ? 'us' : 'eu');
  return { name, units: QV_UNITS.GROUPS[name] };
}

/**
 * Converts an amount to another unit. Returns it unchanged if its unit is unknown, or if the units don't fit together,
 * such as kilograms and litres.
 */
export function convert(value: number, unit: Unit | string, options: ConvertOptions = {}): Amount {
  const from = findUnit(unit);
  if (!from) return { value, accuracy: 100, names: { [display.language.culture]: [String(unit)] } };
  const wanted = options.to ? findUnit(options.to) : fittingUnit(value, from, options);
  const to = wanted?.type === from.type ? wanted : from;
  // There are many words for pieces. Keeps the one that the product uses, such as "units" in "12 units".
  const names =
    to.universal && typeof unit === 'string'
      ? { ...to.names, [QV_UNITS.LANGUAGE_BY_NAME[unit.toLowerCase()]]: [unit] }
      : to.names;
  return { value: to === from ? value : (value * baseSize(from)) / baseSize(to), accuracy: 100, names };
}

const findUnit = (unit: Unit | string) => (typeof unit === 'string' ? QV_UNITS.BY_NAME[unit.toLowerCase()] : unit);

const baseSize = ({ group, type, size }: Unit) => size * (group === 'us' ? US_TO_EU[type] : 1);

/**
 * Returns the largest unit that isn't larger than the amount: kilograms for 1500 grams, but grams for 300 grams.
 * Returns `from` if no conversion is needed.
 */
function fittingUnit(value: number, from: Unit, { convertInGroup, minUnitSize = 0 }: ConvertOptions): Unit {
  const group = from.universal ? from.group : (getGroup()?.name ?? from.group);
  if (group === from.group && !convertInGroup) return from;
  const units = (QV_UNITS.GROUPS[group][from.type]?.units ?? []).filter(unit => unit.size >= minUnitSize);
  const amount = Math.abs(value) * baseSize(from);
  return units.findLast(unit => amount / baseSize(unit) >= 1) ?? units[0] ?? from;
}
