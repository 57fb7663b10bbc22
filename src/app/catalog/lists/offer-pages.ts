import { setProductIndexPosition } from './index-position';
import { ListPages } from './list-pages';
import type { SpecialPage } from './search-params';
import type { Special } from '../../product/special';

/** The list of specials on a screen. */
export class OfferPages extends ListPages<Special, SpecialPage> {
  constructor(getPage: (from: number) => Promise<SpecialPage>) {
    super(getPage, true);
  }

  protected add({ specials }: SpecialPage): number {
    const products = specials.flatMap(({ item }) => item ?? []);
    this.cart.getProducts(products);
    setProductIndexPosition(products);
    this.items.push(...specials);
    return specials.length;
  }
}
