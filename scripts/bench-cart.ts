import type { Browser, Page } from '@playwright/test';
import { type Demo, startDemo } from '../demo/server.ts';
import { Timed, median, printResult, printTime, openSlowPage, timed } from './slow-page.ts';

/**
 * The shop must be fast even with so many products in a list and lines in a cart, on a processor that is slowed six
 * times.
 */
const PRODUCTS = 1000;
const LINES = 100;
const SLOWED = 6;
const TAPS = 15;
const SCROLLED = 12_000;
const DAIRY = 200;

/** Copies dairy products until there are as many as in the largest shops. Returns other products for the cart. */
function addDairyProducts({ state }: Demo) {
  const onSale = state.products.filter(({ family, branch }) => family.categoriesPaths?.length && !branch.isOutOfStock);
  const isDairy = ({ department }: (typeof onSale)[number]) => department?.id === DAIRY;
  const dairy = onSale.filter(isDairy);
  for (let i = dairy.length; i < PRODUCTS; i++) {
    state.products.push({ ...structuredClone(dairy[i % dairy.length]), id: 100_000 + i, productId: 700_000 + i });
  }
  return onSale.filter(product => !isDairy(product)).slice(0, LINES);
}

/** Returns the median time from a tap to the next paint, as the browser measures it. */
async function measureTaps(page: Page, tap: () => Promise<unknown>, times = TAPS): Promise<Timed> {
  await page.evaluate(() => {
    const taps: number[] = ((globalThis as unknown as { taps: number[] }).taps = []);
    const storeClickTime = ({ name, duration }: PerformanceEntry) => void (name === 'click' && taps.push(duration));
    new PerformanceObserver(list => list.getEntries().forEach(storeClickTime)).observe({
      type: 'event',
      durationThreshold: 16,
    } as PerformanceObserverInit);
  });
  return timed(page, async () => {
    for (let at = 0; at < times; at++) {
      await tap();
      await page.waitForTimeout(400);
    }
    const taps = await page.evaluate(() => (globalThis as unknown as { taps: number[] }).taps);
    // The browser reports no taps that took less than 16 ms. Counts them as 8 ms.
    return median([...taps, ...Array<number>(Math.max(0, times - taps.length)).fill(8)]);
  });
}

/** Measures taps on a "+" button that is already visible, so that the page doesn't scroll during the measurement. */
async function benchPlusButton(page: Page, where: string): Promise<void> {
  const { id, x, y } = await page.locator('.action-increase').evaluateAll(buttons => {
    const centreOf = (button: Element) => {
      const { left, top, width, height } = button.getBoundingClientRect();
      return { id: button.parentElement!.id, x: left + width / 2, y: top + height / 2 };
    };
    const seen = buttons.map(centreOf).find(({ x, y }, at) => buttons[at].contains(document.elementFromPoint(x, y)));
    if (!seen) throw new Error('No "+" is in view');
    return seen;
  });
  const readQuantity = async () => Number(await page.locator(`#${id} input`).inputValue());
  const before = await readQuantity();
  printTime(`${where}: tap on + to paint`, await measureTaps(page, () => page.touchscreen.tap(x, y)));
  if ((await readQuantity()) !== before + TAPS) throw new Error(`${where}: some taps missed the "+"`);
}

/** Taps the cart button, and returns the time until the lines of the cart are painted. */
async function measureCartOpening(page: Page): Promise<number> {
  const time = page.evaluate(
    () =>
      new Promise<number>(resolve => {
        const resolveOncePainted = (start: number) => {
          if (document.querySelector('cart-line')) setTimeout(() => resolve(performance.now() - start));
          else requestAnimationFrame(() => resolveOncePainted(start));
        };
        addEventListener('click', () => resolveOncePainted(performance.now()), { capture: true, once: true });
      }),
  );
  await page.locator('#my-cart').tap();
  return time;
}

/**
 * Scrolls through some 14 screens' heights in four seconds. Returns how many frames were dropped, and how many there
 * should have been.
 */
async function countDroppedFrames(page: Page): Promise<[dropped: number, all: number]> {
  await page.evaluate(() => {
    const { times } = Object.assign(globalThis, { times: [] as number[] });
    const recordFrame = (time: number) => void (times.push(time), requestAnimationFrame(recordFrame));
    requestAnimationFrame(recordFrame);
  });
  const client = await page.context().newCDPSession(page);
  // A touch gesture doesn't scroll in a headless browser, so this uses the mouse wheel.
  const gesture = { x: 195, y: 600, yDistance: -SCROLLED, speed: 3000, gestureSourceType: 'mouse' } as const;
  await client.send('Input.synthesizeScrollGesture', gesture);
  const times = await page.evaluate(() => (globalThis as unknown as { times: number[] }).times);
  const reached = await page.locator('#main').evaluate(main => main.scrollTop);
  if (reached < 0.9 * SCROLLED) throw new Error(`The list scrolled only ${reached} pixels`);
  const all = Math.round((times.at(-1)! - times[0]) / (1000 / 60));
  return [Math.max(0, all - times.length + 1), all];
}

/**
 * Measures taps on "+" in a long list and in a full cart, how smoothly the list scrolls, and how fast the cart opens.
 */
export async function benchCart(browser: Browser): Promise<void> {
  const demo = await startDemo();
  const cart = addDairyProducts(demo);
  const page = await openSlowPage(browser, SLOWED);
  await page.addInitScript(text => {
    const area = { zentaroBranchId: 1, zentaroBranchAreaId: 101, zentaroIsAreaChosen: true };
    Object.assign(localStorage, area, { ageRestriction: 99 });
    localStorage['myCart'] ??= text;
  }, JSON.stringify(cart));
  // Replaces `fetch` in the page, because Playwright's `page.route` would turn off the browser's cache.
  await page.addInitScript(size => {
    const { fetch } = globalThis;
    const withLargePage = (url: string) =>
      /categories\/\d+\/products\?/.test(url) ? url.replace('size=20', `size=${size}`) : url;
    globalThis.fetch = (url, options) => fetch(typeof url === 'string' ? withLargePage(url) : url, options);
  }, PRODUCTS);
  await page.goto(`${demo.url}/categories/${DAIRY}/products`);
  await page.locator('#my-cart .badge').getByText(String(LINES)).waitFor();
  await page.waitForTimeout(5000);

  const add = page.locator('qv-product-tile .round').first();
  await add.tap();
  await page.waitForTimeout(1000);
  await benchPlusButton(page, '1,000 products');
  const openProductAndReturn = async () => {
    await page.locator('qv-product-tile .open').nth(1).tap();
    await page.locator('product-page').waitFor();
    await page.waitForTimeout(1000);
    await page.goBack();
  };
  await openProductAndReturn();
  printTime('1,000 products: tap on one to next paint', await measureTaps(page, openProductAndReturn, 5));
  const [dropped, all] = await countDroppedFrames(page);
  printResult('1,000 products scrolled: dropped frames', `${dropped} of ${all}`);
  await page.locator('#main').evaluate(main => main.scrollTo(0, 0));
  await page.waitForTimeout(1000);
  printTime(`cart of ${LINES} lines: opened after`, await timed(page, () => measureCartOpening(page)));
  await page.waitForTimeout(3000);
  await benchPlusButton(page, `cart of ${LINES} lines`);
  await page.close();
  await demo.close();
}
