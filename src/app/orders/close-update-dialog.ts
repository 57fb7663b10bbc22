import type { Events } from '../frame/events';

declare module '../frame/events' {
  interface AppEvents {
    /** The dialog in which an order is edited is to close. */
    'order.update.timeslot.close': void;
  }
}

/** Closes the dialog in which an order is edited, if it is open, and gives it time to go. */
export async function closeUpdateDialog(events: Events, delay = 1000): Promise<void> {
  if (!document.querySelector('.edit-order-v2')) return;
  events.emit('order.update.timeslot.close');
  await new Promise(resolve => setTimeout(resolve, delay));
}
