import { inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { Api } from '../frame/api/api';
import { isOutage } from '../frame/api/outage';
import { MOBILE_SERVICE_ID } from '../frame/enums';
import { quietly } from '../frame/quietly';
import { FRESH_MS, lastUse, whenBack } from '../frame/when-back';
import { StartAfresh } from './start-afresh';

const HOUR = 60 * 60_000;
/** Offers, prices, times and all that the retailer has set may be others by then. */
const OLD_AFTER = 3 * HOUR;
const CHECK_EVERY = 6 * HOUR;
/** Who has gone on for longer, before the back end answered, isn't interrupted any more. */
const SOON = 5000;

/**
 * Whoever comes back finds the shop of today: a page that has been open for some hours starts afresh when it is looked at
 * again, and so does one for which there is a newer release, or whose shopper has moved to another branch in another tab.
 * Only once the back end has answered, or a page without a network would take the place of the shop.
 */
export function followVersions(): void {
  const [api, afresh, chosen] = [inject(Api), inject(StartAfresh), inject(ChosenArea)];
  const openedAt = Date.now();
  const usedAt = lastUse();
  let isOld = false;
  let checking: Promise<void> | undefined;

  const checkActiveVersion = async () => {
    const now = Date.now();
    // Who has only looked at a message goes on where they are.
    isOld ||= now - openedAt >= OLD_AFTER && now - usedAt() >= FRESH_MS;
    const isDue = !!qv.version && now - openedAt >= CHECK_EVERY;
    const hasMoved = () => chosen.isVisiting && !chosen.isQueryBranch;
    if (!(isOld || isDue || hasMoved()) || afresh.isHalfDone) return;
    const url = `/v2/services/${MOBILE_SERVICE_ID}/versions/active`;
    const asked = api.request<{ version?: string }>({ url }, { fireAndForgot: true });
    const answer = await asked.catch(failure => (isOutage(failure) ? undefined : { version: undefined }));
    if (usedAt() > now && Date.now() - now > SOON) return;
    if (!answer) throw undefined;
    const { version = qv.version } = answer;
    if (isOld || hasMoved() || (qv.version && version !== qv.version)) await afresh.start();
  };
  const look = () => (checking ??= checkActiveVersion().finally(() => (checking = undefined)));
  // A phone that falls asleep over the answer would miss that it is looked at again.
  setInterval(() => document.hidden || quietly(look()), CHECK_EVERY);
  addEventListener('focus', () => quietly(look()));
  whenBack(look);
}
