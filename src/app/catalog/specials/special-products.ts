import { Component, DestroyRef, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { isNotFound } from '../../frame/api/outage';
import { Config } from '../../frame/config/config';
import { IMAGES_PATHS } from '../../frame/images';
import { createScreenReplacer } from '../../frame/routing/giving-way';
import { Places } from '../../frame/routing/places';
import { Offers } from './offers';
import { PagedProducts } from '../lists/paged-products';
import { ProductPages } from '../lists/product-pages';
import { PAGE_SIZE, ProductPage } from '../lists/search-params';
import type { Special } from '../../product/special';
import { specialName, specialTag } from '../../product/special-texts';
import { ToolBar } from '../filters/tool-bar/tool-bar';

/** The screen with the products of one special. */
@Component({
  selector: 'qv-special-products',
  imports: [PagedProducts, ToolBar],
  styleUrl: '../categories/category-products/category-products.scss',
  template: `
    <tool-bar [backgroundImage]="poster">
      <h1>{{ saleTitle }}</h1>
    </tool-bar>
    <paged-products [pages]="pages" source="Special Products" />
  `,
})
export class SpecialProductsCtrl {
  private readonly config = inject(Config);
  /** Opens the screen with the current specials instead of this one. Call this if the special no longer exists. */
  private readonly giveWay = createScreenReplacer('app.specials');
  private readonly offers = inject(Offers);
  private readonly state = inject(StateService);
  private readonly id = Number(this.state.params['ssid']);

  protected readonly poster = IMAGES_PATHS.SALES_POSTER;
  protected readonly pages = new ProductPages(from => this.loadPageOrLeave(from), true);
  private readonly places = inject(Places);
  /** The special. It is kept, together with the list, for a shopper who comes back to this screen. */
  private special = this.places.getKept(SpecialProductsCtrl) as Special | undefined;

  constructor() {
    this.places.keepOnLeave(SpecialProductsCtrl, () => this.special, inject(DestroyRef));
    void this.pages.start();
  }

  protected get saleTitle(): string {
    const isNewDesign = this.config.retailer?.settings.isNewPromotionDesignEnabled;
    const { special } = this;
    if (!special) return '';
    return isNewDesign ? specialTag(special) : specialName(special);
  }

  private async loadPageOrLeave(from: number): Promise<ProductPage> {
    try {
      const answer = await this.offers.getOffer(this.id, { from, size: PAGE_SIZE }, { ownLoading: true });
      this.special = answer.special;
      return answer.products;
    } catch (failure) {
      if (isNotFound(failure)) void this.giveWay();
      throw failure;
    }
  }
}
