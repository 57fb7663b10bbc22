import { DestroyRef, Directive, ElementRef, NgZone, OnInit, inject, input } from '@angular/core';
import { Root } from '../root';

/**
 * Says whether its element is within a screen of being seen, and keeps the height of what was drawn there. Long lists
 * draw their items in groups that exist only then:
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
  /** Whether the first paint shows it; what it says later doesn't count. */
  readonly isSeenFirst = input(false, { alias: 'nearScreen' });
  /** As long as it hasn't been drawn: how high it was when the shopper was here before. */
  readonly heightBefore = input<number>();
  protected height?: number;
  private readonly root = inject(Root);
  private isNear = false;

  constructor() {
    const element = inject<ElementRef<Element>>(ElementRef).nativeElement;
    // Made in the zone, so that a check follows each report.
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

  get near(): boolean {
    return this.isNear || this.root.isPrinted;
  }
}
