/** What a retailer puts on the home screen, as the back end sends it. */
export interface HomePageComponent {
  id: number;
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
  /** Above the banners. */
  isPlaceOnTop?: boolean;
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
