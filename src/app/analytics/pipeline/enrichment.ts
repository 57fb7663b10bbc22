import { JUST_REGISTERED_KEY, USER_ERRORS } from '../../account/enums';
import type { UserSettings } from '../../account/types';
import type { RetailerSettings } from '../../frame/config/types';
import { tryParseJson } from '../../frame/json';
import { type DeviceKey, onDevice } from '../../frame/kept';
import type { Enrichment } from './types';
import { number, text } from './values';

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

const stored = <T>(key: DeviceKey) => tryParseJson<T | null>(onDevice.getItem(key), null);

/** Collects the data about the shopper, the branch and the currency that is added to every event. */
export async function gather({ retailer, user, warn }: Sources): Promise<Enrichment> {
  const found: Enrichment = {};
  const fail = (message: string) => {
    warn(message);
    found.withError = true;
  };
  let session: KeptSession | null = null;
  try {
    session = stored<KeptSession>('session');
    const isFirst = stored(JUST_REGISTERED_KEY);
    if (typeof isFirst === 'boolean') found.isFirst = isFirst ? 'true' : 'false';
    found.branchId = text(stored('branchId') || stored('zentaroBranchId') || 0);
  } catch {
    fail('analytics error on storage in prepare enrichment data');
  }
  const add = (settings: Partial<UserSettings>) => {
    found.userEmail = text(settings.email || session?.username);
    found.userId = text(settings.id ?? session?.userId);
    found.purchaseCounter = number(settings.purchaseCounter ?? session?.purchaseCounter ?? 0);
    if (retailer?.settings.enableSendingExternalUserId) found.foreignId = text(settings.externalForeignId);
  };
  try {
    add(await user);
  } catch (error) {
    if (error !== USER_ERRORS.NOT_LOGGED_IN) {
      fail('analytics error on user data');
      add({});
    }
  }
  found.currencyCode = text(retailer?.currencyCode);
  if (!found.currencyCode) fail('analytics error on currency');
  return found;
}
