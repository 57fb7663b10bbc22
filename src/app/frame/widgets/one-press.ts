import { ApplicationRef, NgZone, inject } from '@angular/core';

/**
 * Ignores taps on a `.button` that is disabled or busy (`aria-busy`), and Enter in its form, so that a second tap
 * doesn't repeat what the button does. When a second tap on the same button, or Enter, follows quickly, Angular may not
 * have set these attributes yet. So this updates the page first.
 */
export function ignoreRepeatedPresses(): void {
  const [app, zone] = [inject(ApplicationRef), inject(NgZone)];
  let last: Element | null;
  const updatePage = () => zone.run(() => app.tick());
  const blockIfBusy = (event: Event) => {
    const button = (event.target as Element).closest('.button');
    if (button && button === last) updatePage();
    if (button?.matches('[aria-busy=true], :disabled')) {
      event.preventDefault();
      event.stopPropagation();
    }
    last = button;
  };
  const updateBeforeEnter = ({ key, target }: KeyboardEvent) => {
    if (key === 'Enter' && target instanceof HTMLInputElement && target.form) updatePage();
  };
  zone.runOutsideAngular(() => {
    document.addEventListener('click', blockIfBusy, { capture: true });
    document.addEventListener('keydown', updateBeforeEnter, { capture: true });
  });
}
