import { JUST_REGISTERED_KEY, USER_ERRORS } from '../../account/enums';
import type { UserSettings } from '../../account/types';
import type { RetailerSettings } from '../../frame/config/types';
import { tryParseJson } from '../../frame/json';
import { type DeviceKey, onDevice } from '../../frame/kept';
import type { Enrichment } from './types';
import { toRoundedNumber, toShortText } from './values';

interface KeptSession {
  username?: string;
  userId?: number | string;
  purchaseCounter?: number;
}

export interface Sources {
  retailer?: RetailerSettings;
  /** The shopper's account. Rejects with `USER_ERRORS.NOT_LOGGED_IN` for a guest. */
  user: Promise<UserSettings>;
  /** Called with a message for each problem. */
  warn: (message: string) => void;
}

const readStored = <T>(key: DeviceKey) => tryParseJson<T | null>(onDevice.getItem(key), null);

/** Collects data about the shopper, the branch and the currency, which is then added to the analytics events. */
export async function collectEnrichment({ retailer, user, warn }: Sources): Promise<Enrichment> {
  const found: Enrichment = {};
  const reportProblem = (message: string) => {
    warn(message);
    found.withError = true;
  };
  let session: KeptSession | null = null;
  try {
    session = readStored<KeptSession>('session');
    const isFirst = readStored(JUST_REGISTERED_KEY);
    if (typeof isFirst === 'boolean') found.isFirst = isFirst ? 'true' : 'false';
    found.branchId = toShortText(readStored('branchId') || readStored('zentaroBranchId') || 0);
  } catch {
    reportProblem('analytics error on storage in prepare enrichment data');
  }
  const addUserData = (settings: Partial<UserSettings>) => {
    found.userEmail = toShortText(settings.email || session?.username);
    found.userId = toShortText(settings.id ?? session?.userId);
    found.purchaseCounter = toRoundedNumber(settings.purchaseCounter ?? session?.purchaseCounter ?? 0);
    if (retailer?.settings.enableSendingExternalUserId) found.foreignId = toShortText(settings.externalForeignId);
  };
  try {
    addUserData(await user);
  } catch (error) {
    if (error !== USER_ERRORS.NOT_LOGGED_IN) {
      reportProblem('analytics error on user data');
      addUserData({});
    }
  }
  found.currencyCode = toShortText(retailer?.currencyCode);
  if (!found.currencyCode) reportProblem('analytics error on currency');
  return found;
}
