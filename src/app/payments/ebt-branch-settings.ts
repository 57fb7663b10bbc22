import type { UserSettings } from '../account/types';
import type { ChosenArea } from '../areas/chosen-area';
import type { EbtEligible } from '../cart/ebt';
import type { Config } from '../frame/config/config';
import { tryParseJson } from '../frame/json';
import type { ValidationResult } from '../checkout/types';
import type { EbtEntered } from './types';

/** What EBT cards may pay with in a branch. */
export interface EbtBranchSettings {
  eBTSnapAllowed?: boolean;
  eBTCashAllowed?: boolean;
}

/** Those of the current branch; one without any takes both. */
export function ebtBranchSettings({ retailer }: Config, { branch }: ChosenArea): EbtBranchSettings {
  const branches = tryParseJson<Record<number, EbtBranchSettings>>(retailer?.settings.eBTBranchSettings, {});
  return branches[branch?.id ?? 0] ?? { eBTSnapAllowed: true, eBTCashAllowed: true };
}

/** An EBT card can pay something of this cart, and this shopper may use one here. */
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
 * What is wrong with the amounts for an EBT card, by the field's id. Stamps come first, and cash may pay what they leave:
 * where both together are too much, the stamps are right. `eligible` has been recalculated for them.
 */
export function ebtProblems(
  { fsAmount, cbAmount }: EbtEntered,
  { snap, cash }: EbtEligible,
): { ebtFSAmount?: string; ebtCBAmount?: string } {
  const tooMuch = 'Amount exceeded eligibility';
  if ((fsAmount ?? 0) > snap.immutableWithoutTax) return { ebtFSAmount: tooMuch };
  return (cbAmount ?? 0) > cash.totalWithTax ? { ebtCBAmount: tooMuch } : {};
}

/** The fields for them, of which a branch may have one. */
export const EBT_AMOUNTS = '#ebtFSAmount, #ebtCBAmount';

/** Why an order can't be paid with these amounts. */
export function findEbtProblem(entered: EbtEntered = {}, eligible: EbtEligible): ValidationResult | undefined {
  const [wrong] = Object.entries(ebtProblems(entered, eligible)).find(([, problem]) => problem) ?? [];
  if (wrong) return { selector: `#${wrong}` };
  if (entered.fsAmount || entered.cbAmount) return undefined;
  return { msg: 'Please enter EBT SNAP or EBT cash amount', selector: EBT_AMOUNTS };
}
