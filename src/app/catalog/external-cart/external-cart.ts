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

/** Dialog with the products that a link on another website names. The shopper adds them one by one, or all at once. */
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
  /** The name of the website that has linked to this dialog, if the link contains it. */
  readonly externalName = input<string>();

  constructor() {
    // Tells the service that renders pages for search engines that this page is complete.
    Object.assign(window, { prerenderReady: true });
  }

  /** All lines. Those with products that the branch doesn't sell come last. */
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

  /** Adds the lines that haven't been added yet, then opens the cart. If all have been added, only opens the cart. */
  protected readonly addAllIngredientsToCart = task(async () => {
    const left = this.externalCartLines().cartLines.filter(({ editState }) => !editState);
    const lines = left.map(({ product, quantity }) => ({ product, quantity, soldBy: product.soldBy }));
    if (lines.length && !(await this.linesImport.addWithinLimits(lines, SOURCES.RECIPE, true).catch(() => false)))
      return;
    for (const line of left) line.editState = true;
    await this.closeAndGoToCart();
  });

  /** Returns a text such as "Please note - we could not identify 2 more products from the soup website". */
  protected notFoundText(count: number): string {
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
    // The shopper may have closed the dialog meanwhile, to stay on this screen.
    if (this.destroyRef.destroyed) return;
    await quietly(this.state.go('app.cart', { externalCart: null, externalName: null }));
  }
}
