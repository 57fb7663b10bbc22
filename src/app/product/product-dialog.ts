import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { Events } from '../frame/events';
import { nextPaint } from '../frame/painted';
import { extractHomeCarouselName } from './home-carousel-name';
import type { ListContext } from './list-context';
import type { Product } from './product';

declare module '../frame/events' {
  interface AppEvents {
    /** The dialog of the product with this id is about to open. */
    productPage: Product['id'];
  }
}

/** Opens the dialog of a product, from wherever the product is shown. */
@Injectable({ providedIn: 'root' })
export class ProductDialog {
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly urlDialogs = inject(QvDialogUrlManager);

  /** `context` describes the list from which the product is opened. */
  async goToProductDialog(product: Product, context?: ListContext): Promise<unknown> {
    if (product.oosProduct) this.design.hide();
    if (context?.source) context = { ...context, source: carouselName(context) };
    product.itemsData = { ...product.itemsData, ...context };
    this.urlDialogs.saveData('catalogProduct', product);
    // Waits until the tile shows that it was tapped, because opening the dialog takes a phone some time.
    await nextPaint();
    const { id, productId: catalogProduct } = product;
    this.events.emit('productPage', id);
    return this.urlDialogs.setDialogParams(catalogProduct ? { catalogProduct } : { product: id });
  }

  close(): Promise<void> {
    return this.urlDialogs.backClose();
  }
}

const carouselName = ({ source, componentType, componentPosition }: ListContext) =>
  extractHomeCarouselName(source, componentType, componentPosition);
