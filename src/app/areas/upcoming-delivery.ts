import { Injectable } from '@angular/core';

/** What the search for the next delivery has told so far. */
@Injectable({ providedIn: 'root' })
export class UpcomingDelivery {
  /** It is being looked for, and with it the area; "user.fetchArea.finish" tells its end. */
  fetchingUserArea = false;
  /** Nothing is delivered in the coming days. */
  noAvailableDeliverySlots = false;
}
