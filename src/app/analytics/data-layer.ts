import { Injectable } from '@angular/core';
import { EventName } from './enums';

/** What a shop event is about. */
export interface DataLayerPayload {
  data?: Record<string, unknown>;
  products?: unknown[];
  promotion?: unknown;
}

/** Records shop events for the analytics providers. There are none yet. */
@Injectable({ providedIn: 'root' })
export class DataLayer {
  push(_event: EventName, _payload?: DataLayerPayload): void {
    // Nobody listens yet.
  }
}
