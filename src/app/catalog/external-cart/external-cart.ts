import { Component, DestroyRef, inject, input } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Cart } from '../../cart/cart';
import { SOURCES } from '../../cart/enums';
import { LinesImport } from '../../cart/lines-import';
import { Config } from '../../frame/config/config';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';
import { translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { task } from '../../frame/task';
import { wait } from '../../frame/wait';
import { PRODUCT_FILTERS } from '../../product/filters';
import { QvProductTile } from '../lists/product-tile/product-tile';
import { Products } from '../lists/products';
import { QvRecipeService } from '../recipes/qv-recipe-service';
import type { ExternalCart, ExternalLine } from './external-cart-service';

const MOMENT = 500;

/** What another site has chosen for the shopper, who takes it into the cart singly or as a whole. */
@Component({
  selector: 'qv-external-cart',
  imports: [FILTERS, PRODUCT_FILTERS, QvDialog, QvIcon, QvProductTile],
  templateUrl: './external-cart.html',
  styleUrl: './external-cart.scss',
})
export class ExternalCartCtrl {
  private readonly cart = inject(Cart);
  private readonly destroyRef = inject(DestroyRef);
  private readonly linesImport = inject(LinesImport);
  private readonly recipes = inject(QvRecipeService);
  private readonly state = inject(StateService);
  protected readonly config = inject(Config);
  protected readonly context = inject(Products).productsEditContext();
  readonly externalCartLines = input.required<ExternalCart>();
  /** What the other site calls itself. */
  readonly externalName = input<string>();

  constructor() {
    // For the service that draws pages for search engines.
    Object.assign(window, { prerenderReady: true });
  }

  /** What the branch doesn't sell comes last. */
  protected get lines(): ExternalLine[] {
    const { cartLines, cartLinesMissing } = this.externalCartLines();
    return [...cartLines, ...cartLinesMissing];
  }

  protected addProductToCart(line: ExternalLine): void {
    const { product, quantity } = line;
    if (line.editState || this.cart.checkHeavyLimitBeforeAddLine({ product, quantity })) return;
    line.editState = true;
    this.recipes.addIngredientProductToCart({ product, quantity }).catch(() => (line.editState = false));
  }

  /** All that isn't there yet: neither added singly, nor by whoever couldn't be led to the cart then. */
  protected readonly addAllIngredientsToCart = task(async () => {
    const left = this.externalCartLines().cartLines.filter(({ editState }) => !editState);
    const lines = left.map(({ product, quantity }) => ({ product, quantity, soldBy: product.soldBy }));
    if (lines.length && !(await this.linesImport.add(lines, SOURCES.RECIPE, true).catch(() => false))) return;
    for (const line of left) line.editState = true;
    await this.closeAndGoToCart();
  });

  /** Such as "we could not identify 2 more products from the soup website". */
  protected notFound(count: number): string {
    const name = this.externalName();
    return [
      translate('Please note - we could not identify {number}').replace('{number}', String(count)),
      translate('more products', count),
      name && translate('from the {name} website').replace('{name}', () => name),
    ]
      .filter(Boolean)
      .join(' ');
  }

  protected async closeAndGoToCart(): Promise<void> {
    await wait(MOMENT);
    // The shopper may have closed it by now, to stay where they are.
    if (this.destroyRef.destroyed) return;
    await quietly(this.state.go('app.cart', { externalCart: null, externalName: null }));
  }
}
