import {
  DestroyRef,
  Directive,
  ElementRef,
  NgZone,
  OnChanges,
  afterNextRender,
  inject,
  input,
  output,
} from '@angular/core';

/**
 * Tells, at the end of a list that grows, that the shopper is about to see it; and again when the list has grown and
 * still leaves room on the screen.
 */
@Directive({ selector: '[scrolledToEnd]' })
export class ScrolledToEnd implements OnChanges {
  readonly scrolledToEnd = output();
  /** Its length, or whatever else is another one whenever it has grown. */
  readonly endOf = input.required<unknown>();
  private readonly element = inject<ElementRef<Element>>(ElementRef).nativeElement;
  private observer?: IntersectionObserver;

  constructor() {
    const destroyed = inject(DestroyRef);
    const zone = inject(NgZone);
    const tell = (entries: IntersectionObserverEntry[]) =>
      entries.at(-1)!.isIntersecting && zone.run(() => this.scrolledToEnd.emit());
    afterNextRender(() => {
      const margins = { rootMargin: '100% 0%', scrollMargin: '100% 0%' } as IntersectionObserverInit;
      this.observer = new IntersectionObserver(tell, margins);
      this.observer.observe(this.element);
      destroyed.onDestroy(() => this.observer!.disconnect());
    });
  }

  /** An element that is observed anew is told of where it is. */
  ngOnChanges(): void {
    this.observer?.unobserve(this.element);
    this.observer?.observe(this.element);
  }
}
