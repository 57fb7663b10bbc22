import { DestroyRef, Injector, afterNextRender } from '@angular/core';

/**
 * For what takes the place of the button that was pressed: once it is drawn, the keyboard goes on from its heading, and a
 * screen reader says that.
 */
export function focusHeading(injector: Injector, of: string | HTMLElement): void {
  // The shopper may have left the screen meanwhile.
  if (injector.get(DestroyRef).destroyed) return;
  const focus = () => {
    const place = typeof of === 'string' ? document.querySelector(of) : of;
    const heading = place?.querySelector<HTMLElement>('h1, h2');
    if (!heading) return;
    heading.tabIndex = -1;
    heading.focus({ preventScroll: true });
  };
  afterNextRender(focus, { injector });
}
