/**
 * Draws the pictures that the app carries into public/images: npx tsx scripts/pictures.ts
 * A Material symbol is given with its colour, a picture with its name alone, a poster by the things on it.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { chromium } from '@playwright/test';
import { findChromium } from './chromium.mjs';
import type {} from '../src/app/frame/mobile-data.ts';
import { material } from './material.mjs';

Object.assign(globalThis, { qv: {}, location: { hostname: 'zentaro', origin: 'public' } });
const { IMAGES_PATHS } = await import('../src/app/frame/images.ts');

const COLOURS = {
  white: '#ffffff',
  ink: '#3c4641',
  grey: '#8a948f',
  pale: '#c9d0cc',
  green: '#0a7a4b',
  red: '#b3261e',
};

const PICTURES: Record<keyof typeof IMAGES_PATHS, string> = {
  CART_POSTER: 'tomato banana baguette-bread avocado cheese-wedge red-apple',
  CHECKOUT_POSTER: 'shopping-bags package delivery-truck house',
  MY_COUPONS_POSTER: 'ticket wrapped-gift admission-tickets coin',
  SALES_POSTER: 'label strawberry ice-cream wrapped-gift grapes pizza',
  SEARCH_POSTER: 'carrot lemon croissant broccoli egg pineapple',
  SHOPPING_LIST_POSTER: 'memo bell-pepper glass-of-milk bread pear honey-pot',

  RECIPE_ICON: 'restaurant white',
  VIDEO_ICON: 'videocam white',
  VIDEO_PLAY: 'play-circle-fill white',
  CHEVRON_RIGHT_GREY_ICON: 'chevron-right grey',
  CART_WHITE_ICON: 'shopping-cart white',
  RECIPE_CLOCK_ICON: 'schedule grey',
  RECIEVED_ICON: 'receipt-long green',
  PACKED_ICON: 'package-2 pale',
  PACKED_ACTIVE_ICON: 'package-2 green',
  DELIVERY_STATUS_ICON: 'local-shipping pale',
  DELIVERY_ACTIVE_ICON: 'local-shipping green',
  CHEVRON_DOWN_GREY_ICON: 'keyboard-arrow-down grey',
  EMPTY_CART_ICON: 'shopping-cart',
  EXPRESS_ICON: 'bolt-fill green',
  LOCATION_ICON: 'location-on ink',
  LOCATION2_ICON: 'location-on-fill green',
  MY_LOCATION_ICON: 'my-location green',
  ORDER_SMALL_ICON: 'receipt-long ink',
  CART_VERY_BIG_ICON: 'shopping-bags',
  MALE_BLACK_ICON: 'man ink',
  FEMALE_BLACK_ICON: 'woman ink',
  COMMENT_GREEN_ICON: 'comment green',
  MISSING_ICON: 'shopping-basket pale',
  COUPONS_ICON: 'ticket',
  MY_COUPONS_ICON: 'confirmation-number ink',
  QV_ICONS_COUPON: 'confirmation-number white',
  COUPONS_SCISSORS: 'content-cut grey',
  MISSING_COUPON_ICON: 'confirmation-number pale',
  DELIVERY_ICON: 'delivery-truck',
  PICKUP_ICON: 'convenience-store',
  MAGNIFYING_GLASS_ICON: 'search ink',
  LIST_LARGE_WHITE_ICON: 'checklist white',
  WHITE_TRASH_ICON: 'delete white',
  CART_EMPTY_ICON: 'shopping-cart pale',
  MEMBERSHIP_ICON: 'card-membership ink',
  ACCUMULATED_POINTS_ICON: 'coin',
  HISTORY_ICON: 'history ink',
  RETAILER_DETAILS_ICON: 'storefront ink',
  LINKS_ICON: 'link ink',
  LOGOUT_ICON: 'logout ink',
  HOME_WHITE_ICON: 'home white',
  DEPARTMENTS_WHITE_ICON: 'grid-view white',
  BARCODE_WHITE_ICON: 'barcode-scanner white',
  SALES_WHITE_ICON: 'percent-discount white',
  LIST_WHITE_ICON: 'checklist white',
  EXIT_ICON: 'close ink',
  ARROW_LEFT: 'arrow-back ink',
  ARROW_DIAGONAL: 'north-east ink',
  CLEAR_SEARCH_ICON: 'close grey',
  BLACK_CART_ICON: 'shopping-cart ink',
  GRAY_SEARCH_ICON: 'search grey',
  HOME_SCROLL_DOWN_ICON: 'keyboard-arrow-down white',
  HOME_PAGE_CART_ICON: 'shopping-cart white',
  HOME_PAGE_CART_CUT_ICON: 'shopping-cart-fill white',
  HOME_SEARCH_ICON: 'search grey',
  PAYPAL_ACCOUNT_ICON: 'account-balance-wallet ink',
  MENU_WHITE_ICON: 'menu white',
  HEADER_BACK_ICON: 'arrow-back white',
  LOYALTY_COST_ICON: 'toll green',
  PICK_AND_GO_BC_ICON: 'identification-card',
  RESTAURANT_MENU_ITEM_ICON: 'fork-and-knife-with-plate',
  PICK_AND_GO_ICON: 'shopping-bags',
  FOOTER_HOME_ICON: 'home ink',
  FOOTER_LIST_ICON: 'checklist ink',
  FOOTER_SCAN_ICON: 'barcode-scanner ink',
  FOOTER_SHOP_ICON: 'grid-view ink',
  SPECIALS_ICON: 'percent-discount ink',
  NEXT_DELIVERY_ICON: 'local-shipping ink',
  NEXT_DELIVERY_ARROW_ICON: 'keyboard-arrow-down ink',
  PICTURE_STACK_ICON: 'photo-library ink',
  MAGNIFY_ICON: 'zoom-in ink',
  THREE_D_ICON: '360 ink',
  CLOSE: 'close ink',
  ACCOUNT_DELETION_ICON: 'waving-hand',
  INFO_ICON_GREEN: 'info green',
  SUCCESS_ICON: 'check-circle-fill green',
  GOOGLE_MAP_MARKER: 'location-on-fill red',

  CHECKOUT_CLOSE_POPUP_ICON: 'close ink',
  CHECKOUT_V_ICON: 'check white',
  CHECKOUT_EXIT_ICON: 'close ink',
  CHECKOUT_DELIVERY_ICON: 'local-shipping ink',
  CHECKOUT_PICKUP_ICON: 'storefront ink',
  CHECKOUT_ADD_CREDIT_CARD_ICON: 'add-card ink',
  CHECKOUT_ADD_CREDIT_CARD_ICON_NEW: 'add-card green',
  CHECKOUT_FORGOT_SOMETHING_ICON: 'thinking-face',
  CHECKOUT_BACK_ICON: 'arrow-back ink',
  CHECKOUT_SALE_ICON: 'percent-discount red',
  CHECKOUT_QUESTION_MARK_ICON: 'help grey',
  CHECKOUT_CREDIT_CARD_ICON: 'credit-card ink',
  CHECKOUT_CHOSEN_CREDIT_CARD_ICON: 'credit-card-fill green',
  TRANSPARENT_V_ICON: 'check-circle green',
};

const emoji = JSON.parse(readFileSync('node_modules/@iconify-json/fluent-emoji/icons.json', 'utf8')).icons;

const svg = (size: number, view: string, content: string, style = '') =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="${view}" ${style}>${content}</svg>`;

/** Faint things strewn over a light ground, so that a title reads on them in either direction. */
function poster(names: string[]): string {
  const things = Array.from({ length: 33 }, (_, i) => {
    const place = `left:${(i % 11) * 76 - 28}px;top:${Math.floor(i / 11) * 84 - 12 + (i % 2) * 36}px;rotate:${((i * 47) % 50) - 25}deg`;
    // Drawings share the ids of their gradients, so each lies in a picture of its own.
    const thing = svg(56, '0 0 32 32', emoji[names[(i * 5 + Math.floor(i / 11)) % names.length]].body);
    return `<img style="position:absolute;opacity:.2;${place}" src="data:image/svg+xml,${encodeURIComponent(thing)}">`;
  });
  return `<div style="position:relative;overflow:hidden;width:780px;height:240px;background:#f3f6ee">${things.join('')}</div>`;
}

const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage({ viewport: { width: 800, height: 400 } });
for (const [key, path] of Object.entries(IMAGES_PATHS)) {
  const [name, colour, ...more] = PICTURES[key as keyof typeof PICTURES].split(' ');
  const fill = COLOURS[colour as keyof typeof COLOURS];
  const size = key === 'MISSING_ICON' || !fill ? 240 : 96;
  const drawing = more.length
    ? poster([name, colour, ...more])
    : fill
      ? svg(size, key === 'MISSING_ICON' ? '-8 -8 40 40' : '0 0 24 24', material(name), `fill="${fill}"`)
      : svg(size, '0 0 32 32', emoji[name].body);
  mkdirSync(dirname(path), { recursive: true });
  if (path.endsWith('.svg')) {
    writeFileSync(path, drawing + '\n');
    continue;
  }
  await page.setContent(`<body style="margin:0">${drawing}`);
  const type = path.endsWith('.jpg') ? 'jpeg' : 'png';
  await page.locator('body > *').screenshot({ path, type, omitBackground: type === 'png' });
}
await browser.close();
