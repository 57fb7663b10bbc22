/**
 * Draws the pictures that are part of the app into public/images: npx tsx scripts/pictures.ts
 *
 * The values of `PICTURES` say what to draw: a Material symbol and its colour, a single emoji, or the emoji on a
 * poster.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { chromium } from '@playwright/test';
import { findChromium } from './chromium.mjs';
import type {} from '../src/app/frame/mobile-data.ts';
import { drawMaterialSymbol } from './material.mjs';

Object.assign(globalThis, { location: { origin: 'public' } });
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
  MY_COUPONS_POSTER: 'ticket wrapped-gift admission-tickets coin',
  SALES_POSTER: 'label strawberry ice-cream wrapped-gift grapes pizza',
  SEARCH_POSTER: 'carrot lemon croissant broccoli egg pineapple',
  SHOPPING_LIST_POSTER: 'memo bell-pepper glass-of-milk bread pear honey-pot',
  RECIPE_ICON: 'restaurant white',
  VIDEO_ICON: 'videocam white',
  VIDEO_PLAY: 'play-circle-fill white',
  RECIPE_CLOCK_ICON: 'schedule grey',
  MISSING_ICON: 'shopping-basket pale',
  RESTAURANT_MENU_ITEM_ICON: 'fork-and-knife-with-plate',
  GOOGLE_MAP_MARKER: 'location-on-fill red',
  CHECKOUT_V_ICON: 'check white',
};

const emoji = JSON.parse(readFileSync('node_modules/@iconify-json/fluent-emoji/icons.json', 'utf8')).icons;

const svg = (size: number, view: string, content: string, style = '') =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="${view}" ${style}>${content}</svg>`;

/**
 * Returns a poster of pale emoji on a light background, so that a title on it is readable on the left and on the right.
 */
function drawPoster(names: string[]): string {
  const things = Array.from({ length: 33 }, (_, i) => {
    const place = `left:${(i % 11) * 76 - 28}px;top:${Math.floor(i / 11) * 84 - 12 + (i % 2) * 36}px;rotate:${((i * 47) % 50) - 25}deg`;
    // Puts each emoji into an image of its own, because the ids of their gradients would clash in a common one.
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
    ? drawPoster([name, colour, ...more])
    : fill
      ? svg(size, key === 'MISSING_ICON' ? '-8 -8 40 40' : '0 0 24 24', drawMaterialSymbol(name), `fill="${fill}"`)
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
