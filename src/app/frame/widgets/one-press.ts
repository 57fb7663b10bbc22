import { ApplicationRef, NgZone, inject } from '@angular/core';

/**
 * A button that works takes no second press. It says so by `aria-busy` or `disabled`, but only from the next frame on,
 * and a busy device hears both taps of a double tap before that; keys heed no `aria-busy` at all.
 */
export function takeOnePress(): void {
  const [app, zone] = [inject(ApplicationRef), inject(NgZone)];
  let last: Element | null;
  const check = (event: Event) => {
    const button = (event.target as Element).closest('.button');
    if (button && button === last) {
      zone.run(() => app.tick());
      if (button.matches('[aria-busy=true], :disabled')) {
        event.preventDefault();
        event.stopPropagation();
      }
    }
    last = button;
  };
  zone.runOutsideAngular(() => document.addEventListener('click', check, { capture: true }));
}
