import { ErrorHandler, Injectable, Injector, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { LoginDialog } from '../../account/login-dialog';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { DeliveryMode } from '../../areas/delivery-mode';
import { productLimit } from '../../areas/product-limit';
import { isSellOnDate, markStock } from '../../cart/stock';
import { inTab } from '../../frame/kept';
import type { Recommendations } from '../last-minute-recommendations/last-minute-recommendations';
import { shownItems } from '../last-minute-recommendations/shown-items';
import { Api } from '../../frame/api/api';
import { whatFailed } from '../../frame/api/outage';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { staying } from '../../frame/staying';
import { insist } from '../../frame/later';
import { quietly } from '../../frame/quietly';
import { wait } from '../../frame/wait';
import { LoyaltyIFrameDialog } from '../../loyalty/loyalty-iframe-dialog';
import { closeUpdateDialog } from '../update-order-v2/close-update-dialog';
import { refusalOf } from '../../orders/edit/edit-check';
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
import { cartSettled, cartSettledWithin, savedInTheEnd } from '../../cart/sync/settled';

declare module '../../frame/events' {
  interface AppEvents {
    /** The shopper goes to the checkout. */
    firstCheckout: void;
  }
}

/** What the dialog that gives orders other slots says of an update. */
export interface SlotUpdate {
  /** The shopper came for another slot, not for other products. */
  isChangeDeliveryTime?: boolean;
}

/** A guest is on the way to the checkout. */
const BEGUN_KEY = 'checkoutBegun';
/** So long the shopper waits for what they may still want. */
const RECOMMENDED_WITHIN = 3000;
const { RECEIVED } = ORDER_STATUS_STAGES;

/** The way from the cart to the checkout: what isn't right with the cart is told and settled first. */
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

  /** What is found out when the shopper has left the cart leads them nowhere. */
  private readonly stay = staying(() => !this.state.is('app.cart'));
  private isResuming = false;
  private isStarting = false;
  /** The cart hasn't taken something since the press. The shopper may have read and closed the message by now. */
  private isRefused = false;
  /** The code that the shopper has typed in the cart for a coupon. */
  couponCode = '';
  private addingCoupon?: Promise<boolean>;
  /** One that nobody could look up, as the shopper has read. */
  unknownCode?: string;
  /** What the shopper read on the button, less what they have left out since. */
  private price = 0;

  constructor() {
    this.events.on('cart.lines.error', () => (this.isRefused = true));
  }

  /** Another press does nothing meanwhile. */
  get isUnderWay(): boolean {
    return this.isStarting || this.slotChange.isUnderWay;
  }

  async start(): Promise<void> {
    if (this.isUnderWay || !this.cart.total.lines) return;
    this.isStarting = true;
    this.isRefused = false;
    try {
      const shown = priceWithFee(this.cart);
      if (!(await this.isCouponIn())) return;
      this.price = priceWithFee(this.cart);
      // Nothing more is shown before a changed order is sent.
      if (this.orders.orderInEdit && this.price !== shown)
        return void (await this.design.alert('Your cart has changed. Please check the new total.'));
      if ((await this.isSaved()) && (await this.mayStart())) await this.goOn();
    } catch (failure) {
      this.stopped(failure);
    } finally {
      this.isStarting = false;
    }
    // A slot that the back end refused doesn't hold any more, which the shopper has to see before the next try.
    quietly(this.slotChange.giveUp());
  }

  /** Answers whether it is in the cart now; the shopper has been told if not. */
  addCoupon(): Promise<boolean> {
    const add = async () => {
      const { couponCode } = this;
      const answer = await this.cart.addCoupon(couponCode, 'Cart Summary');
      // Who hasn't logged in for their personal one has read nothing, and is asked again.
      const isLoginDue = isPersonalCode(couponCode.trim()) && !this.session.getUserLoginData();
      if (!answer) this.unknownCode = isLoginDue ? undefined : couponCode;
      // The next one may have been typed meanwhile.
      else if (couponCode === this.couponCode) this.couponCode = '';
      return answer === 'added';
    };
    return (this.addingCoupon ??= add().finally(() => (this.addingCoupon = undefined)));
  }

  /** Whoever has typed a code means to order with it, and reads first if that can't be. */
  async isCouponIn(): Promise<boolean> {
    const isLeft = () => !!this.couponCode.trim() && this.couponCode !== this.unknownCode;
    if (!this.addingCoupon && !isLeft()) return true;
    if (this.addingCoupon && !(await this.addingCoupon)) return false;
    if (isLeft() && !(await this.addCoupon())) return false;
    // It changes what the order costs.
    await this.stay(cartSettledWithin(this.cart, this.events));
    return true;
  }

  /** Whatever stops the way has told the shopper, but for code that couldn't be fetched, or is at fault. */
  stopped(failure: unknown): void {
    if (failure instanceof TypeError) this.injector.get(ErrorHandler).handleError(failure);
  }

  /** Goes on where a login came between. For that the app may load anew, even while this is under way. */
  async resume(): Promise<void> {
    if (this.isResuming || !inTab.getItem(BEGUN_KEY)) return;
    // A phone may load the page anew while a guest looks for the code in their mail.
    if (!this.session.getUserLoginData() && this.loginDialog.isAsked) return void this.isKnown();
    if (!this.session.getUserLoginData()) return inTab.removeItem(BEGUN_KEY);
    this.isResuming = true;
    await cartSettled(this.cart, this.events);
    await this.design.allClosed();
    if (this.state.is('app.cart')) await this.start();
    // The checkout leads on to its first screen.
    while (this.state.transition) await quietly(this.state.transition.promise);
    this.isResuming = false;
    if (!this.session.isReloading) inTab.removeItem(BEGUN_KEY);
  }

  /**
   * A change of the cart may still be on its way; the shopper may leave the cart meanwhile, or the connection be lost. Who
   * is told that the cart doesn't hold what they typed last reads that first.
   */
  private async isSaved(): Promise<boolean> {
    const { cart, design, events } = this;
    await this.stay(cartSettledWithin(cart, events));
    if (this.isRefused || design.activeDialog) return false;
    if (!cart.isInStep) void design.alert(whatFailed());
    return cart.isInStep && !!cart.serverCartId && !!cart.total.lines;
  }

  private async mayStart(): Promise<boolean> {
    if ((await this.edit.catchUp()) || !(await this.fitsExpress())) return false;
    const { orderInEdit } = this.orders;
    if (orderInEdit) return this.holdsAtDelivery(orderInEdit);
    return (await this.isKnown()) && this.isAllTaken();
  }

  /** Shows what the shopper may still want, where the retailer does so; answers whether to go on. */
  private async isAllTaken(): Promise<boolean> {
    const url = '/v2/retailers/:rid/branches/:bid/last-minute-recommendations';
    const params = { isExpressDeliveryMode: this.delivery.isExpress };
    const asked = this.api.request<Recommendations | undefined>({ url, params }, { fireAndForgot: true });
    // Nobody has to see them.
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
    return this.cart.totalLinesWithoutCoupon() <= before || this.fitsExpress();
  }

  /** Express delivery takes only so many products; the shopper may take another delivery. */
  private async fitsExpress(): Promise<boolean> {
    const { isActive, itemLimitExceededWarning } = productLimit();
    const most = (isActive && itemLimitExceededWarning?.maxProduct) || Infinity;
    const isExpress = this.delivery.isExpress && this.delivery.isSupported;
    if (!isExpress || this.cart.totalLinesWithoutCoupon() <= most) return true;
    const load = () => import('../../areas/limits/limit-exceed-pop-up').then(m => m.LimitExceedWarning);
    const inputs = { isShowSwitchToScheduledDelivery: true };
    const answer = await this.design.dialog<unknown, { isSwitchToDelivery?: boolean } | undefined>({
      load,
      inputs,
      clickOutsideToClose: false,
    });
    return !!answer?.isSwitchToDelivery;
  }

  /** Where an order in edit may also get another slot, the dialog for that shows what its slot doesn't allow. */
  private async holdsAtDelivery(order: Order): Promise<boolean> {
    if (!checkIsPremiumEditOrderToggled()) return true;
    await this.slotChange.giveUp();
    const { id, timePlaced, deliveryTimeTypeId: typeId } = order;
    const { shippingTimeFrom: newFrom, shippingTimeTo: newTo } = { ...order, ...this.edit.slot };
    const sales = await this.cart.checkIrrelevantSales({ typeId, newFrom, newTo, daysRange: null }, { id, timePlaced });
    if (!sales) return true;
    this.cart.setIrreSalesData(sales);
    await this.orders.openEditOrderDialog('IRRE_SALES', false, id);
    return false;
  }

  private async isKnown(): Promise<boolean> {
    if (!this.session.getUserLoginData()) {
      inTab.setItem(BEGUN_KEY, '1');
      // Who thinks better of it isn't led on by a later login.
      await quietly(this.loginDialog.goToLoginDialog({ retState: 'app.cart', retStateParams: '{}' }));
      await this.loginDialog.leadingOn;
      setTimeout(() => void this.resume());
      return false;
    }
    return !(await this.loyaltyFrame.joinIfDue(await this.user.getUserSettings()));
  }

  /**
   * To the checkout, or on with the update of an order. `change` comes from the dialog that gives orders other slots,
   * where what the slot doesn't allow is settled already.
   */
  async goOn(change?: SlotUpdate): Promise<void> {
    const { ageCheck, cart, events, orders, terms } = this;
    // Another device may have put in what nobody has been asked about. The checkout asks by itself.
    if (orders.orderInEdit) ageCheck.ask(cart.getLines());
    await this.stay(ageCheck.answered);
    if (cart.checkHeavyLimitBeforeAddLines([])) return;
    // The delivery of an order in edit is known, and on the same credit.
    if (await this.stay(cart.checkUserCreditLimited(!!orders.orderInEdit))) return;
    if (!change) await this.dropUnavailable();
    if (terms.isShowPopup()) await closeUpdateDialog(events);
    if (!(await terms.showPopup())) return;
    if (!change) events.emit('firstCheckout');
    await this.stay(this.checkMinimum());
    if (!orders.orderInEdit) return void this.state.go('app.cart.checkout');

    const { id, cartId } = orders.orderInEdit;
    const order = await this.stay(orders.getOrderDetails(id));
    // With this cart it was updated here, and the answer was lost.
    if (![cartId, cart.serverCartId].includes(order.cartId)) return this.tellUpdated();
    if (!change) await this.dropUnsold({ ...order, ...this.edit.slot });
    const isChangeable = change ? isOrderInStatuses(order, RECEIVED) : isOrderEditable(order);
    if (!isChangeable || order.isCustomerEditBlocked) {
      await closeUpdateDialog(events);
      const isTooLate = isOrderInStatuses(order, RECEIVED) && !order.isCustomerEditBlocked;
      return isTooLate ? this.design.alert('Your order can no longer be changed') : this.tellStatus(order);
    }
    const { UpdateFromCart } = await this.stay(insist(() => import('./update-from-cart')));
    // Another device has the order in edit for another time, perhaps, and its delivery was only now put right here.
    await this.stay(cartSettledWithin(cart, events));
    await this.injector.get(UpdateFromCart).start(order, this.price, change);
  }

  /** Rejects when the shopper would rather go back to the cart. */
  private async dropUnavailable(): Promise<void> {
    const all = this.cart.getLines().filter(line => !line.deliveryProduct);
    markStock(all);
    const lines = all.filter(line => line.isProductOutOfStock || line.isCouponActive === false);
    if (!lines.length) return;
    const load = () => import('../../cart/dialogs/out-of-stock-dialog').then(m => m.OutOfStockDialog);
    await this.design.dialog({ load, inputs: { lines }, focusOnOpen: false, clickOutsideToClose: false });
    await this.drop(lines, true);
  }

  /** Goes on with a cart that the back end has without them, unless nothing is left. */
  private async drop(lines: CartLine[], isForGood: boolean): Promise<void> {
    // Not the price of the cart after that, into which another device may have put more.
    this.price -= lines.reduce((sum, { finalPriceWithTax }) => sum + finalPriceWithTax, 0);
    await savedInTheEnd(this.cart, this.events, this.cart.removeLines(lines, isForGood));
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

  /** What isn't sold on the day of the order's delivery leaves the cart; rejects when the shopper minds. */
  private async dropUnsold({ shippingTimeTo }: Order): Promise<void> {
    if (!shippingTimeTo) return;
    const day = new Date(shippingTimeTo.split('T')[0]);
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
    await this.drop(lines, false);
  }

  /** Another device has updated the order since it came into the cart here, and what came in there would be lost unseen. */
  private async tellUpdated(): Promise<void> {
    await closeUpdateDialog(this.events);
    await this.design.alert('Note! It seems you have finished editing your order on a different device/browser.');
    await this.edit.end('tooLate');
  }

  /** The store has begun with the order, which can't be edited any more then. */
  async tellStatus(order: OrderStatusRecord): Promise<void> {
    const isChangeable = isOrderInStatuses(order, RECEIVED) && !order.isCustomerEditBlocked;
    if (isChangeable || order.id !== this.orders.orderInEdit?.id) return;
    await this.design.alert({ ...refusalOf(order), buttonText: 'Cancel update', clickOutsideToClose: false });
    // However it closed: what stays in the cart would be ordered a second time.
    await this.edit.end('tooLate');
  }
}
