const FILES = {
  CART_POSTER: 'posters/cart.png',
  MY_COUPONS_POSTER: 'posters/my-coupons.png',
  SALES_POSTER: 'posters/sales.png',
  SEARCH_POSTER: 'posters/search.png',
  SHOPPING_LIST_POSTER: 'posters/shopping-list.jpg',
  RECIPE_ICON: 'icons/icon-recipe.png',
  VIDEO_ICON: 'icons/icon-video.png',
  VIDEO_PLAY: 'icons/play-video.png',
  RECIPE_CLOCK_ICON: 'icons/recipe-clock.png',
  MISSING_ICON: 'icons/missing-image.png',
  RESTAURANT_MENU_ITEM_ICON: 'icons/restaurant-menu-item.png',
  GOOGLE_MAP_MARKER: 'icons/gg-map-marker.svg',
  CHECKOUT_V_ICON: 'icons/checkout/v-icon.png',
};

const addresses = Object.entries(FILES).map(([key, file]) => [key, `${location.origin}/images/${file}`]);

/** URLs of the pictures that are part of every build. `scripts/pictures.ts` draws them. */
export const IMAGES_PATHS = Object.fromEntries(addresses) as Record<keyof typeof FILES, string>;
