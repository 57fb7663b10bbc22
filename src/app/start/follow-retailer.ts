import { inject } from '@angular/core';
import { ChosenArea, storedBranchId } from '../areas/chosen-area';
import { isOpen, isServable } from '../areas/usable-areas';
import type { Failure } from '../frame/api/types';
import { Config } from '../frame/config/config';
import { Retailer } from '../frame/config/retailer';
import type { RetailerSettings } from '../frame/config/types';
import { Events } from '../frame/events';
import { wait } from '../frame/wait';
import { onReturnOrReconnect } from '../frame/when-back';
import { StartAfresh } from './start-afresh';

/** If the shopper is in the middle of something, the app tries to reload again after this time, in milliseconds. */
const AGAIN_AFTER = 3000;

/**
 * Reloads the app if the shop, the shopper's branch or their area has closed or reopened, because the start of the app
 * can handle that. Only changes since the last start count, so a reload can't cause another one.
 */
export function reloadOnRetailerChange(): void {
  const [afresh, chosen, config, events, retailer] = [
    inject(StartAfresh),
    inject(ChosenArea),
    inject(Config),
    inject(Events),
    inject(Retailer),
  ];
  let isFollowing = false;

  /**
   * Returns what decides how the app starts: the shop's status, and whether the current branch and area are available.
   */
  const startConditions = ({ status = 0, branches }: RetailerSettings) => {
    const branch = branches.find(({ id }) => id === chosen.branch?.id);
    const area = branch?.areas?.find(({ id }) => id === chosen.branchAreaId);
    return [status, !!branch && isOpen(branch), !!area && isServable(area)].join();
  };
  /**
   * Whether the shopper's own branch is open. The device stores the id of this branch even while the shopper is in
   * another one, for example because their own is closed.
   */
  const isOwnOpen = ({ branches }: RetailerSettings) =>
    branches.some(branch => branch.id === storedBranchId() && isOpen(branch));
  const hasChanged = (what: (settings: RetailerSettings) => unknown) =>
    what(retailer.latestSettings!) !== what(config.retailer!);
  const reloadIfChanged = async () => {
    if (isFollowing) return;
    isFollowing = true;
    while (hasChanged(startConditions) || hasChanged(isOwnOpen)) {
      // With `isOver`, the app also reloads during the checkout. That isn't necessary if only the shopper's own branch
      // has reopened, because they can still place their order in the current branch.
      if (await afresh.reloadUnlessBusy({ isOver: hasChanged(startConditions) })) break;
      await wait(AGAIN_AFTER);
    }
    isFollowing = false;
  };

  events.on('retailer.renewed', () => void reloadIfChanged());
  events.on('qvApi.response', ({ status, data }) => {
    const isSuspect = status >= 500 || (data as Failure | null)?.error === 'Branch not found';
    // Before `config.retailer` is set, no check is needed, because the configuration is still being requested.
    if (isSuspect && !document.hidden && config.retailer) retailer.check();
  });
  // This requests the settings again if the cached ones are old.
  onReturnOrReconnect(() => retailer.getRetailerSettings());
}
