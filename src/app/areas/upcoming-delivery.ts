import { Injectable, inject } from '@angular/core';
import { Events } from '../frame/events';
import type {} from './chosen-area';

/** What the search for the next delivery has told so far. */
@Injectable({ providedIn: 'root' })
export class UpcomingDelivery {
  /** It is being looked for, and with it the area; "user.fetchArea.finish" tells its end. */
  fetchingUserArea = false;
  /** Nothing is delivered in the coming days, as far as is known of the area. */
  noAvailableDeliverySlots = false;

  constructor() {
    inject(Events).on('config.branchAreaId.set', () => (this.noAvailableDeliverySlots = false));
  }
}
