import {
  Component,
  DoCheck,
  ElementRef,
  NgZone,
  afterNextRender,
  DestroyRef,
  inject,
  input,
  viewChild,
} from '@angular/core';
import { FILTERS } from '../../frame/filters/filters';
import { LoadFailed } from '../../frame/widgets/load-failed';
import type { CategoriesType } from '../enums';
import { NoResultsMessage } from '../no-results-message';
import { ProductList } from '../product-list/product-list';
import type { ProductPages } from '../product-pages';
import type { ToolBar } from '../tool-bar/tool-bar';

/** The products of a screen as they come: placeholders at first, then tiles, and why there are none. */
@Component({
  selector: 'paged-products',
  imports: [FILTERS, LoadFailed, NoResultsMessage, ProductList],
  templateUrl: './paged-products.html',
  styleUrl: './paged-products.scss',
})
export class PagedProducts implements DoCheck {
  readonly pages = input.required<ProductPages>();
  /** Offers to clear the filters when they leave nothing. */
  readonly toolBar = input<ToolBar>();
  readonly byFamily = input(false);
  readonly categoryType = input<CategoriesType>();
  readonly boostProductTags = input<readonly number[]>();
  readonly source = input.required<string>();

  private readonly end = viewChild.required<ElementRef<Element>>('end');
  private observer?: IntersectionObserver;
  private seen = 0;

  constructor() {
    const zone = inject(NgZone);
    const destroyed = inject(DestroyRef);
    afterNextRender(() => {
      this.observer = zone.run(
        () =>
          new IntersectionObserver(
            entries => entries.at(-1)!.isIntersecting && !this.pages().failed && void this.pages().more(),
            { rootMargin: '100% 0%', scrollMargin: '100% 0%' } as IntersectionObserverInit,
          ),
      );
      this.observer.observe(this.end().nativeElement);
      destroyed.onDestroy(() => this.observer!.disconnect());
    });
  }

  /** A short page may leave the end in sight, of which the observer tells again only when it is asked anew. */
  ngDoCheck(): void {
    const { length } = this.pages().products;
    if (length === this.seen) return;
    this.seen = length;
    const end = this.observer && this.end().nativeElement;
    if (!end) return;
    this.observer!.unobserve(end);
    this.observer!.observe(end);
  }
}
