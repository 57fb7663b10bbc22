import { DestroyRef, Directive, ElementRef, NgZone, OnInit, inject, input } from '@angular/core';
import { Root } from '../root';

/**
 * Knows whether its element is visible, or less than a screen's height away. Keeps the element's height when its
 * content is removed. Long lists draw their items in groups, and only while the group is near:
 *
 *     @for (from of starts; track from) {
 *       <div class="group" [nearScreen]="from < 12" #group="nearScreen">
 *         @if (group.near) {
 *           @for (product of products.slice(from, from + 6); track product.id) { ... }
 *         }
 *       </div>
 *     }
 *     .group:empty { height: calc(3 * var(--tile-height)) }
 */
@Directive({
  selector: '[nearScreen]',
  exportAs: 'nearScreen',
  host: { '[style.height.px]': 'near ? null : (height ?? heightBefore())' },
})
export class NearScreen implements OnInit {
  /**
   * The value of `near` until the element's position is known. Pass true if the element is probably visible when the
   * screen opens. Later changes of this input have no effect.
   */
  readonly isSeenFirst = input(false, { alias: 'nearScreen' });
  /** The element's height until its content is drawn: the one that it had when the shopper left the screen. */
  readonly heightBefore = input<number>();
  protected height?: number;
  private readonly root = inject(Root);
  private isNear = false;

  constructor() {
    const element = inject<ElementRef<Element>>(ElementRef).nativeElement;
    // Created inside Angular's zone, so that Angular updates the screen after each call.
    const observer = inject(NgZone).run(
      () =>
        new IntersectionObserver(
          entries => {
            const { isIntersecting, boundingClientRect } = entries.at(-1)!;
            if (this.near) this.height = boundingClientRect.height;
            this.isNear = isIntersecting;
          },
          { rootMargin: '100% 0%', scrollMargin: '100% 0%' } as IntersectionObserverInit,
        ),
    );
    observer.observe(element);
    inject(DestroyRef).onDestroy(() => observer.disconnect());
  }

  ngOnInit(): void {
    this.isNear = this.isSeenFirst();
  }

  /** Whether the element is near the visible part of the screen. Always true while the page is printed. */
  get near(): boolean {
    return this.isNear || this.root.isPrinted;
  }
}
