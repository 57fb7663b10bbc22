/**
 * Measures how fast the shop is in Chromium on a slowed processor: npm run bench
 *
 * The speed of a machine changes from hour to hour. So compare the numbers marked with "x": they say how many times as
 * long as a fixed piece of work something took. To compare two builds, run them in turn several times.
 */
import { gzipSync } from 'node:zlib';
import { type Browser, type ConsoleMessage, type Page, chromium } from '@playwright/test';
import { buildSync } from 'esbuild';
import { startDemo } from '../demo/server.ts';
import { buildShop } from './bundle.mjs';
import { benchCart } from './bench-cart.ts';
import { findChromium } from './chromium.mjs';
import { Timed, readMetrics, medianTime, printResult, printTime, openSlowPage, timed } from './slow-page.ts';

const GIVE_UP_AFTER = 60_000;
/** Milliseconds after which the shop loads nothing more. */
const QUIET_AFTER = 12_000;
/** Milliseconds after which a newly opened screen does nothing more. */
const AT_REST_AFTER = 6000;
const LIST = '/categories/110/products';

/**
 * How often each page is loaded with an empty cache. The very first load is slower, because the browser is still
 * starting, but that hardly changes the median.
 */
const LOADS = 7;

const TILE = '[id^="product_line_"]';
/** Other pages that are opened by links: name, URL, and the selector of the element that the shopper waits for. */
const LINKS = [
  ['a search', '/search/milk', TILE],
  ['a product', '/?product=1001', 'product-page qv-price'],
  ['a special', '/?special=5001', `[role=dialog] ${TILE}`],
];

/** Opens a page, and returns the time until it shows a product. */
async function timeToFirstProducts(page: Page, url: string, product = TILE): Promise<number> {
  await page.addInitScript(selector => {
    const logOnceFound = () => {
      if (document.querySelector(selector)) console.info('first products', performance.now());
      else requestAnimationFrame(logOnceFound);
    };
    logOnceFound();
  }, product);
  // The page logs the time itself, because polling it from here would slow it down.
  const isTimeMessage = (message: ConsoleMessage) => message.text().startsWith('first products');
  const told = page.waitForEvent('console', { predicate: isTimeMessage, timeout: GIVE_UP_AFTER });
  await page.goto(url);
  return Number((await told).text().split(' ')[2]);
}

/** Prints the median time until a page shows its first products. */
async function benchOpening(browser: Browser, name: string, url: string, product?: string): Promise<void> {
  const times: Timed[] = [];
  for (let at = 0; at < LOADS; at++) {
    const page = await openSlowPage(browser, 4);
    times.push(await timed(page, () => timeToFirstProducts(page, url, product)));
    await page.close();
  }
  printTime(`${name}: first products`, medianTime(times));
}

/**
 * Prints the compressed size of the scripts and styles that a page needs, and how long the page works until it is idle.
 */
async function benchSizeAndWork(browser: Browser, name: string, url: string): Promise<void> {
  const page = await openSlowPage(browser, 4);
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
  const client = await page.context().newCDPSession(page);
  await client.send('Performance.enable', { timeDomain: 'threadTicks' });
  let drawing = 0;
  let sizes: number[] = [];
  const work = await timed(page, async () => {
    await timeToFirstProducts(page, url);
    // Files that are preloaded after this moment don't count, because no shopper waits for them.
    sizes = await Promise.all(files);
    await page.waitForTimeout(QUIET_AFTER);
    // Measures all tasks instead of `ScriptDuration`, which leaves out modules and what runs after a promise.
    const { TaskDuration, RecalcStyleDuration, LayoutDuration } = await readMetrics(client);
    drawing = Math.round(RecalcStyleDuration + LayoutDuration);
    return TaskDuration;
  });
  printResult(`${name}: scripts and styles`, `${Math.round(sizes.reduce((sum, size) => sum + size, 0) / 1000)} KB`);
  printTime(`${name}: work until quiet`, work);
  printResult(`${name}: of which style and layout`, `${drawing} ms`);
  await page.close();
}

/**
 * Prints how much memory 100 changes of the screen leave behind. The browser runs without its compiler here, because
 * the machine code of functions that run often would be most of that memory.
 */
async function benchMemory(url: string): Promise<void> {
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--js-flags=--jitless'] });
  const page = await openSlowPage(browser, 1);
  const client = await page.context().newCDPSession(page);
  await client.send('Performance.enable');
  const measureAtRest = async () => {
    // Waits, because a screen that is still loading, and timers that hold earlier screens, aren't leaks.
    await page.waitForTimeout(AT_REST_AFTER);
    for (let at = 0; at < 3; at++) await client.send('HeapProfiler.collectGarbage');
    return readMetrics(client);
  };
  const openByLink = async (href: string) => {
    await page.evaluate(address => {
      const link = Object.assign(document.createElement('a'), { href: address });
      document.getElementById('main')!.append(link);
      link.click();
      link.remove();
    }, href);
    await page.waitForURL(url + href);
    await page.locator('qv-product-tile').first().waitFor();
  };
  await timeToFirstProducts(page, url);
  const visitListAndHome = async (times: number) => {
    for (let at = 0; at < times; at++) for (const href of [LIST, '/']) await openByLink(href);
  };
  // The first visits load code that all later visits use, and fill the cache of lists for "back".
  await visitListAndHome(10);
  const before = await measureAtRest();
  await visitListAndHome(50);
  const after = await measureAtRest();
  const size = Math.round((after['JSHeapUsedSize'] - before['JSHeapUsedSize']) / 1000);
  printResult('100 changes of screen leave', `${size} KB, ${after['Nodes'] - before['Nodes']} nodes`);
  await browser.close();
}

/** Measures how long it takes to calculate the prices and totals of a cart, without displaying them. */
async function benchPricing(browser: Browser, count: number): Promise<void> {
  const page = await openSlowPage(browser, 4);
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
  const timePricing = () => page.evaluate(() => (globalThis as unknown as { reprice(): number }).reprice());
  const runs: Timed[] = [];
  for (let at = 0; at < 15; at++) runs.push(await timed(page, timePricing));
  printTime(`${count} lines priced again`, medianTime(runs));
}

buildShop();
const demo = await startDemo();
const browser = await chromium.launch({ executablePath: findChromium() });
// Warms up the demo back end with a request, because that of a real shop has always handled others before.
await fetch(demo.url, { headers: { accept: 'text/html' } });

for (const [name, address] of Object.entries({ home: '', 'a category': LIST })) {
  await benchOpening(browser, name, demo.url + address);
  await benchSizeAndWork(browser, name, demo.url + address);
}
for (const [name, address, product] of LINKS) await benchOpening(browser, name, demo.url + address, product);
await benchMemory(demo.url);
await benchPricing(browser, 1000);

await benchCart(browser);

await browser.close();
await demo.close();
