import { DestroyRef, Directive, ElementRef, NgZone, afterNextRender, inject, output } from '@angular/core';

/** Tells, at the end of a list that grows, that the shopper is about to see it. */
@Directive({ selector: '[scrolledToEnd]' })
export class ScrolledToEnd {
  readonly scrolledToEnd = output();

  constructor() {
    const element = inject<ElementRef<Element>>(ElementRef).nativeElement;
    const destroyed = inject(DestroyRef);
    const zone = inject(NgZone);
    const tell = (entries: IntersectionObserverEntry[]) =>
      entries.at(-1)!.isIntersecting && zone.run(() => this.scrolledToEnd.emit());
    afterNextRender(() => {
      const margins = { rootMargin: '200px', scrollMargin: '200px' } as IntersectionObserverInit;
      const observer = new IntersectionObserver(tell, margins);
      observer.observe(element);
      destroyed.onDestroy(() => observer.disconnect());
    });
  }
}
