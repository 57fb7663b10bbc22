import type { RetailerSettings } from '../../frame/config/types';
import { translate } from '../../frame/filters/translate';
import { HOME_PAGE_CAROUSEL_DISPLAY_TYPES, QV_HOME_PAGE_COMPONENT_TYPES } from '../../product/enums';
import type { HomePageComponent } from './home-component';

/**
 * Creates the home screen's strip of suggested products or specials, which stands above the retailer's own strips.
 * `href` is the URL of the screen with all specials.
 */
export function createSuggestionsStrip(retailer: RetailerSettings, href: string): HomePageComponent {
  const { homePageSuggestionsDisplayName: own, homePageCarousel } = retailer;
  const isProducts = homePageCarousel === HOME_PAGE_CAROUSEL_DISPLAY_TYPES.PRODUCTS;
  const { PRODUCTS_CAROUSEL, SPECIALS_CAROUSEL } = QV_HOME_PAGE_COMPONENT_TYPES;
  return {
    // The texts are getters, because the shopper may change the language while the strip is visible.
    get names() {
      return { 2: { title: own || translate("Today's Special Deals") } };
    },
    items: [
      {
        href,
        get names() {
          return { 2: { name: translate('Go to specials') } };
        },
      },
    ],
    typeId: isProducts ? PRODUCTS_CAROUSEL : SPECIALS_CAROUSEL,
    ...(isProducts && {
      productsFilters: JSON.stringify({ filters: { must: { term: { isOnHomePageCarousel: true } } } }),
    }),
  };
}
