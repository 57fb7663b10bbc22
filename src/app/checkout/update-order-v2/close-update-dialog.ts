import type { Events } from '../../frame/events';
import { wait } from '../../frame/wait';

declare module '../../frame/events' {
  interface AppEvents {
    /** The dialog in which an order is edited is to close. */
    'order.update.timeslot.close': void;
    /** The order has moved to its new slot. */
    'order.update.timeslot.finish': void;
    /** Nothing is on its way any more, whatever came of it. */
    'order.update.timeslot.stop-loading': void;
  }
}

export const isUpdateDialogOpen = (): boolean => !!document.querySelector('.edit-order-v2');

/** Closes the dialog in which an order is edited, if it is open. Goes on once the address has lost it, or after that time. */
export async function closeUpdateDialog(events: Events, delay = 1000): Promise<void> {
  if (!isUpdateDialogOpen()) return;
  const closed = events.next('dialogUrlManager.routeChanged');
  events.emit('order.update.timeslot.close');
  await Promise.race([closed, wait(delay)]);
}
