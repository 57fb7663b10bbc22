import { FrameLocator, Locator, Page, Request, Route, test as base, expect as baseExpect } from '@playwright/test';
import { freeSlots, shopTime } from '../demo/areas.ts';
import { isWholeDay } from '../demo/data/slots.ts';
import { Demo, DemoOptions, startDemo } from '../demo/server.ts';
import { show } from '../scripts/households/device.ts';
import { inShell } from './phone.ts';

/**
 * A browser test with a back end of its own: `test.use({ settings: { ... } })` changes the retailer's settings.
 * It fails when the app made a request that the back end doesn't know, or when a script error reached the page.
 * With `inApp` it runs as in the phone app, with `beside` it has company; `playwright.config.ts` sets both.
 */
export const test = base.extend<DemoOptions & { demo: Demo; area: number | null; inApp: boolean; beside?: Beside }>({
  inApp: [false, { option: true }],
  beside: [undefined, { option: true }],
  /** Where the shopper has things delivered; null has yet to choose. */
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
    const errors = watch(page);
    if (inApp) await inShell(page);
    await chooseArea(page, area);
    const other = beside && (await layBeside(page, demo, beside, errors));
    await use(page);
    await other?.close();
    expect(errors).toEqual([]);
    // An answer that a test holds back may come after its end.
    await page.unrouteAll({ behavior: 'ignoreErrors' });
  },
});

/** As ever, but an address of the phone app is compared without its "#". */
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
    return { pass, message: () => `The address is ${page.url()}, which should ${isNot ? 'not ' : ''}be ${wanted}` };
  },
});

export type Beside = 'device' | 'tab';
/** Its delivery costs more than that to the area of the tests. */
const OTHER_AREA = 102;

/**
 * Who shops on the page has the shop open elsewhere, too: in a second tab, or on a device that knows another area. From the
 * login on it is looked at every few seconds. Nothing is pressed there, so whatever is done on the page has to end as
 * without it.
 */
async function layBeside(page: Page, demo: Demo, beside: Beside, errors: string[]) {
  const device = beside === 'device' && (await page.context().browser()!.newContext({ baseURL: demo.url }));
  const other = await (device || page.context()).newPage();
  watch(other, errors);
  const lie = async () => {
    const loggedIn = () => location.host && localStorage['userLoginData'];
    const login = await page.waitForFunction(loggedIn, null, { timeout: 0 });
    if (device) {
      await chooseArea(other, OTHER_AREA);
      await logIn(other, demo, JSON.parse(await login.jsonValue()).uid, 'beside');
    }
    await other.goto('/specials');
    while (!other.isClosed()) {
      await show(other, false);
      await other.waitForTimeout(2000);
      await show(other, true);
      await other.waitForTimeout(1000);
    }
  };
  lie().catch(error => other.isClosed() || errors.push(String(error)));
  return device || other;
}

/** The shopper chose it on an earlier visit with this device. */
export const chooseArea = (page: Page, area: number | null) =>
  page.addInitScript(id => {
    if (!id || parent !== window || localStorage['zentaroBranchId'] || sessionStorage['area']) return;
    Object.assign(localStorage, { zentaroBranchId: 1, zentaroBranchAreaId: id, zentaroIsAreaChosen: true });
    sessionStorage['area'] = true;
  }, area);

/** A script for a device that has no room for anything more. */
export const FULL = `Storage.prototype.setItem = () => { throw new DOMException('full', 'QuotaExceededError'); };`;

function watch(page: Page, errors: string[] = []): string[] {
  page.on('pageerror', error => errors.push(String(error)));
  // A mistake in a template, which leaves the screen half drawn, or in work whose failure nobody needs to know of. NG0750
  // is only a part that couldn't be fetched.
  page.on('console', message => {
    const text = message.text();
    if (/\bNG0(?!750)\d|\b(Type|Reference|Range)Error: (?!Failed to fetch)/.test(text)) errors.push(text);
  });
  return errors;
}

/** The query of every request for a list whose path ends so, from now on. */
export function requests(page: Page, path: RegExp): Record<string, unknown>[] {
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

/** The shopper has logged in on an earlier visit with this device. */
export async function logIn(page: Page, { state }: Demo, uid = 501, token = 'token'): Promise<void> {
  state.sessions.set(token, uid);
  const { loyaltyClubCardId } = state.shoppers.find(({ id }) => id === uid)!;
  await page.addInitScript(
    login => {
      // The app notes the shopper's card there, and starts anew when it finds another.
      if (parent === window) localStorage['userLoginData'] ??= login;
    },
    JSON.stringify({ uid, token, email: '', loyaltyClubCardId }),
  );
}

/** The shopper is logged in, with enough rice in the cart to order it. */
export async function shopWithRice(page: Page, demo: Demo, uid?: number): Promise<void> {
  const { state, url } = demo;
  const rice = state.products.find(({ names }) => names[2].short === 'Basmati rice')!.id;
  await logIn(page, demo, uid);
  await page.request.post(`${url}/v2/retailers/1/branches/1/carts?appId=3`, {
    data: { lines: [{ retailerProductId: rice, quantity: 10, type: 1 }] },
    headers: { authorization: 'Bearer token' },
  });
}

/** A piece of the app that can't be fetched. Phones have all files of the app. */
export async function loseCode(page: Page, inApp: boolean, file: RegExp): Promise<void> {
  test.skip(inApp, 'The phone has all files of the app');
  await page.route(file, route => route.abort());
}

/** As people type: over what stands in the field, key by key, and with a pause after each. */
export async function type(field: Locator, text: string, pause = 120): Promise<void> {
  await field.click();
  await field.selectText();
  await field.pressSequentially(text, { delay: pause });
}

/** On the provider's page. The end of the number says what happens. */
export async function fillCard(page: FrameLocator | Page, end = '7788'): Promise<void> {
  await page.getByLabel('Card number').fill(`4580 1234 5678 ${end}`);
  await page.getByLabel('Valid until').fill('12/30');
  await page.getByLabel('Security code').fill('987');
  await page.getByRole('button', { name: /^(Add the card|Pay)$/ }).click();
}

/** Pastes over what stands in the field. */
export async function paste(field: Locator, text: string): Promise<void> {
  const page = field.page();
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.evaluate(copied => navigator.clipboard.writeText(copied), text);
  await field.click();
  await field.selectText();
  await page.keyboard.press('ControlOrMeta+v');
}

/** What a screen reader was last told. */
export const said = (page: Page) => page.locator('.accessibility-alert');

/** The wizard's buttons: on every step of the checkout, and on its last. */
export const next = (page: Page) => page.getByRole('button', { name: 'Next', exact: true });
export const place = (page: Page) => page.getByRole('button', { name: 'Place order' });

/** Answers every total that stands beside the wizard's button from now on. */
export async function totals(page: Page): Promise<() => Promise<string[]>> {
  const seen = await page.evaluateHandle(() => {
    const texts = new Set<string>();
    const read = () =>
      document.querySelectorAll('step-frame footer .price').forEach(e => texts.add(e.textContent.trim()));
    new MutationObserver(read).observe(document.body, { characterData: true, childList: true, subtree: true });
    return texts;
  });
  return () => seen.evaluate(texts => [...texts]);
}

/** A slot that costs what most do: in the morning of a day to come, as today may have no more than a dearer evening. */
export async function takeSlot(page: Page, { state }: Demo): Promise<void> {
  const today = shopTime(state).getUTCDay();
  const ahead = [1, 2, 3].find(days => isWholeDay((today + days) % 7))!;
  await page.locator('slot-picker .day').nth(ahead).click();
  await page.locator('slot-picker .slot').nth(1).click();
}

/** The slots of the next days are gone: others have them, or they have passed. */
export function loseSlots({ state }: Demo): void {
  for (const area of state.retailer.branches.flatMap(branch => branch.areas))
    for (const { id } of freeSlots(state, area).slice(0, 28)) state.takenSlots.add(id);
}

/** The same shopper, at the payment of the order. */
export async function toPayment(page: Page, demo: Demo, uid?: number): Promise<void> {
  await shopWithRice(page, demo, uid);
  await page.goto('/cart/checkout/delivery/address');
  await next(page).click();
  await takeSlot(page, demo);
  await next(page).click();
  await expect(page.getByRole('heading', { name: 'Payment Method' })).toBeVisible();
}

/** A guest's first product, and the cart with it. */
export async function toCart(page: Page): Promise<void> {
  await page.goto('/categories/100/products');
  const saved = page.waitForResponse(/\/carts/);
  await page.getByRole('button', { name: /^Add/ }).first().click();
  await saved;
  await page.getByRole('link', { name: /cart/i }).first().click();
}

/** On from the cart, which may still be on its way to the back end. */
export async function pressCheckout(page: Page, next: Locator): Promise<void> {
  await page.getByRole('button', { name: /^Checkout/ }).click();
  await expect(next).toBeVisible();
}

/** Takes the place where the map opens: it is a dialog in a browser, and a screen in the phone app. */
export async function takePin(page: Page): Promise<void> {
  await expect(page.locator('pin-on-map')).toContainText('Tel Aviv, Israel');
  await page.getByRole('button', { name: 'Save' }).last().click();
}

/** What the back end holds, in all carts or in one: product, quantity, and how it is counted. */
export const cart = ({ state }: Demo, only?: number) =>
  [...state.carts.values()]
    .filter(({ id }) => !only || id === only)
    .flatMap(({ lines }) => [...lines.values()])
    .filter(({ type }) => type !== 2)
    .map(({ retailerProductId, quantity, isCase, soldBy }) => {
      const name = state.products.find(({ id }) => id === retailerProductId)!.names[2].short;
      return [name, quantity, isCase ? 'cases' : (soldBy ?? 'units')].join(' ');
    });

/** Follows a link to an address of the shop, as one in a text or a banner. */
export async function follow(page: Page, address: string): Promise<void> {
  await page.locator('#main').waitFor({ state: 'attached' });
  await page.evaluate(href => {
    const link = Object.assign(document.createElement('a'), { href, textContent: 'here' });
    document.querySelector('#main')!.append(link);
    link.focus();
    link.click();
  }, address);
}

/** The back end hears the request, and its answer never comes. */
export const loseForGood = (route: Route): void => void route.fetch().catch(() => undefined);

/** Answers that the address matches come late: not before the answered function is called, which waits for the first. */
export async function hold(page: Page, url: RegExp): Promise<() => Promise<void>> {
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
    // Time to do what it shouldn't.
    await page.waitForTimeout(1000);
  };
}

/** The next requests that price the cart for a time of delivery get lost. Answers what says whether one has. */
export async function losePricing(page: Page, times = 1): Promise<() => boolean> {
  let lost = 0;
  await page.route(/\/carts\//, route =>
    route.request().postData()?.includes('timeTravel') && lost++ < times ? route.abort() : route.fallback(),
  );
  return () => lost > 0;
}
