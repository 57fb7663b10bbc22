import { DestroyRef, Injector, afterNextRender } from '@angular/core';

/**
 * Focuses the first heading inside an element after the next rendering. For content that replaces the tapped button:
 * the keyboard continues from there, and a screen reader reads the heading.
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
