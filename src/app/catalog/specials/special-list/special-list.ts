import { Component, inject, input } from '@angular/core';
import { NearTiles } from '../../lists/near-tiles';
import { QvProductTile } from '../../lists/product-tile/product-tile';
import { Products } from '../../lists/products';
import { isSingleItemSpecial } from '../../../product/running-specials';
import type { Special } from '../../../product/special';
import { QvSpecialTile } from '../special-tile/special-tile';

/** Shows specials as tiles. If a special has only one product, its tile can add the product to the cart. */
@Component({
  selector: 'special-list',
  imports: [NearTiles, QvProductTile, QvSpecialTile],
  template: `
    <near-tiles [items]="specials()" [tile]="tile" [skip]="skip()" [limitTo]="limitTo()" [isLoading]="isLoading()" />
    <ng-template #tile let-special let-index="index">
      @if (isSingle(special)) {
        <qv-product-tile
          [product]="special.item!"
          [special]="special"
          [productsContext]="productsContext"
          [boostProductTags]="boostProductTags()"
          [source]="source()"
          [itemPosition]="index"
        />
      } @else {
        <qv-special-tile
          [id]="'offer_line_' + special.id"
          [special]="special"
          [opensScreen]="opensScreen()"
          [isEndShown]="isEndShown()"
        />
      }
    </ng-template>
  `,
  styles: ':host { display: block; }',
})
export class SpecialList {
  readonly specials = input.required<Special[]>();
  /** How many specials to leave out at the beginning, because another list already shows them. */
  readonly skip = input(0);
  readonly limitTo = input<number>();
  /** Whether to show placeholders until there are specials. */
  readonly isLoading = input(false);
  /** Whether specials of several products open on a screen of their own instead of in a dialog. */
  readonly opensScreen = input(false);
  /** Whether specials of several products show their end date. If undefined, the retailer's setting decides. */
  readonly isEndShown = input<boolean>();
  /** Preferred tags: a product's tile shows the icon of only one tag, if possible one of these. */
  readonly boostProductTags = input<readonly number[]>();
  /** Name of the list for analytics. */
  readonly source = input.required<string>();

  protected readonly isSingle = isSingleItemSpecial;
  protected readonly productsContext = inject(Products).productsEditContext();
}
