// How quick the shop is in Chromium on a processor slowed four times: npm run bench
import { execFileSync } from 'node:child_process';
import { gzipSync } from 'node:zlib';
import { type Browser, type Page, chromium } from '@playwright/test';
import { buildSync } from 'esbuild';
import { type Demo, startDemo } from '../demo/server.ts';
import { findChromium } from './chromium.mjs';

const SLOWED = 4;
const GIVE_UP_AFTER = 10_000;
const LIST = '/categories/110/products';

async function slowPage(browser: Browser): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  const client = await page.context().newCDPSession(page);
  await client.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });
  // What tsx leaves in functions that run in the page.
  await page.addInitScript('globalThis.__name = each => each');
  return page;
}

const say = (what: string, value: string) => console.log(`${what.padEnd(34)}${value}`);

/** Until the screen shows a product, and what scripts and styles had to travel for it. */
async function firstProducts(browser: Browser, name: string, url: string): Promise<void> {
  const page = await slowPage(browser);
  const files: Promise<number>[] = [];
  page.on('response', response => {
    if (!['script', 'stylesheet'].includes(response.request().resourceType())) return;
    files.push(
      response.body().then(
        body => gzipSync(body).length,
        () => 0,
      ),
    );
  });
  await page.addInitScript(() => {
    const look = () => {
      if (document.querySelector('[id^="product_line_"]')) performance.mark('first products');
      else requestAnimationFrame(look);
    };
    look();
  });
  await page.goto(url);
  const time = () => performance.getEntriesByName('first products')[0]?.startTime;
  const shown = await page.waitForFunction(time, undefined, { timeout: GIVE_UP_AFTER }).catch(() => undefined);
  const sizes = await Promise.all(files);
  say(`${name}: first products`, shown ? `${Math.round(Number(await shown.jsonValue()))} ms` : 'none');
  say(`${name}: scripts and styles`, `${Math.round(sizes.reduce((sum, size) => sum + size, 0) / 1000)} KB`);
  await page.close();
}

/** From a tap on "+" to the new quantity on the screen, with 100 lines in the cart. */
async function tapPlus(browser: Browser, { url, state }: Demo): Promise<void> {
  const page = await slowPage(browser);
  const cart = state.products.filter(({ branch }) => branch.isVisible && !branch.isOutOfStock).slice(30, 130);
  await page.addInitScript(text => {
    localStorage['myCart'] = text;
    localStorage['ageRestriction'] = '99';
  }, JSON.stringify(cart));
  await page.goto(url + LIST);
  await page.waitForLoadState('networkidle');
  const tile = page.locator('qv-product-tile').nth(1);
  await tile.locator('.actions button').click();
  const plus = tile.locator('.action-increase');
  await plus.waitFor();
  await page.evaluate(() => {
    const taps: number[] = ((globalThis as unknown as { taps: number[] }).taps = []);
    const keep = ({ name, duration }: PerformanceEntry) => void (name === 'click' && taps.push(duration));
    new PerformanceObserver(list => list.getEntries().forEach(keep)).observe({
      type: 'event',
      durationThreshold: 16,
    } as PerformanceObserverInit);
  });
  for (let tap = 0; tap < 15; tap++) {
    await plus.click();
    await page.waitForTimeout(400);
  }
  const taps = await page.evaluate(() => (globalThis as unknown as { taps: number[] }).taps);
  say('a tap on "+", painted', taps.length ? `${median(taps)} ms` : 'under 16 ms');
  await page.close();
}

const median = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)];

/** Pricing and adding up a cart, without the page around it. */
async function reprice(browser: Browser, count: number): Promise<void> {
  const page = await slowPage(browser);
  const contents = `
    import { priceLine } from './src/app/cart/price';
    import { calculateTotals } from './src/app/cart/totals';
    const locals = { isRegularPriceWithTax: true, includeTaxInPrice: true };
    const lines = Array.from({ length: ${count} }, (_, id) => ({
      product: { id, branch: { regularPrice: 9.9, taxAmount: 0.18 }, productTagsData: [{ typeId: 1, isActive: true }] },
      quantity: 1 + (id % 7), type: 1, totalGifts: id % 3, gifts: [],
    }));
    globalThis.reprice = () => {
      const start = performance.now();
      for (const line of lines) priceLine(line, locals);
      calculateTotals(lines, locals, { multiPassNoDiscountDepartments: [] });
      return performance.now() - start;
    };`;
  const { outputFiles } = buildSync({
    stdin: { contents, resolveDir: process.cwd(), loader: 'ts' },
    bundle: true,
    minify: true,
    write: false,
  });
  await page.addScriptTag({ content: outputFiles[0].text });
  const runs = await page.evaluate(() =>
    Array.from({ length: 15 }, () => (globalThis as unknown as { reprice(): number }).reprice()),
  );
  say(`${count} lines priced again`, `${median(runs).toFixed(1)} ms`);
}

execFileSync('npx', ['ng', 'build'], { stdio: 'pipe', shell: process.platform === 'win32' });
const demo = await startDemo();
const browser = await chromium.launch({ executablePath: findChromium() });

await firstProducts(browser, 'home', demo.url);
await firstProducts(browser, 'a category', demo.url + LIST);
await tapPlus(browser, demo);
await reprice(browser, 1000);

await browser.close();
await demo.close();
