import { ErrorHandler, Injectable, Injector, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { LoginDialog } from '../../account/login-dialog';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { DeliveryMode } from '../../areas/delivery-mode';
import { mostExpressProducts } from '../../areas/product-limit';
import { isSellOnDate, markStock } from '../../cart/stock';
import { inTab } from '../../frame/kept';
import type { Recommendations } from '../last-minute-recommendations/last-minute-recommendations';
import { shownItems } from '../last-minute-recommendations/shown-items';
import { Api } from '../../frame/api/api';
import { outageText } from '../../frame/api/outage';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { staying } from '../../frame/staying';
import { loadWithRetries } from '../../frame/later';
import { quietly } from '../../frame/quietly';
import { wait } from '../../frame/wait';
import { LoyaltyIFrameDialog } from '../../loyalty/loyalty-iframe-dialog';
import { closeUpdateDialog } from '../update-order-v2/close-update-dialog';
import { reasonAgainstEdit } from '../../orders/edit/edit-check';
import { checkIsPremiumEditOrderToggled, isOrderEditable, isOrderInStatuses } from '../../orders/edit/edit-policy';
import { ORDER_STATUS_STAGES } from '../../orders/enums';
import { OrderEdit } from '../../orders/edit/order-edit';
import { Orders } from '../../orders/orders';
import { SlotChange } from '../../orders/edit/slot-change';
import type { Order, OrderStatusRecord } from '../../orders/types';
import { AgeCheck } from '../../cart/age-check';
import { Cart } from '../../cart/cart';
import { isPersonalCode } from '../../cart/coupon-code';
import type { CartLine } from '../../cart/types';
import { CartChecks } from '../cart-checks';
import { priceWithFee } from '../../cart/shown-price';
import { ShippingTermsPopup } from '../../cart/shipping-terms-popup/shipping-terms-popup';
import type { IrrelevantSalesDialog } from '../../cart/dialogs/irrelevant-sales/irrelevant-sales';
import { waitUntilSynced, waitUntilSyncedOrLate, waitUntilSaved } from '../../cart/sync/settled';

declare module '../../frame/events' {
  interface AppEvents {
    /** The shopper wants to go on from the cart to the checkout, or to the update of the order being edited. */
    firstCheckout: void;
  }
}

/** Options of an update that the shopper sends from the dialog for changing the slot. */
export interface SlotUpdate {
  /**
   * Whether the shopper opened the dialog only to move the order to another slot. False if they opened it from the
   * cart, where they may have changed the products as well.
   */
  isChangeDeliveryTime?: boolean;
}

/** Storage key that is set while a guest logs in on the way from the cart to the checkout. */
const BEGUN_KEY = 'checkoutBegun';
/** How long the checkout waits for last-minute recommendations, in milliseconds. */
const RECOMMENDED_WITHIN = 3000;
const { RECEIVED } = ORDER_STATUS_STAGES;

/**
 * Leads from the cart to the checkout, or to the update of the order being edited. Checks the cart first, and lets the
 * shopper solve the problems that are found.
 */
@Injectable({ providedIn: 'root' })
export class CartCheckout {
  private readonly ageCheck = inject(AgeCheck);
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly checks = inject(CartChecks);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly delivery = inject(DeliveryMode);
  private readonly design = inject(MDesign);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly loginDialog = inject(LoginDialog);
  private readonly loyaltyFrame = inject(LoyaltyIFrameDialog);
  private readonly injector = inject(Injector);
  private readonly orders = inject(Orders);
  private readonly session = inject(Session);
  private readonly slotChange = inject(SlotChange);
  private readonly state = inject(StateService);
  private readonly terms = inject(ShippingTermsPopup);
  private readonly user = inject(User);

  /** Waits for a promise. Rejects if the shopper has left the cart meanwhile, so that nothing opens any more. */
  private readonly stay = staying(() => !this.state.is('app.cart'));
  private isResuming = false;
  private isStarting = false;
  /** Whether the back end has refused lines of the cart since the last tap on the checkout button. */
  private isRefused = false;
  /** The coupon code that the shopper has typed in the cart. */
  couponCode = '';
  private addingCoupon?: Promise<boolean>;
  /**
   * A typed coupon code that couldn't be checked, for example without a network. The next tap on the checkout button
   * continues without this coupon.
   */
  unknownCode?: string;
  /**
   * For the update of an order: the price that the shopper saw on the button, minus the lines that they have agreed to
   * remove since.
   */
  private price = 0;

  constructor() {
    this.events.on('cart.lines.error', () => (this.isRefused = true));
  }

  /** Whether the checkout is about to open, or an update is in progress. Further taps do nothing then. */
  get isUnderWay(): boolean {
    return this.isStarting || this.slotChange.isUnderWay;
  }

  async start(): Promise<void> {
    if (this.isUnderWay || !this.cart.total.lines) return;
    this.isStarting = true;
    this.isRefused = false;
    try {
      const shown = priceWithFee(this.cart);
      if (!(await this.addPendingCoupon())) return;
      this.price = priceWithFee(this.cart);
      // If the coupon has changed the price of an order being edited, the shopper has to see the new price before the
      // update is sent.
      if (this.orders.orderInEdit && this.price !== shown)
        return void (await this.design.alert('Your cart has changed. Please check the new total.'));
      if ((await this.waitUntilSaved()) && (await this.prepareCheckout())) await this.openCheckoutOrUpdate();
    } catch (failure) {
      this.reportFault(failure);
    } finally {
      this.isStarting = false;
    }
    // The order's new slot may have turned out to be no longer available. If so, drops it, and the cart shows the price
    // for the previous slot again.
    quietly(this.slotChange.dropTriedSlot());
  }

  /**
   * Adds the coupon whose code is typed in the cart. Returns whether it was added. The shopper has already been told
   * about a failure.
   */
  addCoupon(): Promise<boolean> {
    const add = async () => {
      const { couponCode } = this;
      const answer = await this.cart.addCoupon(couponCode, 'Cart Summary');
      // A personal code needs a login. If the shopper has cancelled the login, the next try asks for it again.
      const isLoginDue = isPersonalCode(couponCode.trim()) && !this.session.getUserLoginData();
      if (!answer) this.unknownCode = isLoginDue ? undefined : couponCode;
      // Clears the field, unless the shopper has typed another code meanwhile.
      else if (couponCode === this.couponCode) this.couponCode = '';
      return answer === 'added';
    };
    return (this.addingCoupon ??= add().finally(() => (this.addingCoupon = undefined)));
  }

  /**
   * Adds the coupon if the field still contains a code. Returns false if that failed, so that the shopper can read why
   * before they go on.
   */
  async addPendingCoupon(): Promise<boolean> {
    const isCodePending = () => !!this.couponCode.trim() && this.couponCode !== this.unknownCode;
    if (!this.addingCoupon && !isCodePending()) return true;
    if (this.addingCoupon && !(await this.addingCoupon)) return false;
    if (isCodePending() && !(await this.addCoupon())) return false;
    // The coupon changes the price, so wait until the cart is calculated.
    await this.stay(waitUntilSyncedOrLate(this.cart, this.events));
    return true;
  }

  /**
   * Reports a failure if it is a fault in the code, or if code couldn't be loaded. Other failures mostly mean that the
   * shopper has closed a dialog, or has already seen an error.
   */
  reportFault(failure: unknown): void {
    if (failure instanceof TypeError) this.injector.get(ErrorHandler).handleError(failure);
  }

  /**
   * Continues to the checkout if a login has interrupted the way there. The login may reload the app, even while this
   * is in progress.
   */
  async resume(): Promise<void> {
    if (this.isResuming || !inTab.getItem(BEGUN_KEY)) return;
    // The guest is still logging in. A phone may have reloaded the page while they looked for the login code in their
    // mail. Waits for the login again.
    if (!this.session.getUserLoginData() && this.loginDialog.isInUrl) return void this.requireLoginAndMembership();
    if (!this.session.getUserLoginData()) return inTab.removeItem(BEGUN_KEY);
    this.isResuming = true;
    await waitUntilSynced(this.cart, this.events);
    await this.design.waitUntilNoneBlocks();
    if (this.state.is('app.cart')) await this.start();
    // Waits until the checkout has redirected to its first screen.
    while (this.state.transition) await quietly(this.state.transition.promise);
    this.isResuming = false;
    if (!this.session.isReloading) inTab.removeItem(BEGUN_KEY);
  }

  /**
   * Waits until the cart is saved, and returns whether it was. Also returns false if a dialog has opened meanwhile, for
   * example about refused lines, because the shopper has to read that first.
   */
  private async waitUntilSaved(): Promise<boolean> {
    const { cart, design, events } = this;
    await this.stay(waitUntilSyncedOrLate(cart, events));
    if (this.isRefused || design.activeDialog) return false;
    if (!cart.isSynced) void design.alert(outageText());
    return cart.isSynced && !!cart.serverCartId && !!cart.total.lines;
  }

  private async prepareCheckout(): Promise<boolean> {
    if ((await this.edit.catchUpWithCart()) || !(await this.checkExpressLimit())) return false;
    const { orderInEdit } = this.orders;
    if (orderInEdit) return this.checkSalesOrWarn(orderInEdit);
    return (await this.requireLoginAndMembership()) && this.offerRecommendations();
  }

  /** Shows last-minute recommendations, if there are any. Returns whether to go on to the checkout. */
  private async offerRecommendations(): Promise<boolean> {
    const url = '/v2/retailers/:rid/branches/:bid/last-minute-recommendations';
    const params = { isExpressDeliveryMode: this.delivery.isExpress };
    const asked = this.api.request<Recommendations | undefined>({ url, params }, { fireAndForgot: true });
    // If the recommendations don't arrive in time, the checkout opens without them.
    const recommendations = await this.stay(quietly(Promise.race([asked, wait(RECOMMENDED_WITHIN)])));
    const isEnabled = recommendations?.settings?.config?.areLastMinuteRecommendationsEnabled === 'true';
    if (!isEnabled || !shownItems(recommendations, this.chosen.getBranchArea()?.deliveryTypeId).length) return true;
    const load = () =>
      import('../last-minute-recommendations/last-minute-recommendations').then(m => m.LastMinuteRecommendationsCtrl);
    const before = this.cart.totalLinesWithoutCoupon();
    const isWanted = await this.design
      .dialog({ load, inputs: { recommendations }, multiple: true, clickOutsideToClose: false, fullscreen: true })
      .catch(() => false);
    if (!isWanted) return false;
    return this.cart.totalLinesWithoutCoupon() <= before || this.checkExpressLimit();
  }

  /**
   * Checks the number of products if the order is for express delivery. If there are too many, lets the shopper switch
   * to a scheduled delivery. Returns whether to go on.
   */
  private async checkExpressLimit(): Promise<boolean> {
    const isExpress = this.delivery.isExpress && this.delivery.isSupported;
    if (!isExpress || this.cart.totalLinesWithoutCoupon() <= mostExpressProducts()) return true;
    const load = () => import('../../areas/limits/limit-exceed-pop-up').then(m => m.LimitExceedWarning);
    const inputs = { isShowSwitchToScheduledDelivery: true };
    const answer = await this.design.dialog<unknown, { isSwitchToDelivery?: boolean } | undefined>({
      load,
      inputs,
      clickOutsideToClose: false,
    });
    return !!answer?.isSwitchToDelivery;
  }

  /**
   * Checks whether all products and specials are still valid when the order is delivered. If not, opens the dialog for
   * changing the slot, which lists what isn't valid, and returns false. Checks nothing if the retailer doesn't offer
   * that dialog.
   */
  private async checkSalesOrWarn(order: Order): Promise<boolean> {
    if (!checkIsPremiumEditOrderToggled()) return true;
    await this.slotChange.dropTriedSlot();
    const { id, timePlaced, deliveryTimeTypeId: typeId } = order;
    const { shippingTimeFrom: newFrom, shippingTimeTo: newTo } = { ...order, ...this.edit.slot };
    const sales = await this.cart.checkIrrelevantSales({ typeId, newFrom, newTo, daysRange: null }, { id, timePlaced });
    if (!sales) return true;
    this.cart.setIrreSalesData(sales);
    await this.orders.openEditOrderDialog('IRRE_SALES', false, id);
    return false;
  }

  private async requireLoginAndMembership(): Promise<boolean> {
    if (!this.session.getUserLoginData()) {
      inTab.setItem(BEGUN_KEY, '1');
      // `resume` removes the key if the guest cancels the login, so that a later login doesn't open the checkout.
      await quietly(this.loginDialog.goToLoginDialog({ retState: 'app.cart', retStateParams: '{}' }));
      await this.loginDialog.leadingOn;
      setTimeout(() => void this.resume());
      return false;
    }
    return !(await this.loyaltyFrame.showIfMustJoin(await this.user.getUserSettings()));
  }

  /**
   * Makes the last checks, then opens the checkout or updates the order being edited. `change` comes from the dialog
   * for changing the slot, which has already dealt with products that aren't available in that slot.
   */
  async openCheckoutOrUpdate(change?: SlotUpdate): Promise<void> {
    const { ageCheck, cart, events, orders, terms } = this;
    // Another device may have added products with an age limit, so asks for the shopper's age. For a new order, the
    // checkout does that.
    if (orders.orderInEdit && !(await this.stay(ageCheck.confirmCart()))) return;
    await this.stay(ageCheck.allAnswered);
    if (cart.checkHeavyLimitBeforeAddLines([])) return;
    // For a new order, the fees don't count yet. The checkout later checks the shopper's credit again, with the fees.
    if (await this.stay(cart.checkUserCreditLimited(!!orders.orderInEdit))) return;
    if (!change) await this.showAndDropUnavailable();
    if (terms.isShowPopup()) await closeUpdateDialog(events);
    if (!(await terms.showPopup())) return;
    if (!change) events.emit('firstCheckout');
    await this.stay(this.checkMinimum());
    if (!orders.orderInEdit) return void this.state.go('app.cart.checkout');

    const { id, cartId } = orders.orderInEdit;
    const order = await this.stay(orders.getOrderDetails(id));
    // `order.cartId` changes whenever the order is updated. It is the id of this cart if an earlier update from here
    // has succeeded without a response. Any other new id means that another device has updated the order.
    if (![cartId, cart.serverCartId].includes(order.cartId)) return this.endOutdatedEdit();
    if (!change) await this.askAndDropUnsold({ ...order, ...this.edit.slot });
    const isChangeable = change ? isOrderInStatuses(order, RECEIVED) : isOrderEditable(order);
    if (!isChangeable || order.isCustomerEditBlocked) {
      await closeUpdateDialog(events);
      const isTooLate = isOrderInStatuses(order, RECEIVED) && !order.isCustomerEditBlocked;
      return isTooLate ? this.design.alert('Your order can no longer be changed') : this.endEditIfTooLate(order);
    }
    const { UpdateFromCart } = await this.stay(loadWithRetries(() => import('./update-from-cart')));
    // Another device may have put the delivery fee of another slot into the cart. This device then corrects the fee, so
    // wait for the new total.
    await this.stay(waitUntilSyncedOrLate(cart, events));
    await this.injector.get(UpdateFromCart).start(order, this.price, change);
  }

  /**
   * Shows the products that are out of stock and the coupons that have expired, and removes them from the cart. Rejects
   * if the shopper prefers to go back to the cart.
   */
  private async showAndDropUnavailable(): Promise<void> {
    const all = this.cart.getLines().filter(line => !line.deliveryProduct);
    markStock(all);
    const lines = all.filter(line => line.isProductOutOfStock || line.isCouponActive === false);
    if (!lines.length) return;
    const load = () => import('../../cart/dialogs/out-of-stock-dialog').then(m => m.OutOfStockDialog);
    await this.design.dialog({ load, inputs: { lines }, focusOnOpen: false, clickOutsideToClose: false });
    await this.removeAndSave(lines, true);
  }

  /** Removes the lines, and waits until the back end has saved that. Rejects if the cart is empty then. */
  private async removeAndSave(lines: CartLine[], isForGood: boolean): Promise<void> {
    // Subtracts the lines from the price, instead of using the cart's new total. That may include products that another
    // device has added, and that the shopper hasn't seen.
    this.price -= lines.reduce((sum, { finalPriceWithTax }) => sum + finalPriceWithTax, 0);
    await waitUntilSaved(this.cart, this.events, this.cart.removeLines(lines, isForGood));
    if (!this.cart.total.lines) throw undefined;
  }

  private async checkMinimum(): Promise<void> {
    const { config } = this;
    const { personalMinOrderLimit } = await this.user.getUserSettings();
    const { deliveryMinimumCost } = this.chosen.getBranchArea() ?? {};
    const { notIncludeSpecials, settings } = config.retailer!;
    const minimum = personalMinOrderLimit ?? (Number(deliveryMinimumCost) || Number(settings.minimumOrderPrice));
    const areaName = deliveryMinimumCost ? this.chosen.branchAreaName : undefined;
    await this.checks.validateMinimumCost(minimum, notIncludeSpecials, areaName);
  }

  /** Removes products that aren't sold on the day of the order's delivery. Rejects if the shopper doesn't agree. */
  private async askAndDropUnsold({ shippingTimeFrom, shippingTimeTo }: Order): Promise<void> {
    // An order that is delivered within some days has no end, and its day isn't known.
    if (!shippingTimeTo) return;
    const day = new Date((shippingTimeFrom ?? shippingTimeTo).split('T')[0]);
    const lines = this.cart.getLines().filter(line => !isSellOnDate(line, day, day.getUTCDay()));
    if (!lines.length) return;
    const load = () =>
      import('../../cart/dialogs/irrelevant-sales/irrelevant-sales').then(m => m.IrrelevantSalesDialog);
    const inputs = { unavailable: { lines } };
    const answer = await this.design.dialog<IrrelevantSalesDialog, false | undefined>({
      load,
      inputs,
      clickOutsideToClose: false,
    });
    if (answer === false) throw undefined;
    await this.removeAndSave(lines, false);
  }

  /** Ends the edit, because another device has updated the order. An update from here would undo those changes. */
  private async endOutdatedEdit(): Promise<void> {
    await closeUpdateDialog(this.events);
    await this.design.alert('Note! It seems you have finished editing your order on a different device/browser.');
    await this.edit.endEdit('tooLate');
  }

  /**
   * If this order is being edited, but the store has begun with it or has blocked changes, or if it is cancelled, shows
   * an alert with the reason and ends the edit.
   */
  async endEditIfTooLate(order: OrderStatusRecord): Promise<void> {
    const isChangeable = isOrderInStatuses(order, RECEIVED) && !order.isCustomerEditBlocked;
    if (isChangeable || order.id !== this.orders.orderInEdit?.id) return;
    await this.design.alert({ ...reasonAgainstEdit(order), buttonText: 'Cancel update', clickOutsideToClose: false });
    // Ends the edit however the alert was closed. Otherwise, the order's products would stay in the cart, and could be
    // ordered a second time.
    await this.edit.endEdit('tooLate');
  }
}
