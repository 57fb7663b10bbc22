import { Component, inject, input } from '@angular/core';
import { NearTiles } from '../../lists/near-tiles';
import { QvProductTile } from '../../lists/product-tile/product-tile';
import { Products } from '../../lists/products';
import { isSingleItemSpecial } from '../../../product/running-specials';
import type { Special } from '../../../product/special';
import { QvSpecialTile } from '../special-tile/special-tile';

/** Specials as tiles; those of one product can be put into the cart here. */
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
  /** Another list shows so many of them already. */
  readonly skip = input(0);
  readonly limitTo = input<number>();
  /** Shows placeholders until there are specials. */
  readonly isLoading = input(false);
  /** Other specials open on a screen of their own instead of in a dialog. */
  readonly opensScreen = input(false);
  /** The others say until when they hold; else the retailer's setting for most specials decides it. */
  readonly isEndShown = input<boolean>();
  /** Of these tags the tiles rather show the icon. */
  readonly boostProductTags = input<readonly number[]>();
  /** What analytics calls the list. */
  readonly source = input.required<string>();

  protected readonly isSingle = isSingleItemSpecial;
  protected readonly productsContext = inject(Products).productsEditContext();
}
