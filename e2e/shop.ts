import {
  Frame,
  FrameLocator,
  Locator,
  Page,
  Request,
  Route,
  test as base,
  expect as baseExpect,
} from '@playwright/test';
import { freeSlots, shopTime } from '../demo/areas.ts';
import { isWholeDay } from '../demo/data/slots.ts';
import { Demo, DemoOptions, startDemo } from '../demo/server.ts';
import { setPageVisibility } from '../scripts/households/device.ts';
import { fakeShell } from './phone.ts';

/**
 * A browser test with its own back end. `test.use({ settings: { ... } })` changes the retailer's settings.
 *
 * The test fails if the app sends a request that the back end doesn't know, or if a script error occurs on the page.
 * With `inApp`, the page runs as in the phone app. With `beside`, the shopper has also opened the shop in another tab
 * or on another device. `playwright.config.ts` sets both.
 */
export const test = base.extend<DemoOptions & { demo: Demo; area: number | null; inApp: boolean; beside?: Beside }>({
  inApp: [false, { option: true }],
  beside: [undefined, { option: true }],
  /** The id of the area that the shopper has chosen, or null if they have yet to choose one. */
  area: [101, { option: true }],
  settings: [{}, { option: true }],
  retailer: [{}, { option: true }],
  mobileData: [{}, { option: true }],
  now: [undefined, { option: true }],
  build: [undefined, { option: true }],
  market: [undefined, { option: true }],
  home: [undefined, { option: true }],
  dialect: [undefined, { option: true }],
  line: [undefined, { option: true }],
  demo: async ({ settings, retailer, mobileData, now, build, market, home, dialect, line }, use) => {
    const demo = await startDemo({ settings, retailer, mobileData, now, build, market, home, dialect, line });
    await use(demo);
    await demo.close();
    expect(demo.problems).toEqual([]);
  },
  baseURL: ({ demo }, use) => use(demo.url),
  page: async ({ page, area, inApp, beside, demo }, use) => {
    const errors = collectErrors(page);
    if (inApp) await fakeShell(page);
    await chooseArea(page, area);
    const other = beside && (await openSecondPage(page, demo, beside, errors));
    await use(page);
    await other?.close();
    expect(errors).toEqual([]);
    // Requests that a test has held back may still be waiting when it ends.
    await page.unrouteAll({ behavior: 'ignoreErrors' });
  },
});

/** Playwright's `expect`, but `toHaveURL` ignores the "#" in URLs of the phone app. */
export const expect = baseExpect.extend({
  async toHaveURL(page: Page, wanted: string | RegExp, options?: { timeout?: number }) {
    const isWanted = () => {
      const url = page.url();
      return typeof wanted === 'string' ? url === new URL(wanted, url).href : wanted.test(url);
    };
    const { isNot } = this;
    const pass = await baseExpect
      .poll(isWanted, options)
      .toBe(!isNot)
      .then(
        () => !isNot,
        () => isNot,
      );
    return { pass, message: () => `The URL is ${page.url()}, which should ${isNot ? 'not ' : ''}be ${wanted}` };
  },
});

export type Beside = 'device' | 'tab';
/** The area on the other device. Its delivery fee is higher than that of the area in the tests. */
const OTHER_AREA = 102;

/**
 * Opens a second tab, or a page on another device with another area. When the shopper has logged in on `page`, the
 * second page loads the shop. From then on, it is shown and hidden every few seconds, so that the app updates it.
 * Nothing is tapped there, so it mustn't change the result of the test.
 */
async function openSecondPage(page: Page, demo: Demo, beside: Beside, errors: string[]) {
  const device = beside === 'device' && (await page.context().browser()!.newContext({ baseURL: demo.url }));
  const other = await (device || page.context()).newPage();
  collectErrors(other, errors);
  const lie = async () => {
    const loggedIn = () => location.host && localStorage['userLoginData'];
    const login = await page.waitForFunction(loggedIn, null, { timeout: 0 });
    if (device) {
      await chooseArea(other, OTHER_AREA);
      await logIn(other, demo, JSON.parse(await login.jsonValue()).uid, 'beside');
    }
    await other.goto('/specials');
    while (!other.isClosed()) {
      await setPageVisibility(other, false);
      await other.waitForTimeout(2000);
      await setPageVisibility(other, true);
      await other.waitForTimeout(1000);
    }
  };
  lie().catch(error => other.isClosed() || errors.push(String(error)));
  return device || other;
}

/** Stores the area on the device before the page loads, as if the shopper had chosen it on an earlier visit. */
export const chooseArea = (page: Page, area: number | null) =>
  page.addInitScript(id => {
    if (!id || parent !== window || localStorage['zentaroBranchId'] || sessionStorage['area']) return;
    Object.assign(localStorage, { zentaroBranchId: 1, zentaroBranchAreaId: id, zentaroIsAreaChosen: true });
    sessionStorage['area'] = true;
  }, area);

/** A script that makes the browser's storage fail as if it were full. */
export const FULL = `Storage.prototype.setItem = () => { throw new DOMException('full', 'QuotaExceededError'); };`;

function collectErrors(page: Page, errors: string[] = []): string[] {
  page.on('pageerror', error => errors.push(String(error)));
  // Some faults in the code only reach the console: those in templates, and in work whose failures the app ignores.
  // NG0750 isn't a fault. It means that the code of a `@defer` block couldn't be loaded.
  page.on('console', message => {
    const text = message.text();
    if (/\bNG0(?!750)\d|\b(Type|Reference|Range)Error: (?!Failed to fetch)/.test(text)) errors.push(text);
  });
  return errors;
}

/** Returns an array to which the query parameters of every further request are added if its path matches. */
export function collectQueries(page: Page, path: RegExp): Record<string, unknown>[] {
  const asked: Record<string, unknown>[] = [];
  page.on('request', (request: Request) => {
    const url = new URL(request.url());
    if (!path.test(url.pathname)) return;
    const all: Record<string, unknown> = {};
    for (const name of new Set(url.searchParams.keys())) {
      const values = url.searchParams.getAll(name).map(value => (/^[[{]/.test(value) ? JSON.parse(value) : value));
      all[name] = values.length > 1 || name === 'sort' || name === 'categorySort' ? values : values[0];
    }
    asked.push(all);
  });
  return asked;
}

/** Stores a login on the device before the page loads, as if the shopper had logged in on an earlier visit. */
export async function logIn(page: Page, { state }: Demo, uid = 501, token = 'token'): Promise<void> {
  state.sessions.set(token, uid);
  const { loyaltyClubCardId } = state.shoppers.find(({ id }) => id === uid)!;
  await page.addInitScript(
    login => {
      // The login contains the loyalty card, because the app reloads if the shopper's account has another card.
      if (parent === window) localStorage['userLoginData'] ??= login;
    },
    JSON.stringify({ uid, token, email: '', loyaltyClubCardId }),
  );
}

/** Logs the shopper in, and puts enough rice into their cart for an order. */
export async function shopWithRice(page: Page, demo: Demo, uid?: number): Promise<void> {
  const { state, url } = demo;
  const rice = state.products.find(({ names }) => names[2].short === 'Basmati rice')!.id;
  await logIn(page, demo, uid);
  await page.request.post(`${url}/v2/retailers/1/branches/1/carts?appId=3`, {
    data: { lines: [{ retailerProductId: rice, quantity: 10, type: 1 }] },
    headers: { authorization: 'Bearer token' },
  });
}

/** Makes requests for a script of the app fail. Skips the test in the phone app, which contains all scripts. */
export async function blockScript(page: Page, inApp: boolean, file: RegExp): Promise<void> {
  test.skip(inApp, 'The phone app contains all scripts');
  await page.route(file, route => route.abort());
}

/** Replaces the text of a field as people do: key by key, with a pause after each. */
export async function type(field: Locator, text: string, pause = 120): Promise<void> {
  await field.click();
  await field.selectText();
  await field.pressSequentially(text, { delay: pause });
}

/** Enters a card on the provider's page. The last digits decide what happens, see `demo/payment-pages.ts`. */
export async function fillCard(page: FrameLocator | Page, end = '7788'): Promise<void> {
  await page.getByLabel('Card number').fill(`4580 1234 5678 ${end}`);
  await page.getByLabel('Valid until').fill('12/30');
  await page.getByLabel('Security code').fill('987');
  await page.getByRole('button', { name: /^(Add the card|Pay)$/ }).click();
}

/** Replaces the text of a field by pasting. */
export async function paste(field: Locator, text: string): Promise<void> {
  const page = field.page();
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.evaluate(copied => navigator.clipboard.writeText(copied), text);
  await field.click();
  await field.selectText();
  await page.keyboard.press('ControlOrMeta+v');
}

/** The element whose text screen readers read aloud when it changes. */
export const liveAlert = (page: Page) => page.locator('.accessibility-alert');

/** The buttons that lead through the checkout: "Next", and on its last step "Place order". */
export const nextButton = (page: Page) => page.getByRole('button', { name: 'Next', exact: true });
export const placeOrderButton = (page: Page) => page.getByRole('button', { name: 'Place order' });

/** Collects every total that appears beside the checkout's button. The returned function returns them. */
export async function collectTotals(page: Page): Promise<() => Promise<string[]>> {
  const seen = await page.evaluateHandle(() => {
    const texts = new Set<string>();
    const read = () =>
      document.querySelectorAll('step-frame footer .price').forEach(e => texts.add(e.textContent.trim()));
    new MutationObserver(read).observe(document.body, { characterData: true, childList: true, subtree: true });
    return texts;
  });
  return () => seen.evaluate(texts => [...texts]);
}

/** Chooses a morning slot on a later day. Evening slots cost more, and today may have no others left. */
export async function chooseMorningSlot(page: Page, { state }: Demo): Promise<void> {
  const today = shopTime(state).getUTCDay();
  const ahead = [1, 2, 3].find(days => isWholeDay((today + days) % 7))!;
  await page.locator('slot-picker .day').nth(ahead).click();
  await page.locator('slot-picker .slot').nth(1).click();
}

/** Makes the next slots of every area unavailable, as if other shoppers had taken them. */
export function fillNextSlots({ state }: Demo): void {
  for (const area of state.retailer.branches.flatMap(branch => branch.areas))
    for (const { id } of freeSlots(state, area).slice(0, 28)) state.takenSlots.add(id);
}

/** Logs the shopper in, with rice in their cart, and opens the payment step of the checkout. */
export async function openPaymentStep(page: Page, demo: Demo, uid?: number): Promise<void> {
  await shopWithRice(page, demo, uid);
  await page.goto('/cart/checkout/delivery/address');
  await nextButton(page).click();
  await chooseMorningSlot(page, demo);
  await nextButton(page).click();
  await expect(page.getByRole('heading', { name: 'Payment Method' })).toBeVisible();
}

/** Places the order from the payment step on. Returns how it was paid. */
export async function placeOrder(page: Page, { state }: Demo) {
  const before = state.orders.length;
  await type(page.getByLabel('CVV', { exact: true }), '123');
  await nextButton(page).click();
  await placeOrderButton(page).click();
  await expect(page.getByText('thank you for shopping at')).toBeVisible();
  expect(state.orders.length).toBe(before + 1);
  return state.orders.at(-1)!.paymentData;
}

/** Adds a product as a guest, and opens the cart. */
export async function openCartAsGuest(page: Page): Promise<void> {
  await page.goto('/categories/100/products');
  const saved = page.waitForResponse(/\/carts/);
  await page.getByRole('button', { name: /^Add/ }).first().click();
  await saved;
  await page.getByRole('link', { name: /cart/i }).first().click();
}

/** Taps "Checkout" in the cart, and waits for `next`. The app may have to send the cart to the back end first. */
export async function tapCheckout(page: Page, next: Locator): Promise<void> {
  await page.getByRole('button', { name: /^Checkout/ }).click();
  await expect(next).toBeVisible();
}

/** Opens the cart, and taps "Checkout" there. */
export async function openCheckout(page: Page): Promise<void> {
  await page.goto('/cart');
  await page.getByRole('button', { name: /^Checkout/ }).click();
  await expect(page).toHaveURL(/\/checkout\/before$/);
}

/** Saves the place at which the map opens. The map is a dialog in a browser, and a screen in the phone app. */
export async function savePlaceOnMap(page: Page): Promise<void> {
  await expect(page.locator('pin-on-map')).toContainText('Tel Aviv, Israel');
  await page.getByRole('button', { name: 'Save' }).last().click();
}

/** Returns the products in the back end's carts, or in one of them, as texts such as "Basmati rice 10 units". */
export const cartContents = ({ state }: Demo, only?: number) =>
  [...state.carts.values()]
    .filter(({ id }) => !only || id === only)
    .flatMap(({ lines }) => [...lines.values()])
    .filter(({ type }) => type !== 2)
    .map(({ retailerProductId, quantity, isCase, soldBy }) => {
      const name = state.products.find(({ id }) => id === retailerProductId)!.names[2].short;
      return [name, quantity, isCase ? 'cases' : (soldBy ?? 'units')].join(' ');
    });

/** Adds a link to the current screen and clicks it, like a link in one of the retailer's texts or banners. */
export async function clickLink(page: Page | Frame, address: string): Promise<void> {
  await page.locator('#main').waitFor({ state: 'attached' });
  await page.evaluate(href => {
    const link = Object.assign(document.createElement('a'), { href, textContent: 'here' });
    document.querySelector('#main')!.append(link);
    link.focus();
    link.click();
  }, address);
}

/** For `page.route`: the back end receives the request, but the app never gets a response. */
export const dropResponse = (route: Route): void => void route.fetch().catch(() => undefined);

/** Holds back requests for matching URLs. The returned function releases them, and waits for the first response. */
export async function holdRequests(page: Page, url: RegExp): Promise<() => Promise<void>> {
  let release!: () => void;
  const released = new Promise<void>(resolve => (release = resolve));
  await page.route(url, async route => {
    await released;
    await route.fallback();
  });
  return async () => {
    const answer = page.waitForResponse(url);
    release();
    await answer;
    // Leaves the app time to react to the response, so that the test notices a wrong reaction.
    await page.waitForTimeout(1000);
  };
}

/**
 * Makes the next requests that calculate the cart's prices for a slot fail. The returned function returns whether such
 * a request has failed yet.
 */
export async function failPricing(page: Page, times = 1): Promise<() => boolean> {
  let lost = 0;
  await page.route(/\/carts\//, route =>
    route.request().postData()?.includes('timeTravel') && lost++ < times ? route.abort() : route.fallback(),
  );
  return () => lost > 0;
}
