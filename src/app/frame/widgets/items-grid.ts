import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  DestroyRef,
  ElementRef,
  NgZone,
  TemplateRef,
  computed,
  contentChild,
  inject,
  input,
  signal,
} from '@angular/core';

/**
 * A grid with columns of equal width. Some cells, chosen at random, are two columns wide, so that the last row has no
 * gap:
 *
 *     <qv-items-grid [items]="links" [itemWidth]="140"><ng-template let-link>...</ng-template></qv-items-grid>
 */
@Component({
  selector: 'qv-items-grid',
  imports: [NgTemplateOutlet],
  template: `
    @for (item of items(); track $index) {
      <div class="qv-grid-item" [class.double]="doubled().has($index)">
        <ng-container [ngTemplateOutlet]="template()" [ngTemplateOutletContext]="{ $implicit: item, index: $index }" />
      </div>
    }
  `,
  styles: `
    :host {
      display: grid;
    }

    .qv-grid-item {
      min-width: 0;
    }

    .double {
      grid-column: span 2;
    }
  `,
  host: { '[style.grid-template-columns]': '"repeat(" + columns() + ", 1fr)"' },
})
export class QvItemsGrid<T> {
  readonly items = input.required<readonly T[]>();
  /**
   * The width in pixels from which the number of columns is calculated. Gaps and padding can make the columns a little
   * narrower.
   */
  readonly itemWidth = input.required<number>();
  protected readonly template = contentChild.required<TemplateRef<{ $implicit: T; index: number }>>(TemplateRef);
  private readonly width = signal(0);
  protected readonly columns = computed(() => Math.max(1, Math.floor(this.width() / this.itemWidth())));
  protected readonly doubled = computed(() => doubledCells(this.items().length, this.columns()));

  constructor() {
    const grid = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const observer = inject(NgZone).run(() => new ResizeObserver(() => this.width.set(grid.clientWidth)));
    observer.observe(grid);
    inject(DestroyRef).onDestroy(() => observer.disconnect());
  }
}

/** Returns the indexes of the cells to widen, so that every row is full. If there are too few cells, a gap remains. */
export function doubledCells(count: number, columns: number): Set<number> {
  const rows = Math.ceil(count / columns);
  const gaps = rows * columns - count;
  const doubled = new Set<number>();
  let start = 0;
  shuffled(rows).forEach(turn => {
    // Each widened cell fills one of the gaps. All rows get equally many such cells. If the number of gaps can't be
    // divided evenly, random rows get one more.
    const wide = Math.floor(gaps / rows) + (turn < gaps % rows ? 1 : 0);
    const cells = Math.min(columns - wide, count - start);
    for (const cell of shuffled(cells).slice(0, wide)) doubled.add(start + cell);
    start += cells;
  });
  return doubled;
}

/** Returns the numbers from 0 to `count` - 1 in random order. */
function shuffled(count: number): number[] {
  return Array.from({ length: count }, (_, i) => ({ i, by: Math.random() }))
    .sort((a, b) => a.by - b.by)
    .map(({ i }) => i);
}
