import type { BrowserContext, FrameLocator, Locator, Page } from '@playwright/test';
import { type Device, nothing, collapseSpaces, sleep } from './device.ts';
import { ELSEWHERE, chooseHomeArea, returnToHomeArea, detours, mayRemoveUnsold, isAreaDialogOpen } from './detours.ts';
import { NEIGHBOUR } from './held.ts';
import { type Household, NEW, type Press } from './household.ts';
import { isLoggedIn, isUsedBy, logIn, logOut, readLogin, clearStorage, logOutOther } from './logins.ts';
import { makeRandomPlan } from './plans.ts';
import { HOUR } from './wants.ts';

interface Tools {
  random: () => number;
  tell: (step: string, device: Device) => void;
  fault: (text: string) => void;
  /** Whether the network is reliable. If so, the device must confirm every order that was placed or edited on it. */
  isReliable: boolean;
  /** Opens the app on a device. */
  open: (device: Device) => Promise<void>;
  /** If given, the shopper does only these acts. */
  acts?: string[];
  /** Returns the number of steps that the simulation has taken so far. */
  count: () => number;
}

const CARD = { 'Card number': '4580 1234 5678 5566', 'Valid until': '12/30', 'Security code': '987' };
/**
 * Buttons that aren't tapped at random, because they choose a time or a day, or add something on a page outside the
 * shop.
 */
const OTHER_BUTTONS = /\d:\d\d|^(sun|mon|tue|wed|thu|fri|sat|today|tomorrow|previous|next)\b|^add (another|a) /i;
/** Buttons that confirm what the dialog was opened for. */
const ONWARDS = /^(confirm|update|save|proceed|edit|continue|ok\b)/i;
const PATIENCE = 30_000;
const AGAIN_AND_AGAIN = 7;
const NIGHTS = { 'an hour': HOUR, 'a night': 10 * HOUR, 'a week': 7 * 24 * HOUR };

async function nameOf(button: Locator): Promise<string> {
  const name = (each: HTMLElement) => each.innerText || each.ariaLabel || '';
  return collapseSpaces(await button.evaluate(name, null, { timeout: 3000 }).catch(() => ''));
}

/** Does at random what shoppers do, on any device of the household. */
export class Hand {
  private readonly acts: Record<string, (device: Device) => Promise<unknown>> = {
    add: device => this.addNewProduct(device),
    more: device => this.changeRandomLine(device, 'Increase the amount', 1),
    less: device => this.changeRandomLine(device, 'Reduce the amount', -1),
    clear: device => this.tapOnCart(device, 'Clear cart'),
    edit: device => this.tapOnOrder(device, 'Edit order'),
    move: device => this.tapOnCart(device, /change (delivery|pickup) time/),
    leave: device => this.tapOnCart(device, 'Cancel update'),
    cancel: device => this.tapOnOrder(device, 'Cancel order'),
    on: device => this.continueToOrder(device),
    back: device => this.goBack(device),
    reload: device => this.reload(device),
    relog: device => this.logInAgain(device),
    renew: device => this.replaceDevice(device, {}),
    borrow: device => this.replaceDevice(device, ELSEWHERE),
    expire: device => this.changeCartAndExpire(device),
    lend: device => this.changeCartAndLend(device),
    offline: device => this.goOffline(device),
    kill: device => this.changeCartAndKill(device),
    shut: async device => {
      await this.changeCartAndKill(device);
      await this.hideAllAndSkipTime();
    },
    sleep: () => this.hideAllAndSkipTime(),
    wait: async () => undefined,
    ...detours,
  };

  /** How far the clock of each browser context was moved forward to the simulated time, in milliseconds. */
  private readonly ahead = new Map<BrowserContext, number>();

  constructor(
    private readonly household: Household,
    private readonly tools: Tools,
  ) {}

  async doNextAct(device: Device): Promise<void> {
    const { acts, random } = this.tools;
    await this.reopenAndLogIn(device);
    if (device.isOffline && this.tools.count() >= device.onlineAt) await this.goOnline(device);
    if (await this.answerDialog(device)) return;
    if (!device.plan.length) device.plan = acts ? [this.pickRandom(acts)] : makeRandomPlan(random);
    const next = device.plan.shift()!;
    if (next in detours) {
      this.tools.tell(`switches to ${next}`, device);
      device.movedAt = this.household.now;
    }
    if (next === 'store') device.own = this.household.wants.names;
    // Sometimes the shopper goes through several steps of the checkout in a row.
    for (let times = next === 'on' ? this.pickRandom([1, 2, 6]) : 1; times > 0; times--) {
      if (await device.topDialog.isVisible()) return;
      await this.acts[next](device);
      if (times > 1) await device.waitUntilIdle();
    }
  }

  /** Looks at a device without shopping on it. Sometimes its page has been closed, and the app is opened again. */
  async lookWithoutShopping(device: Device): Promise<void> {
    const isClosed = this.tools.random() < 0.3;
    this.tools.tell(isClosed ? 'opens the app' : 'is looked at', device);
    await (isClosed ? device.page.close() : device.setVisible(false));
    await this.reopenAndLogIn(device);
    await device.waitUntilIdle();
  }

  /**
   * Brings all devices online, cancels edits of orders, and opens the cart on every device, so that their contents can
   * be compared.
   */
  async bringAllUpToDate(): Promise<void> {
    const { devices } = this.household;
    for (const device of devices) {
      await this.reopenAndLogIn(device);
      if (device.isOffline) await this.goOnline(device);
    }
    for (const times of [1, 2, 3, 4]) {
      await Promise.all(devices.map(device => this.refreshCart(device)));
      for (const device of times < 4 ? devices : []) {
        const isEdit = await device.page.getByRole('button', { name: 'Cancel update' }).isVisible();
        if (!isEdit) await returnToHomeArea(device);
        else if (times < 3) await this.cancelEdit(device);
      }
    }
  }

  private async cancelEdit(device: Device): Promise<void> {
    await this.acts['leave'](device);
    await device.tapIfPossible(device.topDialog.getByRole('button', { name: 'Cancel update' }));
    // The app opens the home screen when the cancellation is done.
    await sleep(4000);
  }

  private async refreshCart(device: Device): Promise<void> {
    // Logs in again if the device was offline, and has learned only now that its login has expired.
    await this.reopenAndLogIn(device);
    // Answers the dialogs before another screen opens, because the shop names the products that are gone only once.
    await this.answerAllDialogs(device);
    for (const address of ['/', '/cart']) {
      await device.openByLink(address);
      await device.waitUntilIdle(PATIENCE);
      // After several failures, the app itself retries only at growing intervals.
      if (await device.tapIfPossible(device.page.getByRole('button', { name: 'Retry' }), 300))
        await device.waitUntilIdle();
      await this.answerAllDialogs(device);
    }
  }

  private async answerAllDialogs(device: Device): Promise<void> {
    for (let count = 0; count < 9 && (await this.answerDialog(device)); count++) await device.waitUntilIdle();
  }

  /** Taps a random button of the open dialog, often one that confirms. Returns whether there was a dialog. */
  private async answerDialog(device: Device): Promise<boolean> {
    const { topDialog } = device;
    if (!(await topDialog.isVisible())) return false;
    if (await isAreaDialogOpen(device)) {
      this.tools.tell('chooses the area of the household', device);
      await chooseHomeArea(device);
      return true;
    }
    const text = collapseSpaces(await topDialog.innerText().catch(() => ''));
    // The shop may look for an order for 40 seconds or longer, and shows this text meanwhile.
    if (text.includes('order is being looked for')) await sleep(5000);
    device.asked = { text, times: text === device.asked.text ? device.asked.times + 1 : 0 };
    if (device.asked.times > AGAIN_AND_AGAIN) {
      this.tools.fault(`the ${device.name} shows the same dialog again and again: ${text.slice(0, 200)}`);
    }
    for (const code of await topDialog.getByLabel('CVV').all()) await code.fill('123').catch(nothing);
    const slots = await topDialog.locator('slot-picker .slot:not(:disabled)').all();
    if (slots.length) await device.tapIfPossible(this.pickRandom(slots));
    const buttons = await this.buttonsOf(topDialog);
    const onwards = buttons.filter(({ name }) => ONWARDS.test(name));
    const chosen = this.pickRandom(onwards.length && this.tools.random() < 0.5 ? onwards : buttons);
    if (!chosen) return true;
    const { button, name } = chosen;
    // Another dialog with other buttons may have replaced this one by now.
    const says = collapseSpaces(await topDialog.innerText().catch(() => ''));
    if ((await nameOf(button)) !== name) return true;
    this.tools.tell(`"${says.slice(0, 90)}": "${name}"`, device);
    await this.recordConsequences(says, name, device);
    if (/^confirm update$/i.test(name)) await this.tapAndAwaitOrder(device, button, 'changed');
    else await device.tapIfPossible(button);
    return true;
  }

  private async buttonsOf(dialog: Locator): Promise<{ button: Locator; name: string }[]> {
    const buttons = await dialog.locator('button:not(:disabled)').filter({ visible: true }).all();
    const named = buttons.slice(0, 40).map(async button => ({ button, name: await nameOf(button) }));
    return (await Promise.all(named)).filter(({ name }) => name && !OTHER_BUTTONS.test(name));
  }

  /**
   * Records what a tap on this button of a dialog will do to the cart and the orders, according to the text of the
   * dialog.
   */
  private async recordConsequences(text: string, name: string, device: Device): Promise<void> {
    const { household } = this;
    const isCleared =
      (/will be cleared/.test(text) && /^edit/i.test(name)) || (/^clear cart/i.test(text) && /^yes/i.test(name));
    if (isCleared) household.recordPossibleLoss(device);
    // The shop removes products that can't be delivered by express, or that the newly chosen branch doesn't sell.
    const isGone = /no longer on sale/.test(text) && (await mayRemoveUnsold(device));
    if (isGone || /^(remove|confirm and switch)/i.test(name)) {
      household.recordPossibleLoss(
        device,
        household.wants.names.filter(each => text.includes(each)),
      );
    }
    // If a pickup point accepts no more products, a product that was added there is lost. Products that were in the
    // cart before are restored after the return to the household's area.
    if (/has a limit of/.test(text)) {
      household.wants.recordPossibleRefusal(device, device.movedAt);
      household.recordRemovedByLimit();
    }
    // The tap discards the shopper's other cart. Only the page knows which cart that is, so any product may be gone.
    if (/open cart with/.test(text) && /^continue/i.test(name)) {
      household.recordPossibleLoss(
        device,
        household.held.carts.flatMap(({ amounts }) => amounts.map(([each]) => each)),
      );
    }
    if (/^cancel order$/i.test(name) && /about to cancel/i.test(text)) {
      household.presses.push({ device, kind: 'cancelled', at: Date.now() });
    }
  }

  /**
   * Taps a button that places or edits an order. Records what the screen shows beside the button, and waits for the
   * result.
   */
  private async tapAndAwaitOrder(device: Device, button: Locator, kind: Press['kind']): Promise<void> {
    const { presses } = this.household;
    await device.waitUntilIdle();
    const made = await this.readOrderShown(device, button, kind);
    presses.push(made);
    if (!(await device.tapIfPossible(button))) return void presses.splice(presses.indexOf(made), 1);
    const says = await this.payAndAwaitOutcome(device, made);
    if (made.order && says !== undefined && !device.isOffline && this.tools.isReliable) {
      this.tools.fault(`order ${made.order} was ${kind}, but the ${device.name} doesn't say so: ${says.slice(0, 200)}`);
    }
  }

  private async readOrderShown(device: Device, button: Locator, kind: Press['kind']): Promise<Press> {
    const { page } = device;
    const isCart = device.path === '/cart';
    // Dialogs show neither products nor a total, and the checkout of an edited order shows only what is left to pay.
    const isSilent = await device.topDialog.isVisible();
    const name = collapseSpaces(await button.innerText({ timeout: 3000 }).catch(() => ''));
    const hasLines = !isSilent && (isCart || (await page.locator('order-contents').isVisible()));
    const lines = hasLines ? this.household.listAsText(await device.readVisibleLines()) : undefined;
    const price = page.locator('summary-total .price, step-frame footer .price').first();
    // Waits until the total is calculated.
    const pending = page.locator('.price.skeleton').filter({ visible: true }).first();
    if (!isCart) await pending.waitFor({ state: 'detached', timeout: 10_000 }).catch(nothing);
    const isPriced = !isSilent && (kind === 'placed' || isCart);
    const text = isCart ? name : await price.innerText({ timeout: 3000 }).catch(() => '');
    const [sum] = /\d[\d,]*\.\d\d/.exec(isPriced ? text : '') ?? [];
    const total = sum ? parseFloat(sum.replace(',', '')) : undefined;
    this.tools.tell(`taps "${name}", with the total ${total}`, device);
    return { device, kind, lines, total, at: Date.now() };
  }

  /**
   * Waits for the result of a tap, and pays if the payment page opens. Returns undefined if the screen confirms the
   * order, if a dialog opens, or if nothing happens. Otherwise returns the text of the screen.
   */
  private async payAndAwaitOutcome(device: Device, made: Press): Promise<string | undefined> {
    const { page } = device;
    const frame = page.frameLocator('#payment_iframe');
    const isPaymentOpen = () => frame.getByRole('button', { name: 'Pay' }).isVisible();
    let says = '';
    for (const end = Date.now() + PATIENCE; Date.now() < end && !device.isOffline; await sleep(200)) {
      if (await isPaymentOpen().catch(nothing)) await this.payOrCancel(frame).catch(nothing);
      else if (made.order) {
        says = collapseSpaces(
          await page
            .locator('body')
            .innerText()
            .catch(() => ''),
        );
        if (says.includes(String(made.order)) && /thank you|has been updated/i.test(says)) return undefined;
      } else {
        const isAsked = (await device.topDialog.isVisible()) && !(await page.locator('#payment_iframe').count());
        if (isAsked || (Date.now() - device.last > 5000 && !device.open.size && !device.isPaying)) return undefined;
      }
    }
    return says;
  }

  /** Pays on the page of the payment provider, or sometimes cancels there. The page is open in a window or a frame. */
  async payOrCancel(page: Page | FrameLocator): Promise<void> {
    await page.getByRole('button', { name: 'Pay' }).waitFor();
    if (await page.getByLabel('Card number').isVisible()) {
      for (const [label, typed] of Object.entries(CARD)) await page.getByLabel(label).fill(typed);
    }
    await page.getByRole('button', { name: this.tools.random() < 0.85 ? 'Pay' : 'Cancel' }).click();
  }

  private async addNewProduct(device: Device): Promise<void> {
    const { household } = this;
    const name = household.takeUnusedProduct(this.tools.random);
    await device.openByLink(`/search/${name}`);
    const tile = device.page.locator('qv-product-tile').filter({ has: device.page.getByText(name, { exact: true }) });
    this.tools.tell(`adds ${name}`, device);
    if (await device.tapIfPossible(tile.first().getByRole('button', { name: /^Add/ })))
      household.recordChange(name, 1, device);
  }

  private async changeRandomLine(device: Device, button: string, by: number): Promise<void> {
    await device.openByLink('/cart');
    const name = this.pickRandom(await device.readCartNames());
    if (!name) return;
    this.tools.tell(`${by > 0 ? 'more' : 'less'} ${name}`, device);
    // Finds the line by the product's name, because its position changes if other lines are added or removed.
    const line = device.page.locator('cart-line').filter({ has: device.page.getByText(name, { exact: true }) });
    // If a line is marked as removed, "+" restores it with a quantity of 1, whatever its quantity was.
    if (by > 0 && (await line.getByText('Removed', { exact: true }).isVisible()))
      this.household.recordPossibleLoss(device, [name]);
    // If another device has chosen an area where the product isn't accepted, the line may still be visible here. Later
    // the shop restores the product with its old quantity, so this change may have no effect.
    const wasCut = !this.household.isInCartOrOrder(name);
    for (let times = by > 0 ? this.pickRandom([1, 2, 4]) : 1; times > 0; times--) {
      if (!(await device.tapIfPossible(line.getByRole('button', { name: button })))) return;
      this.household.recordChange(name, by, device, wasCut);
    }
  }

  private async tapOnOrder(device: Device, button: string): Promise<void> {
    const order = this.pickRandom(this.household.orders.filter(({ statusId }) => statusId === NEW));
    if (!order) return;
    await device.openByLink(`/orders-history/${order.id}`);
    this.tools.tell(`"${button}" ${order.id}`, device);
    await device.tapIfPossible(device.page.getByRole('button', { name: button }).first());
  }

  private async tapOnCart(device: Device, button: string | RegExp): Promise<void> {
    await device.openByLink('/cart');
    this.tools.tell(`"${button}"`, device);
    await device.tapIfPossible(device.page.getByRole('button', { name: button }));
  }

  /** Takes one step towards placing or updating an order, whatever screen is open. */
  private async continueToOrder(device: Device): Promise<unknown> {
    const { page, path } = device;
    const update = page.getByRole('button', { name: /^update order/i });
    const retry = page.getByRole('button', { name: 'Retry' }).first();
    if (await retry.isVisible()) return device.tapIfPossible(retry);
    if (!path.startsWith('/cart') || path.includes('finish')) return device.openByLink('/cart');
    if (path === '/cart') {
      if (await update.isVisible()) return this.tapAndAwaitOrder(device, update, 'changed');
      return (await device.readCartNames()).length ? this.tapOnCart(device, 'Checkout') : this.addNewProduct(device);
    }
    if (path.endsWith('before')) return device.tapIfPossible(page.getByRole('link', { name: 'Next' }));
    if (path.endsWith('times')) await device.tapIfPossible(page.locator('slot-picker .slot').nth(1), 2000);
    if (path.endsWith('payment')) {
      await device.tapIfPossible(page.getByRole('radio', { name: this.pickRandom([/Call me/, /Credit card/i]) }), 1000);
      await page.getByLabel('CVV', { exact: true }).fill('123', { timeout: 1000 }).catch(nothing);
    }
    // Finds the button by its name, because the last step may replace it with the button that places the order.
    const next = page.getByRole('button', { name: 'Next', exact: true });
    if (path.endsWith('summary') && !(await next.isVisible())) {
      const kind = path.includes('order-update') ? 'changed' : 'placed';
      return this.tapAndAwaitOrder(device, page.locator('step-frame footer button').last(), kind);
    }
    this.tools.tell(`goes on from ${path.split('/').at(-1)}`, device);
    return device.tapIfPossible(next);
  }

  private async goBack(device: Device): Promise<void> {
    this.tools.tell('back', device);
    await device.page.goBack({ timeout: 5000, waitUntil: 'commit' }).catch(nothing);
    if (!device.page.url().startsWith('http')) await device.page.goto('/');
  }

  private async reload(device: Device): Promise<void> {
    this.tools.tell('reloads', device);
    await device.page.reload({ waitUntil: 'commit' }).catch(nothing);
  }

  private async logInAgain(device: Device): Promise<void> {
    this.tools.tell('logs out and in', device);
    await logOut(device);
    if (!(await isLoggedIn(device))) await logIn(device);
  }

  /** Replaces the device with a new one, or with one of the neighbour, who has chosen an area on it. */
  private async replaceDevice(device: Device, area: object): Promise<void> {
    // Reads the dialogs of all tabs first, because a refused product is reported only in the tab that has sent it.
    for (const each of this.household.tabsOf(device)) await this.answerAllDialogs(each);
    this.tools.tell(`is replaced by ${area === ELSEWHERE ? 'the neighbour’s' : 'a new one'}`, device);
    await logOut(device);
    if (await isLoggedIn(device)) return;
    await clearStorage(device, area);
    // Only the old device knew which products a pickup point hadn't accepted.
    this.household.recordLossOfRemoved(device);
    for (const each of this.household.tabsOf(device)) this.household.wants.recordReplacement(each);
    device.isBorrowed = area === ELSEWHERE;
    if (device.isBorrowed) await this.openNeighboursCart(device);
    await logIn(device);
  }

  /**
   * Changes the cart. Records that the change may not have been sent, because something else happens right afterwards
   * (`next` describes it).
   */
  private async changeCartJustBefore(device: Device, next: string): Promise<void> {
    await this.acts[this.pickRandom(['add', 'more', 'more', 'less'])](device);
    await sleep(this.tools.random() * 500);
    this.tools.tell(next, device);
    for (const each of this.household.tabsOf(device)) this.household.wants.recordInterruption(each);
  }

  private async changeCartAndKill(device: Device): Promise<void> {
    await this.changeCartJustBefore(device, 'is killed');
    await device.page.close();
  }

  /** Changes the cart, and ends the login at the back end right after that. */
  private async changeCartAndExpire(device: Device): Promise<void> {
    await this.changeCartJustBefore(device, 'has a login that has expired');
    const { token } = await readLogin(device);
    this.household.sessions.delete(token!);
  }

  private async changeCartAndLend(device: Device): Promise<void> {
    await this.changeCartJustBefore(device, 'is lent to the neighbour');
    if (device.isOffline) await this.goOnline(device);
    await this.openNeighboursCart(device);
  }

  /** Opens the neighbour's cart by a link that logs them in, and logs them out again. */
  private async openNeighboursCart(device: Device): Promise<void> {
    const address = `/cart?userId=${NEIGHBOUR}&token=${this.household.openSession(NEIGHBOUR)}`;
    await device.page.goto(address).catch(nothing);
    await device.waitUntilIdle();
    await this.logOutNeighbour(device);
  }

  /** Logs the neighbour out, because the household must not shop with the neighbour's login. */
  private async logOutNeighbour(device: Device): Promise<void> {
    if (!(await logOutOther(device, NEIGHBOUR))) this.tools.fault(`the neighbour can't log out on the ${device.name}`);
  }

  /** Hides all devices and advances the simulated time. Each device gets the new time when it is used again. */
  private async hideAllAndSkipTime(): Promise<void> {
    const { devices } = this.household;
    const [name, ms] = this.pickRandom(Object.entries(NIGHTS));
    for (const device of devices) if (!device.page.isClosed()) await device.setVisible(false);
    this.household.advanceTime(ms);
    this.tools.tell(`and all others sleep for ${name}`, devices[0]);
  }

  private async reopenAndLogIn(device: Device): Promise<void> {
    const { context, page } = device;
    const { ahead } = this.household;
    const late = ahead - (this.ahead.get(context) ?? 0);
    this.ahead.set(context, ahead);
    if (late) await context.clock.fastForward(late);
    if (page.isClosed()) {
      // The web shop can't be opened without a network, so this ends the outage first.
      const offline = this.household.devices.find(each => each.context === context && each.isOffline);
      if (offline) await this.goOnline(offline);
      await this.tools.open(device);
      this.household.wants.recordSending(device);
    } else if (device.isAway) await device.setVisible(true);
    if (device.isOffline) return;
    if (await isUsedBy(device, NEIGHBOUR)) await this.logOutNeighbour(device);
    if (await isLoggedIn(device)) return;
    this.tools.tell('logs in again', device);
    await logIn(device);
    for (const each of this.household.tabsOf(device)) this.household.wants.recordSending(each);
  }

  private async goOffline(device: Device): Promise<void> {
    this.tools.tell('loses the network', device);
    device.isOffline = true;
    device.onlineAt = this.tools.count() + 1 + this.tools.random() * 4;
    await device.context.setOffline(true);
  }

  private async goOnline(device: Device): Promise<void> {
    const { sessions, wants } = this.household;
    const { token } = await readLogin(device);
    device.isOffline = false;
    await device.context.setOffline(false);
    // If the login has expired, the device sends its changes only after the next login.
    const isKnown = !token || sessions.has(token);
    if (!device.page.isClosed() && isKnown) wants.recordSending(device);
    this.tools.tell('has the network again', device);
  }

  private pickRandom<T>(list: T[]): T {
    return list[Math.floor(this.tools.random() * list.length)];
  }
}
