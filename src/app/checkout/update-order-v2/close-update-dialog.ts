import type { Events } from '../../frame/events';
import { wait } from '../../frame/wait';

declare module '../../frame/events' {
  interface AppEvents {
    /** Asks the dialog for editing an order to close. */
    'order.update.timeslot.close': void;
    /** The order has moved to its new slot. */
    'order.update.timeslot.finish': void;
    /** An update has ended, successfully or not. The dialog hides its loading indicator. */
    'order.update.timeslot.stop-loading': void;
  }
}

export const isUpdateDialogOpen = (): boolean => !!document.querySelector('.edit-order-v2');

/**
 * Closes the dialog for editing an order, if it is open. Resolves when the URL no longer names the dialog, or after
 * `delay` milliseconds.
 */
export async function closeUpdateDialog(events: Events, delay = 1000): Promise<void> {
  if (!isUpdateDialogOpen()) return;
  const closed = events.next('dialogUrlManager.routeChanged');
  events.emit('order.update.timeslot.close');
  await Promise.race([closed, wait(delay)]);
}
