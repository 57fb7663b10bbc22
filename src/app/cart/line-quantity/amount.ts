import { getProductUnit } from '../../product/sale-unit';
import { display } from '../../frame/filters/display';
import { roundNumber } from '../../frame/round-number';
import { convert, getGroup } from '../../product/units/convert';
import type { Unit } from '../../product/units/table';
import { cleanQuantity, quantityInterval } from '../line';
import type { NewLine } from '../types';

/** A cart line, or an item of a list or an order in its place. */
export type SteppedLine = NewLine & { quantity: number };

/** A line's quantity as the shopper reads it, and what one step changes. */
export interface Amount {
  value: number;
  step: number;
  /** Grams or kilograms, whichever reads better; none for what is counted. */
  unit?: Unit;
}

export function shownAmount(line: SteppedLine): Amount {
  const { product, quantity, isCase, isPseudo, soldBy } = line;
  const own = isCase ? undefined : getProductUnit(product, soldBy);
  // Of what the shopper described there may be half a one.
  if (!own) return { value: isPseudo ? roundNumber(quantity) : Math.trunc(quantity), step: 1 };
  const unit = readable(own, quantity);
  const shown = (stored: number) => roundNumber(convert(stored, weightUnit(), { to: unit }).value);
  return { value: shown(quantity), step: shown(quantityInterval(line, soldBy)), unit };
}

/** The quantity that a line keeps for a shown number. */
export const storedQuantity = (value: number, unit?: Unit): number =>
  unit ? cleanQuantity(convert(value, unit, { to: weightUnit() }).value) : value;

/** Small numbers of a unit come in steps: nobody weighs 130 g where 100 g are the step. */
export const isWholeSteps = (value: number, step: number): boolean =>
  Math.round(value * 100) % Math.round(step * 100) === 0;

/** By name, as quantities are kept in it. */
const weightUnit = (): string => Object.values(display.defaultWeightUnitNames ?? {})[0] ?? '';

/** Grams give way to kilograms from the first one on. */
function readable(unit: Unit, quantity: number): Unit {
  const units = getGroup()?.units.mass?.units ?? [];
  if (unit.type !== 'mass' || unit.size !== 1 || !units.length) return unit;
  return units.findLast(({ size }) => (1000 * quantity) / size >= 1) ?? units[0];
}
