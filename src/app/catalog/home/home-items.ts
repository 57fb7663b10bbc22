import { Injectable, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { QV_HOME_PAGE_COMPONENT_TYPES } from '../../product/enums';
import { PermanentFilters } from '../../product/permanent-filters';
import type { Product } from '../../product/product';
import type { Special } from '../../product/special';
import { Products } from '../lists/products';
import { SearchFilters, SearchParams, searchFilters } from '../lists/search-params';
import { Offers } from '../specials/offers';
import { HomePageComponent, HomePageItem, ITEMS, isCarouselComponent } from './home-component';
import { QvHomePageComponents } from './qv-home-page-components';

const { LINKS_CAROUSEL, SPECIALS_CAROUSEL } = QV_HOME_PAGE_COMPONENT_TYPES;
/**
 * How long items that were requested in advance may be used. The shopper may open the home screen much later, when the
 * items are out of date.
 */
const HELD_MS = 60_000;

/** An item of a strip: a product, a special (together with its product if it has only one), or a link. */
export interface HomeItem {
  product?: Product;
  special?: Special;
  link?: HomePageItem;
}

interface ItemPage {
  items: HomeItem[];
  total: number;
}

/** The items of one strip, which are loaded page by page. */
export interface HomeItemPages {
  get(from: number): Promise<ItemPage>;
  /** Returns the first items without waiting if they were loaded in advance. Only the first call returns them. */
  take?(): ItemPage | undefined;
  /** Call this after a change of the filters for the whole shop. */
  reset(): void;
}

/** Loads the items for the strips of the home screen. */
@Injectable({ providedIn: 'root' })
export class HomeItems {
  private readonly components = inject(QvHomePageComponents);
  private readonly config = inject(Config);
  private readonly offers = inject(Offers);
  private readonly permanent = inject(PermanentFilters);
  private readonly products = inject(Products);
  private readonly asked = new WeakMap<HomePageComponent, HomeItemPages>();

  /**
   * Requests the items of the first strips while the app is still starting, so that the home screen is drawn with them.
   */
  async preloadStrips(): Promise<void> {
    const components = await this.components.getHomePageComponents();
    await Promise.all(components.map(component => this.preloadFirstItems(component)));
  }

  /** Requests a strip's first items before the strip is drawn, because a phone takes a while to draw it. */
  preloadFirstItems(component: HomePageComponent): Promise<unknown> | undefined {
    if (!isCarouselComponent(component) || this.asked.has(component)) return undefined;
    const pages = this.createPages(component);
    const tags = String(this.permanent.productTags);
    const until = Date.now() + HELD_MS;
    let first: Promise<ItemPage> | undefined = pages.get(0);
    let atHand: ItemPage | undefined;
    // If this request fails, `get` sends another one. The network may be back by then.
    const settled = first.then(
      page => (atHand = page),
      () => (first = undefined),
    );
    const isStillValid = () => tags === String(this.permanent.productTags) && Date.now() < until;
    const get = (from: number) => {
      const early = first;
      first = undefined;
      if (early && isStillValid()) return early;
      if (early) pages.reset();
      return pages.get(from);
    };
    const take = () => {
      if (!first || !atHand || !isStillValid()) return undefined;
      first = undefined;
      return atHand;
    };
    this.asked.set(component, { get, take, reset: () => pages.reset() });
    return settled;
  }

  /** Returns the pages of a strip, including items requested in advance. `filters` only have an effect on specials. */
  takeOrCreatePages(component: HomePageComponent, filters?: SearchFilters): HomeItemPages {
    const pages = this.asked.get(component);
    this.asked.delete(component);
    return pages ?? this.createPages(component, filters);
  }

  private createPages(component: HomePageComponent, narrowed?: SearchFilters): HomeItemPages {
    const { typeId, items = [] } = component;
    if (typeId === LINKS_CAROUSEL) {
      const all = { items: items.map(link => ({ link })), total: items.length };
      return { get: async () => all, reset: () => undefined };
    }
    if (typeId === SPECIALS_CAROUSEL) {
      return { get: from => this.getSpecials(from, narrowed), reset: () => undefined };
    }
    const getter = this.components.componentProductsGetter(component);
    const get = async (from: number) => {
      await this.config.waitForInit();
      const base = { filters: searchFilters(this.config.retailer?.settings) };
      const { filters } = await this.products.prepareSearchParams<SearchParams>(base);
      const { products, total } = await getter.get(from, ITEMS, filters!);
      return { items: products.map(product => ({ product })), total };
    };
    return { get, reset: () => getter.reset() };
  }

  private async getSpecials(from: number, filters?: SearchFilters): Promise<ItemPage> {
    const query = { from, size: ITEMS, filters: structuredClone(filters) };
    const params = await this.offers.prepareSearchParams<SearchParams>(query);
    const { specials, total } = await this.offers.getOffers(params, { fireAndForgot: true });
    return { items: specials.map(special => ({ special, product: special.item })), total };
  }
}
