import { display } from '../../frame/filters/display';
import { GroupName, QV_UNITS, Unit, UnitType } from './table';

/** How many of the metric group's smallest unit the smallest US one makes. */
const US_TO_EU: Record<UnitType, number> = { mass: 28.349523125, volume: 29.5735295625, length: 2.54, unit: 1 };

export interface ConvertOptions {
  /** The target unit; else one of the retailer's group. */
  to?: Unit | string;
  /** Takes the unit of the group that fits the amount. */
  convertInGroup?: boolean;
  /** The smallest unit that may be taken, by its size. */
  minUnitSize?: number;
}
export interface Amount {
  value: number;
  /** In how many parts of the unit the amount makes sense. */
  accuracy: number;
  names: Partial<Record<string, string[]>>;
}

/** The retailer's units: US customary or metric ones, by the name of its weight unit. Nothing until it is known. */
export function getGroup() {
  const { defaultWeightUnitNames: names = {}, currencySymbol, retailer } = display;
  if (!retailer) return undefined;
  const unit = Object.values(names)
    .map(name => QV_UNITS.BY_NAME[name.toLowerCase()])
    .find(Boolean);
  const name: GroupName = unit?.groupName ?? (currencySymbol === '$' ? 'us' : 'eu');
  return { name, units: QV_UNITS.GROUPS[name] };
}

/** An amount in another unit. One whose unit isn't known, or measures something else, stays as it is. */
export function convert(value: number, unit: Unit | string, options: ConvertOptions = {}): Amount {
  const from = unitOf(unit);
  if (!from) return { value, accuracy: 100, names: { [display.language.culture]: [String(unit)] } };
  const wanted = options.to ? unitOf(options.to) : fitting(value, from, options);
  const to = wanted?.type === from.type ? wanted : from;
  // Pieces have many words, and one for several: "12 units" stay what the product calls them.
  const names =
    to.universal && typeof unit === 'string'
      ? { ...to.names, [QV_UNITS.LANGUAGE_BY_NAME[unit.toLowerCase()]]: [unit] }
      : to.names;
  return { value: to === from ? value : (value * base(from)) / base(to), accuracy: 100, names };
}

const unitOf = (unit: Unit | string) => (typeof unit === 'string' ? QV_UNITS.BY_NAME[unit.toLowerCase()] : unit);

const base = ({ group, type, size }: Unit) => size * (group === 'us' ? US_TO_EU[type] : 1);

/** The largest unit of which there is at least one; the unit itself when it needn't change. */
function fitting(value: number, from: Unit, { convertInGroup, minUnitSize = 0 }: ConvertOptions): Unit {
  const group = from.universal ? from.group : (getGroup()?.name ?? from.group);
  if (group === from.group && !convertInGroup) return from;
  const units = (QV_UNITS.GROUPS[group][from.type]?.units ?? []).filter(unit => unit.size >= minUnitSize);
  const amount = Math.abs(value) * base(from);
  return units.findLast(unit => amount / base(unit) >= 1) ?? units[0] ?? from;
}
