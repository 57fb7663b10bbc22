import { inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { Api } from '../frame/api/api';
import { isOutage } from '../frame/api/outage';
import { MOBILE_SERVICE_ID } from '../frame/enums';
import { quietly } from '../frame/quietly';
import { FRESH_MS, trackLastInput, onReturnOrReconnect } from '../frame/when-back';
import { StartAfresh } from './start-afresh';

const HOUR = 60 * 60_000;
/** On a page of this age, offers, prices, slots and the retailer's settings may be out of date. */
const OLD_AFTER = 3 * HOUR;
const CHECK_EVERY = 6 * HOUR;
/**
 * Before a reload, the app waits for a response of the back end. If that takes longer than this, in milliseconds, and
 * the shopper has used the page meanwhile, the app doesn't reload.
 */
const SOON = 5000;

/**
 * Reloads the app when the shopper returns to a page that has been open for some hours. Also does so if there is a
 * newer release, or if the shopper has moved to another branch in another tab. Waits for a response of the back end
 * before that, because without a network, the reload would replace the shop with an error page.
 */
export function reloadWheneverOutdated(): void {
  const [api, afresh, chosen] = [inject(Api), inject(StartAfresh), inject(ChosenArea)];
  const openedAt = Date.now();
  const usedAt = trackLastInput();
  let isOld = false;
  let checking: Promise<void> | undefined;

  const checkActiveVersion = async () => {
    const now = Date.now();
    // A page that was in use a few minutes ago doesn't become old yet, because the shopper may only have looked at
    // another app for a moment. Once a page is old, it stays old.
    isOld ||= now - openedAt >= OLD_AFTER && now - usedAt() >= FRESH_MS;
    const isDue = !!qv.version && now - openedAt >= CHECK_EVERY;
    const hasMoved = () => chosen.isVisiting && !chosen.isQueryBranch;
    if (!(isOld || isDue || hasMoved()) || afresh.wouldLoseWork) return;
    const url = `/v2/services/${MOBILE_SERVICE_ID}/versions/active`;
    const asked = api.request<{ version?: string }>({ url }, { fireAndForgot: true });
    const answer = await asked.catch(failure => (isOutage(failure) ? undefined : { version: undefined }));
    if (usedAt() > now && Date.now() - now > SOON) return;
    if (!answer) throw undefined;
    const { version = qv.version } = answer;
    if (isOld || hasMoved() || (qv.version && version !== qv.version)) await afresh.reloadUnlessBusy();
  };
  const checkOnce = () => (checking ??= checkActiveVersion().finally(() => (checking = undefined)));
  // Doesn't check while the page is hidden. If the phone fell asleep during the request, this check would still be in
  // progress when the shopper returns, and `checkOnce` wouldn't start a new one.
  setInterval(() => document.hidden || quietly(checkOnce()), CHECK_EVERY);
  addEventListener('focus', () => quietly(checkOnce()));
  onReturnOrReconnect(checkOnce);
}
