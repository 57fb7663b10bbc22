import { Injectable, inject } from '@angular/core';
import { Events } from '../frame/events';
import type {} from './chosen-area';

/** The state of the search for the next delivery slot. */
@Injectable({ providedIn: 'root' })
export class UpcomingDelivery {
  /** True while the next slot and its area are loading. "user.fetchArea.finish" is emitted at the end. */
  fetchingUserArea = false;
  /** Whether the area has no free delivery slots. */
  noAvailableDeliverySlots = false;

  constructor() {
    inject(Events).on('config.branchAreaId.set', () => (this.noAvailableDeliverySlots = false));
  }
}
