import { Injectable, Injector, inject } from '@angular/core';
import { DialogAvailability } from './dialogs/dialog-availability';
import { hubRetailer } from './mobile-data';
import type { PushMessage } from './shell/native-shell';
import { fetchPart } from './fetch-part';

declare module './events' {
  interface AppEvents {
    /** As the next one, nothing listens to it so far. */
    'qvNotifications.tokenChanged': void;
    'qvNotifications.notificationAccepted': PushMessage & Record<string, unknown>;
  }
}

/** Push messages to this device. */
@Injectable({ providedIn: 'root' })
export class Notifications {
  private readonly availability = inject(DialogAvailability);
  private readonly injector = inject(Injector);

  /** Where the messages go, once the shopper allows them. */
  data: { token?: string; service?: 'FCM' | 'APN' } = {};

  /** Asks the shopper and tells the back end where to send. A hub sends its shops' messages itself. */
  async register(): Promise<void> {
    if (hubRetailer()?.id || !(globalThis.nativeShell ?? qv.push)) return;
    await this.availability.requestDialog('NOTIFICATIONS');
    const { connectPush } = await fetchPart(() => import('./push'));
    await connectPush(this.injector);
  }
}
