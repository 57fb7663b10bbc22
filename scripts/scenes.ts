/**
 * Draws the sample retailer's large pictures into demo/data/scenes, and its products, specials, recipes and icons into
 * demo/data/photographs: npx tsx scripts/scenes.ts
 *
 * Real shops have photographs instead. Phones would need more time for drawings, so these are stored as bitmaps.
 */
import { existsSync, mkdirSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from '@playwright/test';
import { homeComponents } from '../demo/data/home.ts';
import { drawIcon, drawLogo, drawPattern, drawProduct, drawScene, photographOf } from '../demo/data/pictures.ts';
import { tags } from '../demo/data/tags.ts';
import { drawOffer, drawRecipe } from '../demo/pictures.ts';
import { greenBasket, heron } from '../demo/shops.ts';
import { createState } from '../demo/state.ts';
import { findChromium } from './chromium.mjs';

/** The same pictures are used in every language, so most contain no words, but at most numbers. */
const SCENES: Record<string, Parameters<typeof drawScene>> = {
  market: ['#dcefe2', ['tomato', 'lemon', 'broccoli', 'eggplant', 'red-apple']],
  breakfast: ['#fdeccb', ['croissant', 'glass-of-milk', 'strawberry', 'hot-beverage', 'egg']],
  dinner: ['#f7dcd3', ['spaghetti', 'tomato', 'cheese-wedge', 'wine-glass', 'herb']],
  fresh: ['#0a7a4b', ['strawberry', 'tangerine', 'broccoli', 'tomato', 'lemon']],
  specials: ['#c2410c', ['shopping-bags', 'chocolate-bar', 'cup-with-straw', 'popcorn'], '2 + 1'],
  barbecue: ['#7f1d1d', ['meat-on-bone', 'hamburger', 'hot-dog', 'bell-pepper'], '−15%'],
  'no-waste': ['#4d7c0f', ['carrot', 'potato', 'banana', 'bread'], 'Too good\nto waste'],
  'no-waste.hebrew': ['#4d7c0f', ['carrot', 'potato', 'banana', 'bread'], 'חבל לזרוק'],
  coffee: ['#5b3a29', ['hot-beverage', 'cookie', 'croissant']],
};
/** Scenes that the home screen also shows as wide posters, and scenes whose pattern is the background of the logo. */
const POSTERS = ['barbecue', 'no-waste', 'no-waste.hebrew'];
const GROUNDS = ['market', 'breakfast', 'dinner'];

/** The fonts for words in the drawings. */
const fonts = ['latin', 'hebrew'].map(script => {
  const name = `node_modules/@fontsource/open-sans/files/open-sans-${script}-800-normal.woff2`;
  return `@font-face { font-family: ${script}; src: url(data:font/woff2;base64,${readFileSync(name, 'base64')}) }`;
});
const style = `<style>body { margin: 0 } svg { display: block } text { font-family: latin, hebrew } ${fonts.join(' ')}</style>`;

const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage();
for (const [name, [ground, things, title]] of Object.entries(SCENES)) {
  await saveScene(name, drawScene(ground, things, title));
  if (POSTERS.includes(name)) await saveScene(`${name}.wide`, drawScene(ground, things, title, 1000), 2000);
  if (GROUNDS.includes(name)) await saveScene(`${name}.pattern`, drawPattern(ground, things));
}

/** The largest height of a photograph, in pixels. That is enough for the whole width of a phone. */
const SIDE = 400;
const FOLDER = new URL('../demo/data/photographs/', import.meta.url);
mkdirSync(FOLDER, { recursive: true });
const kept = new Set<string>();
const client = await page.context().newCDPSession(page);
await client.send('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } });
for (const drawing of createDrawings()) {
  const file = photographOf(drawing);
  kept.add(basename(fileURLToPath(file)));
  if (existsSync(file)) continue;
  const [, width, height] = /viewBox="0 0 (\d+) (\d+)"/.exec(drawing)!.map(Number);
  const scale = Math.min(SIDE / height, 2);
  const size = { width: width * scale, height: height * scale };
  await page.setViewportSize(size);
  await page.setContent(`${style}<style>svg { width: 100%; height: auto }</style>${drawing}`);
  await page.evaluate(() => document.fonts.ready);
  const { data } = await client.send('Page.captureScreenshot', { format: 'webp', quality: 80 });
  writeFileSync(file, Buffer.from(data, 'base64'));
}
for (const name of readdirSync(FOLDER)) if (!kept.has(name)) rmSync(new URL(name, FOLDER));
await browser.close();

async function saveScene(name: string, drawing: string, width = 800): Promise<void> {
  await page.setViewportSize({ width, height: 400 });
  await page.setContent(style + drawing);
  await page.evaluate(() => document.fonts.ready);
  await page.screenshot({ path: `demo/data/scenes/${name}.jpg`, quality: 78 });
}

/**
 * Returns the drawings of the sample retailer's products, specials, coupons, recipes and icons, and both retailers'
 * logos.
 */
function createDrawings(): string[] {
  const state = createState({});
  const icons = JSON.stringify([homeComponents, tags, state]).matchAll(/\/icons\/([^"]+)\.svg/g);
  return [
    ...new Set(Array.from(icons, ([, name]) => drawIcon(name))),
    ...[greenBasket, heron].map(shop => drawLogo(createState(shop).retailer)),
    ...[...state.drawings.values()].map(drawing => drawProduct(drawing)),
    ...[...state.specials, ...state.coupons].map(offer => drawOffer(offer, state)),
    ...state.recipes.map(drawRecipe),
  ];
}
