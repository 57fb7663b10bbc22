import { inject } from '@angular/core';
import { Retailer } from '../frame/config/retailer';
import { AppEvents, Events } from '../frame/events';
import { tryParseUrl } from '../frame/url';

declare module '../frame/events' {
  interface AppEvents {
    /** A page in a frame or another window says something that has no name. */
    message: unknown;
  }
}

/** Hands on, as events by their name, what pages of this shop and of its back end tell this window. */
export function followWindowMessages(): void {
  const [events, retailer] = [inject(Events), inject(Retailer)];
  window.addEventListener('message', ({ data, origin, source }) => {
    // Pages without an origin all call theirs "null".
    const isOwn = source === window || (origin !== 'null' && origin === location.origin);
    if (!isOwn && !(tryParseUrl(origin) && retailer.isOwnAddress(origin))) return;
    const name = typeof data?.name === 'string' && data.name ? data.name : 'message';
    events.emit(name as keyof AppEvents, data as never);
  });
}
