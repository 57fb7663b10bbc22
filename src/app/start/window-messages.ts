import { inject } from '@angular/core';
import { Retailer } from '../frame/config/retailer';
import { AppEvents, Events } from '../frame/events';
import { tryParseUrl } from '../frame/url';

declare module '../frame/events' {
  interface AppEvents {
    /** A page in a frame or another window has sent a message without a name. */
    message: unknown;
  }
}

/**
 * Emits messages from other windows and frames as events with the names that the messages have. Only accepts messages
 * from pages of this shop and of its back end.
 */
export function emitWindowMessages(): void {
  const [events, retailer] = [inject(Events), inject(Retailer)];
  window.addEventListener('message', ({ data, origin, source }) => {
    // The origin "null" proves nothing, because all pages without an origin have it.
    const isOwn = source === window || (origin !== 'null' && origin === location.origin);
    if (!isOwn && !(tryParseUrl(origin) && retailer.isBackEndUrl(origin))) return;
    const name = typeof data?.name === 'string' && data.name ? data.name : 'message';
    events.emit(name as keyof AppEvents, data as never);
  });
}
