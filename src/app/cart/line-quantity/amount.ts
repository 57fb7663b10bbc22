import { getProductUnit } from '../../product/sale-unit';
import { display } from '../../frame/filters/display';
import { roundNumber } from '../../frame/round-number';
import { numberIn } from '../../frame/typed';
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

/** In `unit` if it is weighed: who types goes on in the one that they began with. */
export function shownAmount(
  line: SteppedLine,
  { quantity = line.quantity, unit }: { quantity?: number; unit?: Unit } = {},
): Amount {
  const { product, isCase, isPseudo, soldBy } = line;
  const own = isCase ? undefined : getProductUnit(product, soldBy);
  // Of what the shopper described there may be half a one.
  if (!own) return { value: isPseudo ? roundNumber(quantity) : Math.trunc(quantity), step: 1 };
  const shownUnit = unit ?? readable(own, quantity);
  const shown = (stored: number) => roundNumber(convert(stored, weightUnit(), { to: shownUnit }).value);
  return { value: shown(quantity), step: shown(quantityInterval(line, soldBy)), unit: shownUnit };
}

/** The quantity that a line keeps for a shown number. */
export const storedQuantity = (value: number, unit?: Unit): number =>
  unit ? cleanQuantity(convert(value, unit, { to: weightUnit() }).value) : value;

/**
 * What a typed text means where an amount comes in such steps: nothing yet while it has no digit, and NaN for what isn't
 * to be had, such as half a piece, or 130 g where 100 g are the step.
 */
export function typedValue(text: string, step: number): number | undefined {
  if (!/\p{N}/u.test(text)) return undefined;
  const value = numberIn(text) ?? NaN;
  const steps = value / step;
  return Math.abs(steps - Math.round(steps)) < 1e-6 ? value : NaN;
}

/** By name, as quantities are kept in it. */
const weightUnit = (): string => Object.values(display.defaultWeightUnitNames ?? {})[0] ?? '';

/** Grams give way to kilograms from the first one on. */
function readable(unit: Unit, quantity: number): Unit {
  const units = getGroup()?.units.mass?.units ?? [];
  if (unit.type !== 'mass' || unit.size !== 1 || !units.length) return unit;
  return units.findLast(({ size }) => (1000 * quantity) / size >= 1) ?? units[0];
}
