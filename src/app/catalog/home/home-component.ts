import { QV_HOME_PAGE_COMPONENT_TYPES } from '../../product/enums';

/** Components are fetched four at a time, the items of a strip ten at a time. */
export const COMPONENTS = 4;
export const ITEMS = 10;

/** For the components from that place on. */
export const componentsRequest = (from = 0) => ({
  url: '/v2/retailers/:rid/home-page-components',
  params: { isActive: true, isFull: true, from, size: COMPONENTS },
});

/** What a retailer puts on the home screen, as the back end sends it. */
export interface HomePageComponent {
  /** None for the one that the shop adds by itself. */
  id?: number;
  /** One of `QV_HOME_PAGE_COMPONENT_TYPES`. */
  typeId: number;
  names?: Record<number, { title?: string; text?: string }>;
  backgroundColor?: string;
  mainColor?: string;
  subColor?: string;
  items?: HomePageItem[];
  productIds?: number[];
  /** JSON of a product search. */
  productsFilters?: string;
  isTitleAsItem?: boolean;
  /** Above the banners; a number from some back ends. */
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

/** It shows products or specials, and may have one item of its own: the link beside its title. */
export const isSingleItemComponent = ({ typeId }: HomePageComponent): boolean =>
  typeId === SPECIALS_CAROUSEL || typeId === PRODUCTS_CAROUSEL || typeId === LARGE_PRODUCTS_CAROUSEL;

export const isCarouselComponent = (component: HomePageComponent): boolean =>
  component.typeId === LINKS_CAROUSEL || isSingleItemComponent(component);

/** The title stands before the products, as the first of them. */
export const isTitleAsItem = (component: HomePageComponent): boolean =>
  !!component.isTitleAsItem && isSingleItemComponent(component);

export const isMobileCarousel = ({ typeId }: HomePageComponent): boolean => typeId === MOBILE_CAROUSEL;
