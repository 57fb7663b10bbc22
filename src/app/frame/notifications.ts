import { Injectable, Injector, inject } from '@angular/core';
import { DialogAvailability } from './dialogs/dialog-availability';
import { hubRetailer } from './mobile-data';
import type { PushMessage } from './shell/native-shell';
import { fetchPart } from './fetch-part';

declare module './events' {
  interface AppEvents {
    /** Nothing listens to this event or to the next one so far. */
    'qvNotifications.tokenChanged': void;
    'qvNotifications.notificationAccepted': PushMessage & Record<string, unknown>;
  }
}

/** Registers this device for push messages. */
@Injectable({ providedIn: 'root' })
export class Notifications {
  private readonly availability = inject(DialogAvailability);
  private readonly injector = inject(Injector);

  /** The device's push token and its service. Empty until the push service has returned the token. */
  data: { token?: string; service?: 'FCM' | 'APN' } = {};

  /**
   * Asks the shopper for permission, and sends the push token to the back end. Does nothing if the shop belongs to a
   * hub (a portal for the shops of several retailers), because the hub sends the messages itself.
   */
  async register(): Promise<void> {
    if (hubRetailer()?.id || !(globalThis.nativeShell ?? qv.push)) return;
    await this.availability.requestDialog('NOTIFICATIONS');
    const { connectPush } = await fetchPart(() => import('./push'));
    await connectPush(this.injector);
  }
}
