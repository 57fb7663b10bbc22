import type { UserSettings } from '../account/types';
import type { ChosenArea } from '../areas/chosen-area';
import type { EbtEligible } from '../cart/ebt';
import type { Config } from '../frame/config/config';
import { tryParseJson } from '../frame/json';
import type { ValidationResult } from '../checkout/types';
import type { EbtEntered } from './types';

/** Whether a branch accepts food stamps and cash benefits of EBT cards. */
export interface EbtBranchSettings {
  eBTSnapAllowed?: boolean;
  eBTCashAllowed?: boolean;
}

/** Returns the EBT settings of the current branch. A branch without settings accepts food stamps and cash benefits. */
export function ebtBranchSettings({ retailer }: Config, { branch }: ChosenArea): EbtBranchSettings {
  const branches = tryParseJson<Record<number, EbtBranchSettings>>(retailer?.settings.eBTBranchSettings, {});
  return branches[branch?.id ?? 0] ?? { eBTSnapAllowed: true, eBTCashAllowed: true };
}

/** Whether the shopper may pay with an EBT card in this branch, and the order has products that it can pay. */
export function isEbtOffered(
  config: Config,
  chosen: ChosenArea,
  { id }: UserSettings,
  { snap, cash }: EbtEligible,
): boolean {
  const allowed = tryParseJson<unknown>(config.retailer?.settings.eBTAllowedUsers, []);
  const isAllowed = !Array.isArray(allowed) || !allowed.length || allowed.map(Number).includes(id!);
  return (
    isAllowed &&
    Object.values(ebtBranchSettings(config, chosen)).includes(true) &&
    (snap.totalWithTax !== 0 || cash.totalWithTax !== 0)
  );
}

/**
 * Returns the problems with the amounts entered for an EBT card, by the id of the field. If the amounts are only too
 * high together, the problem is shown at the field for cash benefits. Call `recalculate` with the same amounts first,
 * because the limits depend on them.
 */
export function ebtProblems(
  { fsAmount, cbAmount }: EbtEntered,
  { snap, cash }: EbtEligible,
): { ebtFSAmount?: string; ebtCBAmount?: string } {
  const tooMuch = 'Amount exceeded eligibility';
  if ((fsAmount ?? 0) > snap.immutableWithoutTax) return { ebtFSAmount: tooMuch };
  return (cbAmount ?? 0) > cash.totalWithTax ? { ebtCBAmount: tooMuch } : {};
}

/** Selector of the fields for the amounts. A branch may show only one of them. */
export const EBT_AMOUNTS = '#ebtFSAmount, #ebtCBAmount';

/** Returns why these amounts can't be used to pay, or undefined if they can. */
export function findEbtProblem(entered: EbtEntered = {}, eligible: EbtEligible): ValidationResult | undefined {
  const [wrong] = Object.entries(ebtProblems(entered, eligible)).find(([, problem]) => problem) ?? [];
  if (wrong) return { selector: `#${wrong}` };
  if (entered.fsAmount || entered.cbAmount) return undefined;
  return { msg: 'Please enter EBT SNAP or EBT cash amount', selector: EBT_AMOUNTS };
}
