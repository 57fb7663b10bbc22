import { getProductUnit } from '../../product/sale-unit';
import { roundNumber } from '../../frame/round-number';
import { parseDecimal } from '../../frame/typed';
import { convert, getGroup, retailerWeightUnit } from '../../product/units/convert';
import type { Unit } from '../../product/units/table';
import { roundQuantity, quantityInterval } from '../line';
import type { NewLine } from '../types';

/** A line with a stepper: a line of the cart, or an item of a list or an order. */
export type SteppedLine = NewLine & { quantity: number };

/** A line's quantity as it is shown, and by how much one step changes it. */
export interface Amount {
  value: number;
  step: number;
  /** The unit of a weight, such as grams. Undefined if the quantity isn't a weight. */
  unit?: Unit;
}

/**
 * Returns the quantity as it is shown. A weight is in `unit` if that is given, so that the unit doesn't change while
 * the shopper types.
 */
export function shownAmount(
  line: SteppedLine,
  { quantity = line.quantity, unit }: { quantity?: number; unit?: Unit } = {},
): Amount {
  const { product, isCase, isPseudo, soldBy } = line;
  const own = isCase ? undefined : getProductUnit(product, soldBy);
  // Free text that the shopper has entered (`isPseudo`) may have a fractional quantity, such as half a loaf.
  if (!own) return { value: isPseudo ? roundNumber(quantity) : Math.trunc(quantity), step: 1 };
  const shownUnit = unit ?? readableUnit(own, quantity);
  const shown = (stored: number) => roundQuantity(convert(stored, weightUnit(), { to: shownUnit }).value);
  const step = shown(quantityInterval(line, soldBy));
  const value = shown(quantity);
  // Two decimals aren't enough for steps such as 1/8 lb: eight steps would be more than a pound.
  return { value: roundNumber(step) === step ? roundNumber(value) : value, step, unit: shownUnit };
}

/** Converts a shown number to the quantity that is stored on the line. */
export const storedQuantity = (value: number, unit?: Unit): number =>
  unit ? roundQuantity(convert(value, unit, { to: weightUnit() }).value) : value;

/**
 * Returns the number that was typed, or undefined as long as the text has no digit. Returns NaN if the number isn't a
 * multiple of `step`, such as half a piece, or 130 g in steps of 100 g.
 */
export function parseAmount(text: string, step: number): number | undefined {
  if (!/\p{N}/u.test(text)) return undefined;
  const value = parseDecimal(text) ?? NaN;
  const steps = value / step;
  return Math.abs(steps - Math.round(steps)) < 1e-6 ? value : NaN;
}

/** Returns the unit in which lines store weights. */
const weightUnit = (): Unit | string => retailerWeightUnit() ?? '';

/** Returns kilograms instead of grams from 1 kg on. */
function readableUnit(unit: Unit, quantity: number): Unit {
  const units = getGroup()?.units.mass?.units ?? [];
  if (unit.type !== 'mass' || unit.size !== 1 || !units.length) return unit;
  return units.findLast(({ size }) => (1000 * quantity) / size >= 1) ?? units[0];
}
