import { NgTemplateOutlet } from '@angular/common';
import { Component, TemplateRef, input } from '@angular/core';
import { NearScreen } from '../../frame/widgets/near-screen';

const TOGETHER = 6;

/**
 * Shows the items of a list as tiles, but draws only those near the screen:
 *
 *     <near-tiles [items]="products" [tile]="tile" />
 *     <ng-template #tile let-product let-index="index">...</ng-template>
 */
@Component({
  selector: 'near-tiles',
  imports: [NearScreen, NgTemplateOutlet],
  template: `
    @for (from of groupStarts; track from) {
      <div class="tiles" [nearScreen]="!from" #group="nearScreen">
        @if (group.near) {
          @for (item of groupItems(from); track item) {
            <ng-container
              [ngTemplateOutlet]="tile()"
              [ngTemplateOutletContext]="{ $implicit: item, index: from + $index }"
            />
          }
        }
      </div>
    } @empty {
      @if (isLoading()) {
        <div class="tiles" aria-hidden="true">
          @for (tile of [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12]; track tile) {
            <div class="skeleton tile"></div>
          }
        </div>
      }
    }
  `,
  styles: `
    :host {
      display: block;
      container-type: inline-size;
    }

    .tiles {
      margin-block-end: var(--s2);
    }
  `,
})
export class NearTiles<T> {
  /** Screens may add items to this array later. */
  readonly items = input.required<readonly T[]>();
  readonly tile = input.required<TemplateRef<{ $implicit: T; index: number }>>();
  /** How many items to leave out at the beginning, because another list already shows them. */
  readonly skip = input(0);
  readonly limitTo = input<number>();
  /** Shows placeholders until there are items. */
  readonly isLoading = input(false);

  private get shownLength(): number {
    return Math.min(this.items().length, this.limitTo() ?? Infinity);
  }

  protected get groupStarts(): number[] {
    const skip = this.skip();
    return Array.from(
      { length: Math.ceil((this.shownLength - skip) / TOGETHER) },
      (_, group) => skip + group * TOGETHER,
    );
  }

  protected groupItems(start: number): readonly T[] {
    return this.items().slice(start, Math.min(start + TOGETHER, this.shownLength));
  }
}
