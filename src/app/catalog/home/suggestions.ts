import type { RetailerSettings } from '../../frame/config/types';
import { HOME_PAGE_CAROUSEL_DISPLAY_TYPES, QV_HOME_PAGE_COMPONENT_TYPES } from '../../product/enums';
import type { HomePageComponent } from './home-component';

const TITLES = {
  1: 'מבצעים מובילים',
  2: "Today's Special Deals",
  3: 'ofertas especiales para hoy',
  4: 'Лучшие предложения',
  5: 'Meilleures offres',
  6: 'صفقات اليوم الخاصة',
};
const LINKS = {
  1: 'לכל המבצעים',
  2: 'Go to specials',
  3: 'A todas las ofertas',
  4: 'Ко всем скидкам',
  5: 'Vers toutes les promotions',
  6: 'انتقل إلى العروض الخاصة',
};

const mapTexts = <T>(texts: Record<number, string>, make: (text: string) => T): Record<number, T> =>
  Object.fromEntries(Object.entries(texts).map(([language, text]) => [language, make(text)]));

/**
 * Creates the home screen's strip of suggested products or specials, which stands above the retailer's own strips.
 * `href` is the URL of the screen with all specials.
 */
export function createSuggestionsStrip(retailer: RetailerSettings, href: string): HomePageComponent {
  const { homePageSuggestionsDisplayName: own, homePageCarousel } = retailer;
  const isProducts = homePageCarousel === HOME_PAGE_CAROUSEL_DISPLAY_TYPES.PRODUCTS;
  const { PRODUCTS_CAROUSEL, SPECIALS_CAROUSEL } = QV_HOME_PAGE_COMPONENT_TYPES;
  return {
    names: mapTexts(own ? { 2: own } : TITLES, title => ({ title })),
    items: [{ href, names: mapTexts(LINKS, name => ({ name })) }],
    typeId: isProducts ? PRODUCTS_CAROUSEL : SPECIALS_CAROUSEL,
    ...(isProducts && {
      productsFilters: JSON.stringify({ filters: { must: { term: { isOnHomePageCarousel: true } } } }),
    }),
  };
}
