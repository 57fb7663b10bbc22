import type { BrowserContext, Locator, Page, Request } from '@playwright/test';
import type { SampleShop } from './shop.ts';

export const sleep = (ms: number): Promise<unknown> => new Promise(done => setTimeout(done, ms));
export const nothing = (): undefined => undefined;
export const collapseSpaces = (text: string): string => text.replace(/\s+/g, ' ').trim();
/** The products of a cart or of an order, with their quantities. */
export type Amounts = [name: string, amount: number][];

/** Tells a page that it became visible or hidden. Headless browsers never do that by themselves. */
export async function setPageVisibility(page: Page, isSeen: boolean): Promise<void> {
  const dispatchVisibility = (isSeen: boolean) => {
    Object.defineProperty(document, 'hidden', { configurable: true, value: !isSeen });
    Object.defineProperty(document, 'visibilityState', { configurable: true, value: isSeen ? 'visible' : 'hidden' });
    document.dispatchEvent(new Event('visibilitychange'));
    dispatchEvent(new Event(isSeen ? 'focus' : 'blur'));
  };
  await page.evaluate(dispatchVisibility, isSeen).catch(nothing);
}

/** A browser tab in which the shopper shops. */
export class Device {
  readonly open = new Set<Request>();
  /** When the page last sent a request or got a response. */
  last = Date.now();
  /** When a button was last tapped. */
  changed = 0;
  page!: Page;
  isPaying = false;
  isOffline = false;
  /** Whether the shopper has put the device away, so that the page is hidden. */
  isAway = false;
  /** The branch in which the page last requested a cart. */
  branchId?: number;
  /** Whether the neighbour has chosen the area that is stored on the device. */
  isBorrowed = false;
  /** The number of steps of the simulation after which the network comes back. */
  onlineAt = 0;
  /** When the shopper last switched to another branch, area or delivery mode, or back. */
  movedAt = 0;
  /**
   * Names of products that were in the household's carts or orders before a cart in the branch was scanned. The order
   * of that cart must not contain them.
   */
  own: string[] = [];
  /** The names of the next acts, as `hand.ts` and `detours.ts` list them. */
  plan: string[] = [];
  /** The text of the last dialog, and how often it has come back in a row. */
  asked = { text: '', times: 0 };

  constructor(
    readonly name: string,
    readonly context: BrowserContext,
    readonly shop: SampleShop,
  ) {}

  /** Uses a newly opened page for this device, and keeps track of its requests. */
  usePage(page: Page): void {
    this.page = page;
    this.isAway = false;
    this.open.clear();
    const removeRequest = (request: Request) => {
      this.open.delete(request);
      this.last = Date.now();
    };
    page.on('request', request => {
      if (!/websocket|eventsource|media/.test(request.resourceType())) this.open.add(request);
      this.last = Date.now();
      this.branchId = Number(/\/branches\/(\d+)\/carts/.exec(request.url())?.[1]) || this.branchId;
    });
    page.on('requestfinished', removeRequest).on('requestfailed', removeRequest);
  }

  async setVisible(isSeen: boolean): Promise<void> {
    this.isAway = !isSeen;
    await setPageVisibility(this.page, isSeen);
  }

  get path(): string {
    return new URL(this.page.url()).pathname;
  }

  get topDialog(): Locator {
    return this.page.locator('[role=dialog], [role=alertdialog]').filter({ visible: true }).last();
  }

  /**
   * Waits until no request has been in progress for a second, and the last tap was two seconds ago, because a tap may
   * cause a request only after a while. Gives up after `ms` milliseconds.
   */
  async waitUntilIdle(ms = 8000): Promise<void> {
    const end = Date.now() + ms;
    const isBusy = (now: number) => this.open.size || now - this.last < 1000 || now - this.changed < 2000;
    while (Date.now() < end && isBusy(Date.now())) await sleep(100);
  }

  /** Opens a path by a link that is added to the page, because `page.goto` would reload the shop. */
  async openByLink(address: string): Promise<void> {
    const { page } = this;
    if (this.path === address) return;
    const clickTemporaryLink = (href: string) => {
      const link = Object.assign(document.createElement('a'), { href });
      document.querySelector('#main')!.append(link);
      link.click();
      link.remove();
    };
    await page
      .locator('#main')
      .waitFor({ state: 'attached', timeout: 20_000 })
      .then(() => page.evaluate(clickTemporaryLink, address))
      .catch(() => page.goto(address))
      .catch(nothing);
    const isThere = (url: URL) => url.pathname === encodeURI(address);
    await page.waitForURL(isThere, { timeout: 5000, waitUntil: 'commit' }).catch(nothing);
  }

  /**
   * Taps a button, and returns whether that was possible. Once the button can be clicked, the click itself may take up
   * to 30 seconds, because the machine may be busy.
   */
  async tapIfPossible(button: Locator, timeout = 3000): Promise<boolean> {
    this.changed = Date.now();
    const tapIfUnchanged = async () => {
      const element = await button.elementHandle({ timeout });
      await element!.click({ timeout, trial: true });
      // The same locator may match another button by now: "Next" may have become the button that places the order.
      if (!(await button.evaluateAll((all, found) => all.includes(found as HTMLElement), element))) return false;
      await element!.click({ timeout: 30_000, noWaitAfter: true });
      return true;
    };
    const isPressed = await tapIfUnchanged().catch(() => false);
    this.changed = Date.now();
    return isPressed;
  }

  readCartNames(): Promise<string[]> {
    return this.page.locator('cart-line .name').allInnerTexts();
  }

  /** Returns the lines of the cart, or in the checkout those that are listed beside its steps. */
  async readVisibleLines(): Promise<Amounts> {
    const texts = await this.page.evaluate(() =>
      [...document.querySelectorAll<HTMLElement>('order-contents li, cart-line')]
        .filter(element => element.getClientRects().length && !/\nRemoved/.test(element.innerText))
        .flatMap(element => {
          const amount = element.querySelector('input')?.value;
          if (amount) return [[element.querySelector<HTMLElement>('.name')!.innerText, amount]];
          return element.querySelector('small.hint') ? [element.querySelector('span')!.innerText.split('×')] : [];
        }),
    );
    return texts.map(([name, amount]) => [name.trim(), parseFloat(amount)]);
  }
}
