import { inject } from '@angular/core';
import { isOpen, isServable } from '../areas/area-index';
import { ChosenArea, storedBranchId } from '../areas/chosen-area';
import type { Failure } from '../frame/api/types';
import { Config } from '../frame/config/config';
import { Retailer } from '../frame/config/retailer';
import type { RetailerSettings } from '../frame/config/types';
import { Events } from '../frame/events';
import { wait } from '../frame/wait';
import { whenBack } from '../frame/when-back';
import { StartAfresh } from './start-afresh';

/** The shopper may be in the middle of something: for so long, in milliseconds, they are left to it. */
const AGAIN_AFTER = 3000;

/**
 * While the shop is open the retailer may close it, or give up the branch or the area where the shopper is, or open their own
 * branch again. The app starts afresh then, as a start knows what to do. Only what has changed since the last one counts, so
 * no start leads to another.
 */
export function followRetailer(): void {
  const [afresh, chosen, config, events, retailer] = [
    inject(StartAfresh),
    inject(ChosenArea),
    inject(Config),
    inject(Events),
    inject(Retailer),
  ];
  let isFollowing = false;

  /** What a start goes by. */
  const basis = ({ status = 0, branches }: RetailerSettings) => {
    const branch = branches.find(({ id }) => id === chosen.branch?.id);
    const area = branch?.areas?.find(({ id }) => id === chosen.branchAreaId);
    return [status, !!branch && isOpen(branch), !!area && isServable(area)].join();
  };
  /** Of the shopper's own branch, for which another may stand in. */
  const isOwnOpen = ({ branches }: RetailerSettings) =>
    branches.some(branch => branch.id === storedBranchId() && isOpen(branch));
  const hasChanged = (what: (settings: RetailerSettings) => unknown) =>
    what(retailer.current!) !== what(config.retailer!);
  const follow = async () => {
    if (isFollowing) return;
    isFollowing = true;
    while (hasChanged(basis) || hasChanged(isOwnOpen)) {
      // What is being ordered in the other branch stays, as that one is open.
      if (await afresh.start({ isOver: hasChanged(basis) })) break;
      await wait(AGAIN_AFTER);
    }
    isFollowing = false;
  };

  events.on('retailer.renewed', () => void follow());
  events.on('qvApi.response', ({ status, data }) => {
    const isSuspect = status >= 500 || (data as Failure | null)?.error === 'Branch not found';
    // The first one is asked for until it comes.
    if (isSuspect && !document.hidden && config.retailer) retailer.check();
  });
  // It is fetched again once it is old.
  whenBack(() => retailer.getRetailerSettings());
}
