import {
  Component,
  DestroyRef,
  DoCheck,
  ElementRef,
  NgZone,
  afterNextRender,
  inject,
  input,
  viewChild,
} from '@angular/core';
import { FILTERS } from '../../../frame/filters/filters';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import type { ListPages } from '../list-pages';
import { NoResultsMessage } from '../no-results-message';
import type { ToolBar } from '../../filters/tool-bar/tool-bar';

/** What follows a list that comes page by page: it fetches the next page in time, or says why there is none. */
@Component({
  selector: 'pages-end',
  imports: [FILTERS, LoadFailed, NoResultsMessage],
  templateUrl: './pages-end.html',
  styleUrl: './pages-end.scss',
})
export class PagesEnd implements DoCheck {
  readonly pages = input.required<ListPages>();
  /** Says that the list is empty. */
  readonly nothing = input.required<string>();
  /** Offers to clear the filters when they leave nothing. */
  readonly toolBar = input<ToolBar>();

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
    const { length } = this.pages().items;
    if (length === this.seen) return;
    this.seen = length;
    const end = this.observer && this.end().nativeElement;
    if (!end) return;
    this.observer!.unobserve(end);
    this.observer!.observe(end);
  }
}
