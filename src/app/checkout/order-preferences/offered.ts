import type { UserSettings } from '../../account/types';
import type { ChosenArea } from '../../areas/chosen-area';
import type { Config } from '../../frame/config/config';
import { DEFAULT_AFTER_FIRST_ORDER, ReceiptTypeId, SUBSTITUTE_PREFERENCES, SubstitutePreference } from '../enums';

/** The ways to treat what is missing, the best known first. */
export function offeredSubstitutions(chosen: ChosenArea): SubstitutePreference[] {
  const { ALLOW, CALL_ME, DO_NOT_ALLOW, SEND_SMS, WHATSAPP } = SUBSTITUTE_PREFERENCES;
  const { availableSubstitutePreferences: available } = chosen.getBranchSettings();
  return [WHATSAPP, SEND_SMS, CALL_ME, ALLOW, DO_NOT_ALLOW].filter(each => available?.[each]);
}

/** How the receipt comes until the shopper says otherwise: as the last time, where the retailer wants that. */
export function firstReceiptOption({ retailer }: Config, { receiptTypeId }: UserSettings): ReceiptTypeId | undefined {
  const { receiptAfterFirstOrder, receiptDefault } = retailer!.settings;
  const isDefault = Number(receiptAfterFirstOrder) === DEFAULT_AFTER_FIRST_ORDER.DEFAULT;
  return ((!isDefault && receiptTypeId) || Number(receiptDefault) || undefined) as ReceiptTypeId | undefined;
}
