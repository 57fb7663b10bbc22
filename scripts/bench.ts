// How quick the shop is in Chromium on a processor slowed four times: npm run bench
import { execFileSync } from 'node:child_process';
import { gzipSync } from 'node:zlib';
import { type Page, chromium } from '@playwright/test';
import { buildSync } from 'esbuild';
import { startDemo } from '../demo/server.ts';
import { findChromium } from './chromium.mjs';

const SLOWED = 4;
const GIVE_UP_AFTER = 20_000;

const say = (what: string, value: string) => console.log(`${what.padEnd(34)}${value}`);

/** Until the home screen shows a product, and what scripts and styles had to travel for it. */
async function firstProducts(page: Page, url: string): Promise<void> {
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
  say('first products', shown ? `${Math.round(Number(await shown.jsonValue()))} ms` : 'none');
  say('first load, compressed', `${Math.round(sizes.reduce((sum, size) => sum + size, 0) / 1000)} KB`);
}

/** Pricing and adding up a cart, without the page around it. */
async function reprice(page: Page, count: number): Promise<void> {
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
  say(`${count} lines priced again`, `${runs.sort((a, b) => a - b)[7].toFixed(1)} ms`);
}

execFileSync('npx', ['ng', 'build'], { stdio: 'pipe', shell: process.platform === 'win32' });
const demo = await startDemo();
const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
const client = await page.context().newCDPSession(page);
await client.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });

await firstProducts(page, demo.url);
await reprice(page, 1000);

await browser.close();
await demo.close();
