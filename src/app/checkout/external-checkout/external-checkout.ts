import { Injectable, NgZone, inject } from '@angular/core';
import { RejectType, Rejection, StateService, UIRouterGlobals } from '@uirouter/angular';
import { Session } from '../../account/session';
import { PLACING } from '../../cart/paying';
import { Api } from '../../frame/api/api';
import type { RequestError } from '../../frame/api/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { onDevice } from '../../frame/kept';
import { isUnderway } from '../../frame/one-tab';
import { quietly } from '../../frame/quietly';
import { PENDING_PAYMENT } from '../../frame/reload';
import { OrderDraft } from '../order-draft';
import { CHECKOUT } from '../step-order';
import type { OrderPayment } from '../../payments/types';
import type { OrderRequest } from '../submission/types';

const EXTERNAL_FINISH = 'app.externalCheckoutFinish';
const LOOK_EVERY = 300_000;
/**
 * When the shopper comes back, the back end may not know the result yet. So the app asks again after the first pause.
 * Each further pause is twice as long, up to the last one.
 */
const [FIRST_PAUSE, LAST_PAUSE] = [2000, 60_000];
/** Storage key of the id of the shopper who has begun the payment. */
const PAYER = 'zentaroExternalCheckoutUser';

/** What the back end knows of a payment outside the app. */
export interface ExternalCheckoutData {
  request?: {
    options?: Partial<OrderRequest> & { branchId?: number; payment?: OrderPayment };
  };
  /** Missing until the payment has succeeded or failed. */
  response?: { orderId?: number; userId?: number; error?: { error?: string; code?: string } };
}

/**
 * Watches a payment in an external wallet. Only the back end is notified of the result, so the app stores the key of
 * the payment on the device. It asks for the result every few minutes, and whenever the shopper comes back.
 */
@Injectable({ providedIn: 'root' })
export class ExternalCheckout {
  private readonly api = inject(Api);
  private readonly design = inject(MDesign);
  private readonly draft = inject(OrderDraft);
  private readonly globals = inject(UIRouterGlobals);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly zone = inject(NgZone);
  private stop?: () => void;
  private next?: ReturnType<typeof setTimeout>;
  private isChecking = false;

  getStorage(): string | null {
    return onDevice.getItem(PENDING_PAYMENT);
  }

  setStorage(key: string | null): void {
    const { uid } = this.session.getUserLoginData() ?? {};
    if (key) onDevice.setItem(PENDING_PAYMENT, key);
    else onDevice.removeItem(PENDING_PAYMENT);
    if (key && uid) onDevice.setItem(PAYER, String(uid));
    else onDevice.removeItem(PAYER);
  }

  /**
   * Whether the stored payment may belong to the current shopper. If another shopper has begun it, it waits for their
   * next login.
   */
  private get isOwn(): boolean {
    const payer = onDevice.getItem(PAYER);
    return !payer || payer === String(this.session.getUserLoginData()?.uid);
  }

  /** Whether the screen with the result is open or opening. It needs the stored payment. */
  get isShowingResult(): boolean {
    return this.currentScreen === EXTERNAL_FINISH;
  }

  constructor() {
    const events = inject(Events);
    events.on('login', () => this.init());
    events.on('logout', () => this.stopWatchingCheckoutData());
  }

  /** Watches the stored payment again, after a reload or a login. */
  init(): void {
    if (!this.getStorage() || !this.isOwn) return;
    this.watchCheckoutData();
    this.checkRepeatedly();
  }

  /**
   * Loads what the back end knows of a payment. `checkoutData` is undefined if the back end doesn't know the key.
   * Returns undefined if there is no key. Shows neither a loading indicator nor an error.
   */
  async getCheckoutData(
    externalPaymentKey = this.getStorage(),
  ): Promise<{ externalPaymentKey: string; checkoutData?: ExternalCheckoutData } | undefined> {
    if (!externalPaymentKey) return undefined;
    const request = this.api.request<ExternalCheckoutData>({ url: urlOf(externalPaymentKey) }, { fireAndForgot: true });
    const checkoutData = await request.catch((failure: RequestError) => {
      if (failure.statusCode === 404) return undefined;
      throw failure;
    });
    return { externalPaymentKey, checkoutData };
  }

  /** Deletes the data of a payment on this device and at the back end, so that its result isn't shown any more. */
  async deleteCheckoutData(key: string): Promise<void> {
    this.forgetStoredPayment(key);
    await quietly(this.api.request({ method: 'DELETE', url: urlOf(key) }, { fireAndForgot: true }));
  }

  /**
   * Stops watching this shopper's stored payment. Call this when an order is placed, or if the wallet can't open.
   * Deletes nothing at the back end, because the wallet may still be open. If the shopper pays there, the back end needs
   * the data of the order.
   */
  forgetOwnPayment(): void {
    const key = this.getStorage();
    if (key && this.isOwn) this.forgetStoredPayment(key);
  }

  /**
   * Call this with the key of the payment that has placed the shopper's order. If they have opened the wallet again
   * since, watches this payment instead of the later one, whose failure would look like that of the order.
   */
  replaceOwnPayment(key: string): void {
    if (this.getStorage() && this.isOwn) this.setStorage(key);
  }

  watchCheckoutData(): void {
    if (this.stop) return;
    let last: string | undefined;
    const checkOnReturn = () => this.checkRepeatedly();
    const checkOnFocus = ({ type }: Event) => {
      if (type === 'focus' && last !== 'focus') checkOnReturn();
      last = type;
    };
    // When the app comes to the front, phones report a change of visibility instead of the focus. The phone app also
    // gets a `resume` event, often outside Angular's zone.
    const checkWhenVisible = () => document.hidden || checkOnReturn();
    addEventListener('blur', checkOnFocus);
    addEventListener('focus', checkOnFocus);
    document.addEventListener('visibilitychange', checkWhenVisible);
    document.addEventListener('resume', checkOnReturn);
    const timer = setInterval(() => void this.check(), LOOK_EVERY);
    this.stop = () => {
      removeEventListener('blur', checkOnFocus);
      removeEventListener('focus', checkOnFocus);
      document.removeEventListener('visibilitychange', checkWhenVisible);
      document.removeEventListener('resume', checkOnReturn);
      clearInterval(timer);
      clearTimeout(this.next);
    };
  }

  stopWatchingCheckoutData(): void {
    this.stop?.();
    this.stop = undefined;
  }

  async exitCheckoutProgress(key?: string): Promise<void> {
    if (key) this.forgetStoredPayment(key);
    const { currentScreen } = this;
    // An open dialog would stop the navigation, so wait until it is closed. If the shopper opens another screen
    // meanwhile, they stay there.
    await this.design.waitUntilNoneBlocks();
    if (this.currentScreen !== currentScreen) return;
    this.draft.reset();
    // Replaces the history entry, so that "back" doesn't return to a payment that is over.
    this.state.go('app.home', {}, { location: 'replace' });
  }

  private forgetStoredPayment(key: string): void {
    if (this.getStorage() !== key) return;
    this.setStorage(null);
    this.stopWatchingCheckoutData();
  }

  private checkRepeatedly(pause = FIRST_PAUSE): void {
    clearTimeout(this.next);
    // The check may stop the watching, so it has to come after this.
    if (pause < LAST_PAUSE) this.next = setTimeout(() => this.checkRepeatedly(2 * pause), pause);
    this.zone.run(() => void this.check());
  }

  private async check(): Promise<void> {
    if (this.isChecking) return;
    this.isChecking = true;
    try {
      await this.handleResult();
    } catch {
      // Ignores failures, because the app will ask again.
    } finally {
      this.isChecking = false;
    }
  }

  private async handleResult(): Promise<void> {
    const key = this.getStorage();
    if (!this.isOwn) return;
    if (!key) {
      this.stopWatchingCheckoutData();
      return this.leaveCheckout();
    }
    if (this.isShowingResult) return;
    const { checkoutData } = (await this.getCheckoutData(key))!;
    // An open dialog would stop the navigation.
    if (checkoutData?.response) await this.design.waitUntilNoneBlocks();
    // The shopper is paying in another way. Showing a failure now would look as if that payment had failed.
    if (await isUnderway(PLACING)) return;
    // Another tab may have shown the result meanwhile, or the shopper may have opened it.
    if (this.getStorage() !== key || this.isShowingResult) return;
    if (checkoutData?.response) {
      await this.showOutcome(key);
    } else if (!checkoutData) {
      this.forgetStoredPayment(key);
      this.leaveCheckout();
    }
  }

  /**
   * Opens the screen with the result. If the app has just reloaded in the checkout, it may redirect to the cart at the
   * same time, which stops this screen from opening. In that case, tries once more, unless the result has been shown
   * meanwhile.
   */
  private async showOutcome(key: string): Promise<void> {
    const openResult = () => this.state.go(EXTERNAL_FINISH);
    await openResult().catch(({ type }: Rejection) =>
      type === RejectType.SUPERSEDED && this.getStorage() === key ? openResult() : undefined,
    );
  }

  /** Leaves a checkout whose payment has ended elsewhere. The screen that confirms an order stays open. */
  private leaveCheckout(): void {
    if (this.currentScreen?.startsWith(CHECKOUT) && this.currentScreen !== `${CHECKOUT}.finish`)
      void this.exitCheckoutProgress();
  }

  private get currentScreen(): string | undefined {
    return (this.globals.transition?.to() ?? this.globals.current).name;
  }
}

const urlOf = (key: string) => `/v2/retailers/:rid/external-payment-data-cache/${encodeURIComponent(key)}`;
