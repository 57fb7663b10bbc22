import { inject } from '@angular/core';
import { Session } from '../../account/session';
import type { UserSettings } from '../../account/types';
import { User } from '../../account/user';
import { ChosenArea } from '../../areas/chosen-area';
import { Config } from '../../frame/config/config';
import { getStoredDetails } from '../address/given-details';
import { DEFAULT_AFTER_FIRST_ORDER, ReceiptTypeId, SUBSTITUTE_PREFERENCES, SubstitutePreference } from '../enums';
import { OrderDraft } from '../order-draft';

/**
 * Fills in the preferences that aren't set for this order yet: those that are stored on the device, otherwise defaults.
 */
export function fillInPreferences(): void {
  const [draft, substitutions] = [inject(OrderDraft), offeredSubstitutions(inject(ChosenArea))];
  const { preferences: before = {} } = getStoredDetails(inject(Session).getUserLoginData()?.uid);
  draft.leaveByTheDoor ??= before.leaveByTheDoor;
  draft.receiptOption ??= before.receiptOption ?? preselectedReceiptOption(inject(Config), inject(User).settings);
  draft.substitutePreference ??= substitutions.find(each => each === before.substitutePreference) ?? substitutions[0];
}

/** Returns what the branch can do about products that are out of stock, in the order in which the options appear. */
export function offeredSubstitutions(chosen: ChosenArea): SubstitutePreference[] {
  const { ALLOW, CALL_ME, DO_NOT_ALLOW, SEND_SMS, WHATSAPP } = SUBSTITUTE_PREFERENCES;
  const { availableSubstitutePreferences: available } = chosen.getBranchSettings();
  return [WHATSAPP, SEND_SMS, CALL_ME, ALLOW, DO_NOT_ALLOW].filter(each => available?.[each]);
}

/**
 * Returns the preselected kind of receipt: the shopper's last choice if there is one and the retailer wants that,
 * otherwise the retailer's default.
 */
function preselectedReceiptOption({ retailer }: Config, { receiptTypeId }: UserSettings): ReceiptTypeId | undefined {
  const { receiptAfterFirstOrder, receiptDefault } = retailer!.settings;
  const isDefault = Number(receiptAfterFirstOrder) === DEFAULT_AFTER_FIRST_ORDER.DEFAULT;
  return ((!isDefault && receiptTypeId) || Number(receiptDefault) || undefined) as ReceiptTypeId | undefined;
}
