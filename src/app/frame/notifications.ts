import { Injectable } from '@angular/core';

/** Push messages to this device. */
@Injectable({ providedIn: 'root' })
export class Notifications {
  /** Where the messages go, once the shopper allows them. */
  data: { token?: string; service?: 'FCM' | 'APN' } = {};
}
