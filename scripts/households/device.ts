import type { BrowserContext, Locator, Page, Request } from '@playwright/test';
import type { SampleShop } from './shop.ts';

export const sleep = (ms: number): Promise<unknown> => new Promise(done => setTimeout(done, ms));
export const nothing = (): undefined => undefined;
export const plain = (text: string): string => text.replace(/\s+/g, ' ').trim();
/** Names with their amounts, in one order. */
export type Amounts = [name: string, amount: number][];

/** A headless browser doesn't tell by itself that its window is looked at again, or lies behind others. */
export async function show(page: Page, isSeen: boolean): Promise<void> {
  const tell = (isSeen: boolean) => {
    Object.defineProperty(document, 'hidden', { configurable: true, value: !isSeen });
    Object.defineProperty(document, 'visibilityState', { configurable: true, value: isSeen ? 'visible' : 'hidden' });
    document.dispatchEvent(new Event('visibilitychange'));
    dispatchEvent(new Event(isSeen ? 'focus' : 'blur'));
  };
  await page.evaluate(tell, isSeen).catch(nothing);
}

/** One window in which the shopper shops: what it shows, and the hand on it. */
export class Device {
  readonly open = new Set<Request>();
  /** When something was last asked for or answered. */
  last = Date.now();
  /** When something was last pressed. */
  changed = 0;
  page!: Page;
  isPaying = false;
  isOffline = false;
  /** The shopper has put it away. */
  isAway = false;
  /** The area that it knows was chosen by somebody else. */
  isBorrowed = false;
  /** After so many steps of the walk the network is back. */
  onlineAt = 0;
  /** When it last went to look at another place, or back. */
  movedAt = 0;
  /** What was in the household's own cart, or ordered, before a cart from the store was scanned. */
  own: string[] = [];
  /** What comes next, by the names of acts. */
  plan: string[] = [];
  /** The dialog that was answered last, and how often in a row. */
  asked = { text: '', times: 0 };

  constructor(
    readonly name: string,
    readonly context: BrowserContext,
    readonly shop: SampleShop,
  ) {}

  /** The app is opened in a new window. */
  begin(page: Page): void {
    this.page = page;
    this.isAway = false;
    this.open.clear();
    const answered = (request: Request) => {
      this.open.delete(request);
      this.last = Date.now();
    };
    page.on('request', request => {
      if (!/websocket|eventsource|media/.test(request.resourceType())) this.open.add(request);
      this.last = Date.now();
    });
    page.on('requestfinished', answered).on('requestfailed', answered);
  }

  async show(isSeen: boolean): Promise<void> {
    this.isAway = !isSeen;
    await show(this.page, isSeen);
  }

  get path(): string {
    return new URL(this.page.url()).pathname;
  }

  get dialog(): Locator {
    return this.page.locator('[role=dialog], [role=alertdialog]').filter({ visible: true }).last();
  }

  /** Until nothing has been asked for during a second; what was pressed last may take longer to ask. */
  async calm(ms = 8000): Promise<void> {
    const end = Date.now() + ms;
    const isBusy = (now: number) => this.open.size || now - this.last < 1000 || now - this.changed < 2000;
    while (Date.now() < end && isBusy(Date.now())) await sleep(100);
  }

  /** As a link on the page does, which doesn't load the shop anew. */
  async go(address: string): Promise<void> {
    const { page } = this;
    if (this.path === address) return;
    const follow = (href: string) => {
      const link = Object.assign(document.createElement('a'), { href });
      document.querySelector('#main')!.append(link);
      link.click();
      link.remove();
    };
    await page
      .locator('#main')
      .waitFor({ state: 'attached', timeout: 20_000 })
      .then(() => page.evaluate(follow, address))
      .catch(() => page.goto(address))
      .catch(nothing);
    const isThere = (url: URL) => url.pathname === encodeURI(address);
    await page.waitForURL(isThere, { timeout: 5000, waitUntil: 'commit' }).catch(nothing);
  }

  /** Answers whether it could be pressed. Once it can, a busy machine may take its time, and the press counts all the same. */
  async press(button: Locator, timeout = 3000): Promise<boolean> {
    this.changed = Date.now();
    const press = async () => {
      const element = await button.elementHandle({ timeout });
      await element!.click({ timeout, trial: true });
      // What leads on may have become what orders meanwhile.
      if (!(await button.evaluateAll((all, found) => all.includes(found as HTMLElement), element))) return false;
      await element!.click({ timeout: 30_000, noWaitAfter: true });
      return true;
    };
    const isPressed = await press().catch(() => false);
    this.changed = Date.now();
    return isPressed;
  }

  namesShown(): Promise<string[]> {
    return this.page.locator('cart-line .name').allInnerTexts();
  }

  /** The lines of the cart, or those beside the steps of the checkout. */
  async linesShown(): Promise<Amounts> {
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
