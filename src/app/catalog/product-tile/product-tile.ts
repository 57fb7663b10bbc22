import { Component, inject, input } from '@angular/core';
import type { Product } from '../../cart/product';
import { Openers } from '../../frame/dialogs/openers';
import { FILTERS } from '../../frame/filters/filters';
import type { CategoriesType } from '../enums';
import type { ProductsEditContext } from '../products';

/** A product in a list. It is as high as `--tile-height` and has no state of its own. */
@Component({
  selector: 'qv-product-tile',
  imports: [FILTERS],
  templateUrl: './product-tile.html',
  styleUrl: './product-tile.scss',
})
export class QvProductTile {
  private readonly openers = inject(Openers);
  readonly product = input.required<Product>();
  /** What the tiles of the list do together. */
  readonly productsContext = input.required<ProductsEditContext>();
  /** What analytics calls the list, and the tile's place in it. */
  readonly source = input<string>();
  readonly itemPosition = input<number>();
  readonly categoryType = input<CategoriesType>();
  /** Of these tags the tile rather shows the icon. */
  readonly boostProductTags = input<readonly number[]>();
  /** In a menu's groups, tiles have no picture. */
  readonly isGrouped = input(false);
  readonly isSpecialsDialog = input(false);
  readonly isFromRecommendationPopup = input(false);

  protected open(): void {
    const context = { source: this.source(), index: this.itemPosition() };
    void this.openers.goToProductDialog(this.product(), null, null, false, context).catch(() => undefined);
  }
}
