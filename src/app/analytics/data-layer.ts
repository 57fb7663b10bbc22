import { Injectable } from '@angular/core';
import { EventName } from './enums';

/** What a shop event is about. */
export interface DataLayerPayload {
  data?: Record<string, unknown>;
  products?: unknown[];
  promotion?: unknown;
  wishListItem?: unknown;
}

/** Records shop events for the analytics providers. There are none yet. */
@Injectable({ providedIn: 'root' })
export class DataLayer {
  push(_event: EventName, _payload?: DataLayerPayload): void {
    // Nobody listens yet.
  }

  /** Adds to the trail by which lost purchases are found; `isLogged` also tells the back end. */
  pushDebug(_message: string, _isLogged = false): void {
    // Nobody listens yet.
  }

  /** What ties an order to the visit. Callers don't wait for it for long. */
  getGaParams(): Promise<Record<string, unknown>> {
    return Promise.resolve({});
  }
}
