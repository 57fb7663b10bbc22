import { DestroyRef, Directive, ElementRef, NgZone, afterNextRender, inject } from '@angular/core';

/**
 * Keeps a product's action bar at the lower edge while the shopper scrolls. Meanwhile, the product has the class
 * "sticky-actions", and the accessibility bar is moved up, so that it doesn't cover the action bar.
 */
@Directive({ selector: '[qvStickyActions]', host: { style: 'position: var(--bar); inset-block-end: 0; z-index: 1' } })
export class QvStickyActions {
  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const zone = inject(NgZone);
    const place = document.createElement('div');
    const bar = document.getElementById('NagishLiBar')?.style;
    const margin = bar?.marginBottom ?? '';

    const updateSticky = () =>
      setSticky(place.getBoundingClientRect().top > element.getBoundingClientRect().bottom + 1);
    const setSticky = (isSticky: boolean) => {
      element.closest('.product')?.classList.toggle('sticky-actions', isSticky);
      bar?.setProperty('margin-bottom', isSticky ? '90px' : margin, isSticky ? 'important' : '');
    };
    const resized = new ResizeObserver(updateSticky);

    afterNextRender(() => {
      element.after(place);
      zone.runOutsideAngular(() => document.addEventListener('scroll', updateSticky, { capture: true, passive: true }));
      resized.observe(element.closest('.product') ?? element);
    });
    inject(DestroyRef).onDestroy(() => {
      document.removeEventListener('scroll', updateSticky, { capture: true });
      resized.disconnect();
      setSticky(false);
    });
  }
}
