import { ApplicationRef, NgZone, inject } from '@angular/core';

/**
 * A button that says by `aria-busy` that it works takes no second press, nor does its form another Enter: whoever does the
 * work needn't see to that. It says so only from the next frame on, and a busy device hears both taps of a double tap before
 * that. Nor does Enter submit a form whose button is to be enabled by what was typed just before.
 */
export function takeOnePress(): void {
  const [app, zone] = [inject(ApplicationRef), inject(NgZone)];
  let last: Element | null;
  const catchUp = () => zone.run(() => app.tick());
  const check = (event: Event) => {
    const button = (event.target as Element).closest('.button');
    if (button && button === last) catchUp();
    if (button?.matches('[aria-busy=true], :disabled')) {
      event.preventDefault();
      event.stopPropagation();
    }
    last = button;
  };
  const enter = ({ key, target }: KeyboardEvent) => {
    if (key === 'Enter' && target instanceof HTMLInputElement && target.form) catchUp();
  };
  zone.runOutsideAngular(() => {
    document.addEventListener('click', check, { capture: true });
    document.addEventListener('keydown', enter, { capture: true });
  });
}
