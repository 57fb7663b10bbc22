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
 * For an element at the end of a growing list. Emits when the element comes near the screen. Emits again if the list
 * has grown, but the element is still near.
 */
@Directive({ selector: '[scrolledToEnd]' })
export class ScrolledToEnd implements OnChanges {
  readonly scrolledToEnd = output();
  /** The list's length, or another value that changes whenever the list grows. */
  readonly endOf = input.required<unknown>();
  private readonly element = inject<ElementRef<Element>>(ElementRef).nativeElement;
  private observer?: IntersectionObserver;

  constructor() {
    const destroyed = inject(DestroyRef);
    const zone = inject(NgZone);
    const emitIfNear = (entries: IntersectionObserverEntry[]) =>
      entries.at(-1)!.isIntersecting && zone.run(() => this.scrolledToEnd.emit());
    afterNextRender(() => {
      const margins = { rootMargin: '100% 0%', scrollMargin: '100% 0%' } as IntersectionObserverInit;
      this.observer = new IntersectionObserver(emitIfNear, margins);
      this.observer.observe(this.element);
      destroyed.onDestroy(() => this.observer!.disconnect());
    });
  }

  /** Observes the element again, because the observer then reports its position even if that hasn't changed. */
  ngOnChanges(): void {
    this.observer?.unobserve(this.element);
    this.observer?.observe(this.element);
  }
}
