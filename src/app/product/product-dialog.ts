import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { Events } from '../frame/events';
import { painted } from '../frame/painted';
import { extractHomeCarouselName } from './home-carousel-name';
import type { ListContext } from './list-context';
import type { Product } from './product';

declare module '../frame/events' {
  interface AppEvents {
    /** The dialog of a product opens; its id, where the opener has the product. */
    productPage: Product['id'] | undefined;
    closeProductPage: Record<string, never>;
  }
}

/** Opens the dialog of a product, from wherever the product is shown. */
@Injectable({ providedIn: 'root' })
export class ProductDialog {
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly urlDialogs = inject(QvDialogUrlManager);

  /**
   * Opens a product by its record, its catalogue-wide id or the retailer's id. Without any it closes the dialog, of
   * which `emitClose` tells everyone.
   */
  async goToProductDialog(
    product?: Product | null,
    catalogProductId?: number | null,
    productId?: Product['id'] | null,
    emitClose = false,
    context?: ListContext,
  ): Promise<unknown> {
    if (product?.oosProduct) this.design.hide();
    if (!product && !catalogProductId && !productId) {
      if (emitClose) this.events.emit('closeProductPage', {});
      return this.urlDialogs.backClose();
    }
    if (product) {
      if (context?.source) context = { ...context, source: carouselName(context) };
      product.itemsData = { ...product.itemsData, ...context };
      this.urlDialogs.saveData('catalogProduct', product);
    }
    // The way to the dialog takes a phone a while: first the tile shows that it was pressed.
    await painted();
    const catalogProduct = product ? product.productId : catalogProductId;
    this.events.emit('productPage', product?.id);
    return this.urlDialogs.setDialogParams(catalogProduct ? { catalogProduct } : { product: product?.id ?? productId });
  }
}

const carouselName = ({ source, componentType, componentPosition }: ListContext) =>
  extractHomeCarouselName(source, componentType, componentPosition);
