/**
 * Writes the symbols of all icons: those that are listed below, and every Material symbol that the code of the app
 * names ("ms-home", or "ms-home-fill" for the filled form). Run it after using a new symbol. With --check it writes
 * nothing, and fails if a symbol is missing in the files or has changed.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { drawMaterialSymbol } from './material.mjs';

/** Icons of the first screen, which are part of the start page. All others load once the first screen is visible. */
const FIRST = {
  'ms-menu': 'menu',
  'qv-home': 'home',
  'qv-specials': 'percent-discount',
  'qv-list': 'grid-view',
  'qv-icons-recent-purchases-home': 'checklist',
  'qv-icons-shop-by-departments-home': 'grid-view',
  'qv-icons-permanent-filters-store': 'storefront',
  'qv-cart': 'shopping-cart',
  'qv-scan': 'barcode-scanner',
  'qv-icons-search': 'search',
  'qv-icons-quantity-plus': 'add',
  'qv-icons-quantity-minus': 'remove',
  'qv-icons-delivery-small': 'local-shipping',
  'qv-icons-pickup': 'storefront',
  'qv-icons-arrow-down': 'keyboard-arrow-down',
  'qv-icons-back-button': 'arrow-back',
  'qv-icons-close': 'close',
  'qv-icons-horizontal-three-dots': 'more-horiz',
  'qv-icons-trash': 'delete',
  'qv-icons-filters': 'tune',
  'qv-icons-location': 'location-on',
};

/**
 * Maps symbol ids to Material names, which stand here without the "ms-" prefix. An ending "-fill"
 * picks the filled form, so "credit-card-fill" differs from "credit-card". Several ids may share a
 * drawing, but a name that the icon set lacks makes the whole run throw.
 */
const REST = {
  'eye-off': 'visibility-off',
  'qv-change-language': 'language',
  'qv-express-delivery': 'bolt',
  'qv-icon-express-delivery': 'moped-package',
  'qv-icon-express-delivery-available-popup': 'delivery-truck-bolt',
  'qv-icon-scheduled-delivery': 'calendar-clock',
  'qv-icon-scheduled-delivery-available-popup': 'event-available',
  'qv-icons-360-image': '360',
  'qv-icons-add-credit-card-news': 'add-card',
  'qv-icons-add-gift-card': 'featured-seasonal-and-gifts',
  'qv-icons-add-to-list': 'playlist-add',
  'qv-icons-arrow-backward': 'arrow-back',
  'qv-icons-arrow-down-thin': 'keyboard-arrow-down',
  'qv-icons-arrow-left': 'chevron-left',
  'qv-icons-black-edit': 'edit',
  'qv-icons-call-customer': 'phone-in-talk',
  'qv-icons-cart': 'shopping-cart',
  'qv-icons-cart-warning': 'remove-shopping-cart',
  'qv-icons-close-small': 'close-small',
  'qv-icons-comment': 'comment',
  'qv-icons-coupon-coin': 'toll',
  'qv-icons-coupon-indication': 'confirmation-number',
  'qv-icons-coupon-reminder': 'local-activity',
  'qv-icons-coupon-search': 'search',
  'qv-icons-credit-card': 'credit-card',
  'qv-icons-credit-card-payment': 'credit-card',
  'qv-icons-credit-card-selected': 'credit-card-fill',
  'qv-icons-curved-arrow': 'redo',
  'qv-icons-delivery': 'local-shipping',
  'qv-icons-ebt': 'payments',
  'qv-icons-ebt-card': 'credit-card-heart',
  'qv-icons-ebt-card-asterisks': 'password',
  'qv-icons-error-alert': 'error',
  'qv-icons-error-alert-v2': 'warning',
  'qv-icons-exit': 'logout',
  'qv-icons-express-delivery-motorcycle': 'moped',
  'qv-icons-gift': 'redeem',
  'qv-icons-heavy-limitation-tag': 'weight',
  'qv-icons-info': 'info',
  'qv-icons-mailbox': 'mail',
  'qv-icons-mailbox-white': 'mail',
  'qv-icons-membership-phone': 'call',
  'qv-icons-minus-circle': 'do-not-disturb-on',
  'qv-icons-multi-images': 'photo-library',
  'qv-icons-new-cart': 'shopping-cart',
  'qv-icons-no-delivery-slots': 'event-busy',
  'qv-icons-noti-bell': 'notifications',
  'qv-icons-order-status-in-process': 'package-2',
  'qv-icons-order-status-ready': 'check-circle',
  'qv-icons-order-status-received': 'receipt-long',
  'qv-icons-otp': 'sms',
  'qv-icons-permanent-filters': 'filter-alt',
  'qv-icons-phone': 'call',
  'qv-icons-pick-and-go-home': 'qr-code-scanner',
  'qv-icons-plus': 'add',
  'qv-icons-plus-circle': 'add-circle',
  'qv-icons-plus-small': 'add',
  'qv-icons-preview-question': 'help',
  'qv-icons-promotion': 'celebration',
  'qv-icons-replace-arrow-ltr': 'forward-media',
  'qv-icons-replace-arrow-rtl': 'replay',
  'qv-icons-retailer-details': 'storefront',
  'qv-icons-sitemap': 'account-tree',
  'qv-icons-sort-arrow': 'swap-vert',
  'qv-icons-sticky-pin': 'keep-fill',
  'qv-icons-store-credit': 'savings',
  'qv-icons-tav-plus': 'confirmation-number',
  'qv-icons-user-verified': 'verified-user',
  'qv-icons-v': 'check',
  'qv-icons-wallet': 'account-balance-wallet',
  'qv-icons-white-v': 'check',
  'qv-icons-x': 'close',
  'qv-icons-zoom-in': 'zoom-in',
  'qv-scroll-to-top': 'arrow-upward',
};

/** Icons that point in the direction of reading. They are mirrored in right-to-left languages. */
const DIRECTED =
  /^(arrow-(back|forward|left|right)|north-west|chevron-(left|right)|local-shipping|delivery-truck|moped|log|redo|undo|send|reply|list|playlist|sort|comment)/;

/** Returns a round seal with a wavy edge, on which the icons of specials are drawn. */
const seal = (content = '') => {
  // Each of the 14 steps covers an angle of π/7, so the last one ends at 2π, exactly where the
  // path began: at 12 + 10.6 = 22.6 below the top.
  const points = Array.from({ length: 14 }, (_, i) => {
    // Turns a radius and a number of steps into a point around the centre (12, 12). Sine gives x
    // and cosine gives y, so step 0 is at the bottom. For example, radius 10.6 and step 1 give
    // "16.6 21.6".
    const at = (radius, turn) =>
      [Math.sin, Math.cos].map(f => (12 + radius * f(((i + turn) * Math.PI) / 7)).toFixed(1)).join(' ');
    // The control point lies half a step on and further out, which makes the edge bulge between
    // two dents. The curve only reaches a radius of about 11.4, so it stays inside the 24 by 24
    // box although 12.4 would not.
    return `Q${at(12.4, 0.5)} ${at(10.6, 1)}`;
  });
  return `<path d="M12 22.6${points.join('')}z"/>${content}`;
};
/**
 * The baseline is put below the centre in proportion to the font size, so that the letters look
 * centred: size 6 gives y = 14.16. A longer word needs a smaller size to fit into the seal.
 */
const wordInSeal = (text, size) =>
  seal(
    `<text x="12" y="${12 + size * 0.36}" text-anchor="middle" font-size="${size}" font-weight="700" fill="#fff">${text}</text>`,
  );
/**
 * Scaled by .55, the 24 units become 13.2, and a shift of (24 - 13.2) / 2 = 5.4 centres them. The
 * white fill reaches the shapes because drawMaterialSymbol removes their own "currentColor" fill.
 */
const symbolInSeal = name =>
  seal(`<g fill="#fff" transform="translate(5.4 5.4) scale(.55)">${drawMaterialSymbol(name)}</g>`);
const letter =
  '<path d="M13.5 21v-8h2.7l.4-3.1h-3.1V8c0-.9.3-1.5 1.6-1.5h1.6V3.7q-.9-.1-2.3-.1c-2.4 0-4 1.4-4 4v2.3H7.7V13h2.7v8z"/>';

/**
 * The values are finished markup rather than Material names, so they go into the sprite without
 * drawSymbol and don't get the "directed" class.
 */
const OWN = {
  'qv-icons-sale': wordInSeal('SALE', 6),
  'qv-icons-sale-he': wordInSeal('מבצע', 6),
  'qv-icons-club': wordInSeal('CLUB', 6),
  'qv-icons-club-he': wordInSeal('מועדון', 5),
  'qv-icons-discount-sale': symbolInSeal('percent'),
  'qv-icons-background-sale': seal(),
  'qv-icons-gift-sale': symbolInSeal('redeem'),
  'qv-icons-facebook': letter,
  'qv-icons-facebook-v2': letter,
};

function drawSymbol(name) {
  const drawing = drawMaterialSymbol(name);
  // The test is on the Material name, not on the id, and only on its beginning: "arrow-back" and
  // "logout" match, "keyboard-arrow-down" doesn't.
  return DIRECTED.test(name) ? `<g class="directed">${drawing}</g>` : drawing;
}

/**
 * Finds names only where they are written out in full, so a name that is put together at run time
 * is missed. The lookbehind skips longer words, such as "items-list", which contains "ms-list".
 */
const named = new Set(
  readdirSync('src', { recursive: true })
    .filter(file => /\.(ts|html)$/.test(file))
    .flatMap(file => readFileSync(`src/${file}`, 'utf8').match(/(?<![\w-])ms-[a-z0-9-]+/g) ?? []),
);

const drawSymbols = table => Object.entries(table).map(([id, name]) => [id, drawSymbol(name)]);
/**
 * Sorting by id keeps the output independent of the order of tables and files. Each symbol gets
 * its own line, which the comparison for --check relies on.
 */
const sprite = symbols =>
  `<svg xmlns="http://www.w3.org/2000/svg" hidden>\n${symbols
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([id, drawing]) => `<symbol id="${id}" viewBox="0 0 24 24">${drawing}</symbol>\n`)
    .join('')}</svg>\n`;

/**
 * Both texts are complete before the loop below writes anything, so an unknown symbol leaves the
 * files as they were. Names in FIRST aren't repeated in the second file, and slice(3) turns
 * "ms-home-fill" into "home-fill".
 */
const files = {
  'first.svg': sprite(drawSymbols(FIRST)),
  'symbols.svg': sprite([
    ...drawSymbols(REST),
    ...Object.entries(OWN),
    ...[...named].filter(name => !FIRST[name]).map(name => [name, drawSymbol(name.slice(3))]),
  ]),
};
for (const [file, text] of Object.entries(files)) {
  const path = `src/app/frame/icons/${file}`;
  // The check looks for each expected line anywhere in the existing file. Symbols that are no
  // longer used therefore don't make it fail.
  if (!process.argv.includes('--check')) writeFileSync(path, text);
  else if (text.split('\n').some(line => !readFileSync(path, 'utf8').includes(line))) {
    console.error(`${path} is out of date: run node scripts/icons.mjs`);
    // Setting the exit code instead of exiting lets the loop go on, so that both files can be
    // reported in one run.
    process.exitCode = 1;
  }
}
