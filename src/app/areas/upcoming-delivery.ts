import { Injectable, inject } from '@angular/core';
import { Events } from '../frame/events';
import type {} from './chosen-area';

/** The state of the search for the next delivery slot. */
@Injectable({ providedIn: 'root' })
export class UpcomingDelivery {
  /** True while the next slot and its area are loading. "user.fetchArea.finish" is emitted at the end. */
  fetchingUserArea = false;
  /** Whether the last search found no free delivery slots in the current area. False after a change of area. */
  noAvailableDeliverySlots = false;

  constructor() {
    inject(Events).on('config.branchAreaId.set', () => (this.noAvailableDeliverySlots = false));
  }
}
