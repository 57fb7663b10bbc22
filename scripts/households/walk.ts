import { writeFileSync } from 'node:fs';
import { type Browser, type BrowserContext, type Request, type Response, type Route, chromium } from '@playwright/test';
import { type Demo, startDemo } from '../../demo/server.ts';
import { seededRandom } from '../../src/testing/random.ts';
import { findChromium } from '../chromium.mjs';
import { ELSEWHERE, HOME, OTHER_BRANCH } from './detours.ts';
import { type Amounts, Device, nothing, sleep } from './device.ts';
import { Hand } from './hand.ts';
import { NEIGHBOUR, UID, englishName, findAmount } from './held.ts';
import { Household } from './household.ts';
import { type SampleShop, createRandomShop } from './shop.ts';

export type Net = 'good' | 'slow' | 'faulty';

interface Options {
  seed: number;
  net: Net;
  /** Whether to print each step at once. */
  show: boolean;
  /** The folder in which a walk with faults stores its steps and requests, and screenshots. */
  notes?: string;
  /** If given, the shopper does only these acts, at random. */
  acts?: string[];
  /** If given, the shopper does exactly these acts, in this order. Each names its device, too: "phone edit". */
  play?: string[];
}

const SCREENS = {
  phone: { width: 390, height: 1800 },
  laptop: { width: 1280, height: 1800 },
  tablet: { width: 820, height: 1800 },
};
const REST_AFTER = 15;
/** Matches requests about carts, orders and payments. Only these are written into the notes. */
const TOLD = /carts|orders|_checkout|isDuplicateOrder|_cancelTokenPayment/;

/** A simulated household with its own shop, back end and browser, so that a crash ends no other walk. */
export class Walk {
  readonly steps: string[] = [];
  private readonly faults: string[] = [];
  private readonly shots: Promise<unknown>[] = [];
  private readonly notes: string[] = [];
  private readonly household: Household;
  private readonly hand: Hand;
  private readonly began = Date.now();
  /** A device on which the other branch is chosen. The shopper only looks at it, which must not change the cart. */
  private tablet!: Device;
  /** Whether the devices are being compared. The simulated network is fast and reliable during that time. */
  private isResting = false;

  static async start(options: Options): Promise<Walk> {
    const browser = await chromium.launch({ executablePath: findChromium() });
    const random = seededRandom(options.seed);
    const shop = createRandomShop(random);
    return new Walk(browser, options, random, shop, await startDemo(shop.options));
  }

  private constructor(
    private readonly browser: Browser,
    private readonly options: Options,
    private readonly random: () => number,
    private readonly shop: SampleShop,
    private readonly demo: Demo,
  ) {
    const { shoppers, retailer } = demo.state;
    const shopper = shoppers.find(({ id }) => id === UID)!;
    if (shop.keepsCards) {
      shopper.creditCards = [{ id: 31, lastFourDigits: '4242', isActive: true, isDefault: true, cardType: 0 }];
    }
    // Shoppers without an area see the default branch. Makes sure that it isn't the household's branch.
    for (const branch of retailer.branches) branch.isDefault = branch.id === OTHER_BRANCH;
    for (const area of retailer.branches.flatMap(({ areas }) => areas)) {
      area.deliveryMinimumCost = 0;
      if (area.id === shop.lockers.id) area.deliveryItemsLimit = 3;
    }
    const tell = (step: string, device: Device) => this.noteStep(step, device);
    const fault = (text: string) => this.reportFault(text);
    this.household = new Household(demo, tell, fault);
    this.hand = new Hand(this.household, {
      random,
      tell,
      fault,
      isReliable: options.net === 'good',
      open: device => this.openApp(device),
      acts: options.acts,
      count: () => this.steps.length,
    });
  }

  /** Simulates the household for so many steps, and returns the number of faults. */
  async runAndCountFaults(steps: number): Promise<number> {
    const { demo, faults, household, random } = this;
    const { net, notes, play, seed } = this.options;
    const watch = setInterval(() => this.checkBackEnd(), 50);
    try {
      await this.createCarts();
      const [phone, laptop] = [await this.createContext('phone'), await this.createContext('laptop')];
      this.tablet = new Device('tablet', await this.createContext('tablet', ELSEWHERE), this.shop);
      await this.addDevice('phone', phone);
      await this.addDevice('laptop', laptop);
      await this.openApp(this.tablet);
      if (random() < 0.25) await this.addDevice('second tab of the phone', phone);
      await (play ? this.playSteps(play) : this.actAtRandom(steps));
    } catch (error) {
      this.reportFault(`stopped: ${String(error).split('\n')[0]}`);
    }
    clearInterval(watch);
    await Promise.all(this.shots);
    if (faults.length && notes) writeFileSync(`${notes}/${seed}.txt`, this.notes.join('\n'));
    const decided = household.presses.filter(({ order }) => order).length;
    if (!faults.length) console.log(`seed ${seed}, ${net} network: all is well after ${decided} orders and changes`);
    await this.browser.close();
    await demo.close();
    return faults.length;
  }

  private checkBackEnd(): void {
    this.household.checkChangedOrders();
    // The back end collects messages about unknown and malformed requests, and about its own errors.
    for (const problem of this.demo.problems.splice(0)) this.reportFault(problem);
  }

  private async actAtRandom(steps: number): Promise<void> {
    const { faults, hand, random } = this;
    const { devices } = this.household;
    const pick = <T>(list: T[]) => list[Math.floor(random() * list.length)];
    let [last] = devices;
    for (let count = 1; count <= steps && !faults.length; count++) {
      // Often the shopper stays with the same device, so that the others become more and more outdated.
      const device = random() < 0.5 ? last : pick(devices);
      last = device;
      const other = random() < 0.1 ? pick(devices.filter(each => each !== device)) : undefined;
      const acts = [device, other].map(each => each && hand.doNextAct(each));
      if (random() < 0.3) acts.push(hand.lookWithoutShopping(this.tablet));
      // Ignores errors, because an act fails if its page is being left.
      await Promise.all(acts.map(act => act?.catch(nothing)));
      if (random() < 0.25) await sleep(random() * 600);
      else await device.waitUntilIdle();
      if (count % REST_AFTER === 0 || count === steps) await this.restAndCheck();
    }
  }

  private get allDevices(): Device[] {
    return [...this.household.devices, this.tablet];
  }

  private async playSteps(steps: string[]): Promise<void> {
    for (const step of steps) {
      const [name, act] = step.trim().split(' ');
      const device = this.allDevices.find(each => each.name === name);
      if (!device) throw new Error(`there is no device called ${name}`);
      if (device === this.tablet) await this.hand.lookWithoutShopping(device);
      else device.plan = [act];
      while (device.plan.length) {
        await this.hand.doNextAct(device);
        await device.waitUntilIdle();
      }
    }
    await this.restAndCheck();
  }

  private async restAndCheck(): Promise<void> {
    this.isResting = true;
    await this.hand.lookWithoutShopping(this.tablet);
    await this.hand.bringAllUpToDate();
    if (!this.faults.length) await this.compareDevices();
    this.isResting = false;
  }

  private async compareDevices(): Promise<void> {
    const { household } = this;
    const { devices, held } = household;
    household.checkAll();
    // Compares the carts that the devices show, unless an order is being edited. The edit has a cart of its own, and
    // other devices needn't show that.
    const isEdited = held.carts.some(({ editOrderId }) => editOrderId);
    const shown = isEdited
      ? []
      : await Promise.all(devices.map(async device => household.listAsText(await device.readVisibleLines())));
    if (new Set(shown).size > 1) {
      const each = devices.map(({ name }, at) => `${shown[at] || 'nothing'} on the ${name}`);
      this.reportFault(`the cart differs: ${each.join('; ')}`);
    }
    const bars = ['qv-cart-bar [role=progressbar]', 'qv-cart-bar [aria-busy=true]', '.empty .spinner'];
    for (const { name, page } of devices) {
      const busy = page.locator([...bars, '[role=dialog] .spinner'].join()).filter({ visible: true });
      for (const end = Date.now() + 20_000; await busy.count(); await sleep(200)) {
        if (Date.now() > end) return this.reportFault(`the ${name} doesn't stop loading`);
      }
    }
  }

  private noteStep(step: string, { name }: Device): void {
    this.steps.push(`${name}: ${step}`);
    this.note(this.steps.at(-1)!);
    if (this.options.show) console.log(`  ${this.options.seed}, ${this.notes.at(-1)}`);
  }

  private note(text: string): void {
    this.notes.push(`${((Date.now() - this.began) / 1000).toFixed(1)} s, ${text}`);
  }

  /** Writes a request about carts or orders, or its response, into the notes. */
  private noteTraffic(request: Request, what: string): void {
    const { pathname } = new URL(request.url());
    if (!TOLD.test(pathname)) return;
    const device = this.allDevices.find(({ page }) => page === request.frame().page());
    const path = pathname.replace(/^.*\/(?=carts|users|orders)/, '');
    this.note(`    ${device?.name}: ${request.method()} ${path} ${what.slice(0, 900)}`);
  }

  private reportFault(text: string): void {
    const { faults, household, options, shop, steps } = this;
    if (faults.includes(text)) return;
    faults.push(text);
    this.note(`FAULT: ${text}`);
    const after = steps.slice(-16).join('\n         ');
    console.log(`\nseed ${options.seed}, ${options.net} network, ${shop.name}: ${text}\n  after: ${after}`);
    console.log(`  carts: ${JSON.stringify(household.held.carts)}`);
    for (const { name, page } of options.notes ? this.allDevices : []) {
      const path = `${options.notes}/${options.seed}-${faults.length}-${name}.png`;
      this.shots.push(page.screenshot({ path }).catch(nothing));
    }
  }

  /** Creates the cart with which the household starts, and one for the neighbour. */
  private async createCarts(): Promise<void> {
    const { demo, household, random } = this;
    const amounts = [1, 2, 3, 5].map((amount): Amounts[number] => [household.takeUnusedProduct(random), amount]);
    for (const [name, amount] of amounts) household.wants.setInitialAmount(name, amount);
    const ids = await this.createCart(UID, amounts);
    demo.state.notSoldAt.set(OTHER_BRANCH, new Set(ids.slice(0, 2)));
    // The household's cart must never contain the neighbour's product.
    const neighbours = household.takeUnusedProduct(random);
    household.wants.setInitialAmount(neighbours, 0);
    household.neighbours = `2 ${neighbours}`;
    await this.createCart(NEIGHBOUR, [[neighbours, 2]]);
  }

  /** Creates a cart for a shopper, and returns the ids of its products. */
  private async createCart(uid: number, amounts: Amounts): Promise<number[]> {
    const { state, url } = this.demo;
    const ids = amounts.map(([name]) => state.products.find(product => englishName(product) === name)!.id);
    const lines = amounts.map(([, quantity], at) => ({ retailerProductId: ids[at], quantity, type: 1 }));
    const headers = {
      'content-type': 'application/json',
      authorization: `Bearer ${this.household.openSession(uid)}`,
    };
    const address = `${url}/v2/retailers/${state.retailer.id}/branches/1/carts?appId=3`;
    const answer = await fetch(address, { method: 'POST', headers, body: JSON.stringify({ lines }) });
    if (!answer.ok) throw new Error(`the cart was refused: ${await answer.text()}`);
    return ids;
  }

  /** Creates a session for the shopper, and returns what is stored on a device that is logged in with it. */
  private createLoggedInStorage(): Record<string, string> {
    const token = this.household.openSession();
    const { loyaltyClubCardId } = this.demo.state.shoppers.find(({ id }) => id === UID)!;
    return {
      zentaroBranchId: '1',
      zentaroBranchAreaId: String(HOME),
      zentaroIsAreaChosen: 'true',
      userLoginData: JSON.stringify({ uid: UID, token, email: '', loyaltyClubCardId }),
      approvedCookies: '{"googleAnalytics":true,"_usedStrategy":"cookieWall","_time":"2999-01-01"}',
    };
  }

  private async createContext(name: keyof typeof SCREENS, area: Record<string, string> = {}): Promise<BrowserContext> {
    const viewport = SCREENS[name];
    const { url: baseURL } = this.demo;
    const kept = Object.entries({ ...this.createLoggedInStorage(), ...area });
    const localStorage = kept.map(([name, value]) => ({ name, value }));
    const storageState = { cookies: [], origins: [{ origin: baseURL, localStorage }] };
    const context = await this.browser.newContext({ viewport, baseURL, storageState, reducedMotion: 'reduce' });
    await context.clock.install();
    context.setDefaultTimeout(8000);
    context.setDefaultNavigationTimeout(60_000);
    // The compiler adds calls of `__name` to functions that run in the page, where it doesn't exist.
    await context.addInitScript('globalThis.__name ??= each => each');
    // Adds the phone app's scanner, because the browser has no camera to scan a cart that was filled in the branch.
    if (name === 'phone' && this.shop.isInApp) await context.addInitScript(installNativeShell);
    // Pictures don't use the simulated network, because the app would request a lost picture again and again.
    const picture = { contentType: 'image/svg+xml', body: '<svg xmlns="http://www.w3.org/2000/svg" />' };
    await context.route(/\/pictures\//, route => route.fulfill(picture).catch(nothing));
    const luck = seededRandom(this.options.seed + viewport.width);
    await context.route(/appId=3/, route => this.simulateNetwork(route, context, luck));
    if (this.options.notes) context.on('response', response => void this.noteResponse(response).catch(nothing));
    await context.route(/\/provider\/.*\/finished/, async route => {
      const response = await route.fetch();
      const [, token] = /"paymentToken":"([^"]+)"/.exec(await response.text()) ?? [];
      if (token) this.household.payments.set(token, new Set());
      await route.fulfill({ response });
    });
    return context;
  }

  /** Handles a request to the back end. Depending on the simulated network, it is slow, fails or gets no response. */
  private async simulateNetwork(route: Route, context: BrowserContext, luck: () => number): Promise<void> {
    const { household, options } = this;
    const request = route.request();
    const body = request.postData() ?? '';
    const chance = this.isResting || options.net === 'good' ? 1 : luck();
    for (const [token, sent] of /_checkout/.test(request.url()) ? household.payments : []) {
      const { cartId, newCartId } = JSON.parse(body) as { cartId?: number; newCartId?: number };
      if (body.includes(token)) sent.add((cartId ?? newCartId)!);
    }
    this.noteTraffic(request, `-> ${body && toShortJson(JSON.parse(body))}`);
    const isOffline = household.devices.some(device => device.context === context && device.isOffline);
    const isFaulty = options.net === 'faulty';
    if (isOffline || (isFaulty && chance < 0.03)) {
      this.noteTraffic(request, 'is lost');
      return route.abort().catch(nothing);
    }
    const token = request.headers()['authorization']?.replace('Bearer ', '');
    if (token && !household.sessions.has(token)) {
      this.noteTraffic(request, 'comes with a login that has expired');
      return route.fulfill({ status: 401, json: { error: 'Token not active' } }).catch(nothing);
    }
    if (isFaulty && chance < 0.06) {
      this.noteTraffic(request, 'arrives, and its answer is lost');
      const abort = () => route.abort();
      return route.fetch().then(abort).catch(nothing);
    }
    if (isFaulty && chance < 0.09) {
      this.noteTraffic(request, 'fails at the back end');
      return route.fulfill({ status: 500, json: { error: 'Something went wrong' } }).catch(nothing);
    }
    const productsDeleted = () => household.held.amountsDeleted(request.url(), body);
    const before = productsDeleted();
    if (chance < 0.6) await sleep(200 + chance * 3000);
    // If another device adds a product while a request to delete it is in progress, the added ones may be deleted, too.
    const overtaken = productsDeleted().flatMap(([name, amount]) => (amount === findAmount(name, before) ? [] : name));
    const device = household.devices.find(each => each.context === context);
    if (device && overtaken.length) household.recordPossibleLoss(device, overtaken);
    await route.continue().catch(nothing);
  }

  private async noteResponse(response: Response): Promise<void> {
    if (!TOLD.test(response.url())) return;
    this.noteTraffic(response.request(), `<- ${response.status()} ${toShortJson(await response.json())}`);
  }

  private async addDevice(name: string, context: BrowserContext): Promise<void> {
    const device = new Device(name, context, this.shop);
    this.household.devices.push(device);
    await this.openApp(device);
  }

  private async openApp(device: Device): Promise<void> {
    const page = await device.context.newPage();
    device.usePage(page);
    page.on('pageerror', error =>
      this.reportFault(`script error on the ${device.name}: ${String(error).slice(0, 300)}`),
    );
    page.on('popup', window => {
      device.isPaying = true;
      void this.hand.payOrCancel(window).catch(nothing);
      window.on('close', () => (device.isPaying = false));
    });
    await page.goto('/');
    await device.waitUntilIdle();
  }
}

function installNativeShell(): void {
  const barcodeScanner = { scan: () => Promise.resolve('1007') };
  Object.assign(window, { nativeShell: { platform: 'android', osVersion: '14', barcodeScanner } });
  addEventListener('load', () => document.dispatchEvent(new Event('deviceready')));
}

/** Returns the data of a request or response as JSON, without details such as those of products. */
const toShortJson = (data: unknown): string =>
  JSON.stringify(data, (key, value) =>
    !value || /^product$|gifts|address|coupon|special/i.test(key) ? undefined : value,
  );
