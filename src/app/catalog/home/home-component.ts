import { QV_HOME_PAGE_COMPONENT_TYPES } from '../../product/enums';

/** The home screen loads four components at a time, and ten items of a strip at a time. */
export const COMPONENTS = 4;
export const ITEMS = 10;

/** Returns the request for a page of components, beginning with the one at index `from`. */
export const componentsRequest = (from = 0) => ({
  url: '/v2/retailers/:rid/home-page-components',
  params: { isActive: true, isFull: true, from, size: COMPONENTS },
});

/** A component of the home screen. Most of them come from the back end, where the retailer has set them up. */
export interface HomePageComponent {
  /** Undefined if the app has created the component itself, as `createSuggestionsStrip` does. */
  id?: number;
  /** One of `QV_HOME_PAGE_COMPONENT_TYPES`. */
  typeId: number;
  names?: Record<number, { title?: string; text?: string }>;
  backgroundColor?: string;
  mainColor?: string;
  subColor?: string;
  items?: HomePageItem[];
  productIds?: number[];
  /** The conditions of a product search, as JSON. */
  productsFilters?: string;
  isTitleAsItem?: boolean;
  /** Whether a row of shortcuts stands above the banners, and not below them. */
  isPlaceOnTop?: boolean | number | null;
}

export interface HomePageItem {
  href?: string;
  names?: Record<
    number,
    { name?: string; title?: string; text?: string; imageResourceUrl?: string; mobileImageResourceUrl?: string }
  >;
  backgroundColor?: string;
  mainColor?: string;
  subColor?: string;
}

const { SPECIALS_CAROUSEL, PRODUCTS_CAROUSEL, LARGE_PRODUCTS_CAROUSEL, LINKS_CAROUSEL, MOBILE_CAROUSEL } =
  QV_HOME_PAGE_COMPONENT_TYPES;

/**
 * Whether the component is a strip of products or specials. Its `items` then contain only the link beside its title.
 */
export const isSingleItemComponent = ({ typeId }: HomePageComponent): boolean =>
  typeId === SPECIALS_CAROUSEL || typeId === PRODUCTS_CAROUSEL || typeId === LARGE_PRODUCTS_CAROUSEL;

export const isCarouselComponent = (component: HomePageComponent): boolean =>
  component.typeId === LINKS_CAROUSEL || isSingleItemComponent(component);

/** Whether the title is shown as the first tile of the strip, and not above it. */
export const isTitleAsItem = (component: HomePageComponent): boolean =>
  !!component.isTitleAsItem && isSingleItemComponent(component);

export const isMobileCarousel = ({ typeId }: HomePageComponent): boolean => typeId === MOBILE_CAROUSEL;
