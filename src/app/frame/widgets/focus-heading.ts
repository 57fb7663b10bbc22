import { DestroyRef, Injector, afterNextRender } from '@angular/core';

/**
 * Focuses the first heading inside an element after the next rendering. Call this when new content replaces the tapped
 * button. The keyboard then continues from the heading, and a screen reader reads it.
 */
export function focusHeading(injector: Injector, of: string | HTMLElement): void {
  // The shopper may have left the screen before the content was ready.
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
