import { Component, DestroyRef, ElementRef, Injector, afterNextRender, inject } from '@angular/core';
import { AnchorUISref, StateService, TransitionService, UIRouterGlobals, UISref, UIView } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import type { DeliveryType } from '../../areas/enums';
import { copyLineProducts } from '../../analytics/line-products';
import { NextDeliveryWidget } from '../../areas/next-delivery/next-delivery';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { name } from '../../frame/filters/name';
import { translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { focusHeading } from '../../frame/widgets/focus-heading';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { NearScreen } from '../../frame/widgets/near-screen';
import { RowActionsSwipe } from '../../frame/widgets/row-actions-swipe/row-actions-swipe';
import { hasMembershipInCart } from '../../loyalty/joining';
import { Loyalty } from '../../loyalty/loyalty';
import { OrderEdit } from '../../orders/edit/order-edit';
import { Orders } from '../../orders/orders';
import { SlotChange } from '../../orders/edit/slot-change';
import type { Order } from '../../orders/types';
import { markStock } from '../../cart/stock';
import { Cart } from '../../cart/cart';
import { QvCartLine } from '../../cart/cart-line/cart-line';
import { CartSync } from '../../cart/sync/cart-sync';
import { CouponCartLine } from '../../cart/coupon-cart-line/coupon-cart-line';
import { CART_LINE_TYPES } from '../../cart/enums';
import { feeNameKey } from '../../cart/shown-price';
import type { CartLine } from '../../cart/types';
import { CartBar } from './cart-bar';
import { CartCheckout } from './cart-checkout';
import { CartReminders } from './cart-reminders';
import { CartSuggestions } from './cart-suggestions';
import { OrderInEdit } from './order-in-edit';
import { OrderSummary, orderSummary } from './order-summary';
import { UpdatedOrder } from './updated-order';
import { wait } from '../../frame/wait';
import { IconButton } from '../../frame/widgets/icon-button';

declare module '../../frame/events' {
  interface AppEvents {
    /** An order was updated. With `showSummary`, the cart also shows what the order costs now. */
    'update-order-v2-summary': { showSummary?: boolean; order?: Order };
  }
}

/** Lines under one heading, in groups that are drawn together. */
interface Section {
  title: string;
  groups: CartLine[][];
}

const TOGETHER = 3;
/** How many lines fill a phone's screen. */
const SEEN = 5;
/**
 * The cart usually opens scrolled to its end. But if it is at most this much higher than the screen, in pixels, it
 * opens at its top.
 */
const BARELY = 48;
/** How long the cart is kept scrolled to its end while its height changes, in milliseconds. */
const SETTLED_MS = 3000;
const { COUPON, DELIVERY, MARKETING, SERVICE_FEE } = CART_LINE_TYPES;
const SHOWN_ELSEWHERE: readonly number[] = [DELIVERY, MARKETING, SERVICE_FEE];

/** The screen of the cart, which may hold an order being edited. The checkout opens inside this screen. */
@Component({
  selector: 'qv-cart',
  imports: [
    AnchorUISref,
    CartBar,
    CartReminders,
    CartSuggestions,
    CouponCartLine,
    FILTERS,
    IconButton,
    LoadFailed,
    NearScreen,
    NextDeliveryWidget,
    OrderInEdit,
    QvCartLine,
    QvIcon,
    RowActionsSwipe,
    UISref,
    UIView,
    UpdatedOrder,
  ],
  templateUrl: './cart-screen.html',
  styleUrl: './cart-screen.scss',
  host: { '[class.open]': '!isInCheckout' },
})
export class CartCtrl {
  protected readonly checkout = inject(CartCheckout);
  private readonly dataLayer = inject(DataLayer);
  private readonly design = inject(MDesign);
  private readonly destroyed = inject(DestroyRef);
  protected readonly edit = inject(OrderEdit);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly events = inject(Events);
  private readonly globals = inject(UIRouterGlobals);
  private readonly injector = inject(Injector);
  protected readonly session = inject(Session);
  protected readonly user = inject(User);
  protected readonly cart = inject(Cart);
  protected readonly chosen = inject(ChosenArea);
  protected readonly config = inject(Config);
  protected readonly ordersService = inject(Orders);
  private readonly loyalty = inject(Loyalty);
  private readonly slotChange = inject(SlotChange);
  protected readonly state = inject(StateService);
  protected readonly sync = inject(CartSync);
  protected readonly types = CART_LINE_TYPES;
  protected readonly feeName = feeNameKey;
  protected readonly together = TOGETHER;

  protected sections: Section[] = [];
  /** The ids of the lines that are visible when the cart opens. They are drawn before all others. */
  protected readonly opening = new Set<CartLine['id']>();

  /** Whether the map for pinning an address has been opened. Hides the cart until the shopper leaves the checkout. */
  isHideCartPage = false;
  showCheckoutView = false;
  /** Whether an order was updated just now. The screen confirms that until the shopper leaves it. */
  updateOrder = false;
  updatedOrderId?: number;
  branchDeliveryTypeId?: DeliveryType;
  protected summary?: OrderSummary;
  /** Whether this visit has been reported to analytics. */
  private isCounted = false;

  constructor() {
    const { events, destroyed } = this;
    events.on('cart.update.complete', () => this.refresh(), destroyed);
    events.on('cart.lines.add', () => this.refresh(), destroyed);
    events.on('cart.lines.remove', () => this.refresh(), destroyed);
    events.on('config.initiated', () => this.refresh(), destroyed);
    // The names of the sections have to be translated again.
    events.on('config.language.set', () => this.refresh(), destroyed);
    events.on('cart.lines.quantityChanged', ({ lines }) => this.hideRemovedAutoCoupons(lines), destroyed);
    events.on('cart.hideCartPage', () => (this.isHideCartPage = true), destroyed);
    events.on('update-order-v2-summary', update => this.showUpdatedOrder(update), destroyed);
    events.on('editOrder.polling', order => void quietly(this.checkout.endEditIfTooLate(order)), destroyed);
    const left = inject(TransitionService).onStart({}, transition => {
      if (transition.to().data?.bodyClass !== 'checkout') this.showCheckoutView = this.isHideCartPage = false;
    });
    const updated = events.next('cart.update.complete');
    const back = inject(TransitionService).onSuccess({ to: 'app.cart' }, transition => {
      const { name } = transition.from();
      // A shopper who comes back from another screen has already read that the order was updated.
      if (name !== 'app.cart') this.updateOrder = false;
      // The cart's screen has stayed open behind the confirmation of an order. Another device may have added products
      // since.
      if (name === 'app.cart.checkout.finish') quietly(this.cart.init());
      this.dropTriedSlot();
      this.open();
      void updated.then(() => this.reportVisit());
    });
    destroyed.onDestroy(() => {
      left();
      back();
    });
    this.dropTriedSlot();
    void updated.then(() => {
      this.isNew = this.isEmpty && !this.ordersService.orderInEdit;
      this.reportVisit();
    });

    this.checkout.couponCode = '';
    this.checkout.unknownCode = undefined;
    quietly(this.cart.init());
    if (this.session.getUserLoginData()) quietly(this.user.getUserSettings());
    void this.checkout.resume();
    // Prepares the lines before the screen is drawn for the first time.
    this.refresh();
  }

  protected get isInCheckout(): boolean {
    return this.globals.current.name !== 'app.cart' || this.isHideCartPage || this.showCheckoutView;
  }

  /**
   * Whether no lines are shown. The cart may still contain fees, or an automatic coupon that the shopper has removed.
   */
  protected get isEmpty(): boolean {
    return !Object.values(this.cart.lines).some(line => this.shouldShowCartline(line));
  }

  /** Whether the shopper's own cart was empty when the screen opened. The screen suggests some products then. */
  protected isNew = false;
  protected isCancellingEdit = false;
  private hasOpened = false;

  protected get hasReminders(): boolean {
    return !!Object.keys(this.cart.specialReminders.inCart ?? {}).length;
  }

  /** The picture that invites the shopper to join the retailer's club, or to connect their club card. */
  protected get clubBanner(): string | undefined {
    const { isActive, clientConfig } = this.config.retailer?.loyaltyClubDriver ?? {};
    const { loyaltyClubCardId, loyaltyVerificationStatus } = this.user.settings;
    const isInvited = isActive && !loyaltyClubCardId && !this.loyalty.isClosedToShopper;
    if (!isInvited || hasMembershipInCart(this.cart) || !this.cart.total.actualLines) return undefined;
    const { mobileConnectToCardCheckout, mobileRegistrationCheckout } = clientConfig?.banners ?? {};
    return loyaltyVerificationStatus === 1 ? mobileConnectToCardCheckout : mobileRegistrationCheckout;
  }

  /**
   * The delivery fee, if the retailer shows it in the cart. Undefined while the line of the fee is a placeholder with a
   * negative id, which the back end has yet to price.
   */
  protected get deliveryFee(): number | undefined {
    const isPriced = Object.values(this.cart.lines).some(({ type, id }) => type === DELIVERY && Number(id) > 0);
    const isShown = isPriced && this.config.retailer?.settings.includeDeliveryFeeInCart;
    return isShown ? this.cart.total.deliveryCost.finalPriceWithTax : undefined;
  }

  /** Sorts the lines into sections again. */
  protected refresh(): void {
    const lines = Object.values(this.cart.lines).filter(line => !line.deliveryProduct);
    markStock(lines);
    const shown = lines.filter(line => this.shouldShowCartline(line)).sort((a, b) => a.sort - b.sort);
    const regular = shown.filter(({ isCase }) => !isCase);
    const cases = shown.filter(({ isCase }) => isCase);
    this.sections = [
      ...(this.config.retailer?.settings.sortCartByCategories
        ? this.cart.sortByTree(this.cart.sortCartByCategories(regular, [], true)).map(group => toSection(group))
        : [toSection(regular, '')]),
      toSection(cases, translate('Pack items')),
    ].filter(({ groups }) => groups.length);
    this.open();
  }

  protected shouldShowCartline({ type, quantity, isAutoAddToCart }: CartLine): boolean {
    // Also shows lines of unknown types, so that the shopper can remove them.
    return type === COUPON ? !(isAutoAddToCart && !quantity) : !SHOWN_ELSEWHERE.includes(type);
  }

  /** Removes the row of a coupon that was added automatically, once its quantity is 0. */
  private hideRemovedAutoCoupons(lines: CartLine[]): void {
    if (lines.some(({ type, isAutoAddToCart, quantity }) => type === COUPON && isAutoAddToCart && !quantity)) {
      this.refresh();
    }
  }

  async clearCart(): Promise<void> {
    const isSure = await this.design.confirm({
      title: 'clear cart?',
      content: 'are you sure you want to remove all products from your shopping cart?',
      ok: 'yes clear cart',
      isDangerous: true,
    });
    if (!isSure) return;
    void this.cart.clear();
    focusHeading(this.injector, 'qv-cart .empty');
  }

  protected goToClub(): void {
    this.state.go(this.loyalty.clubPage, { showRegistrationForm: true });
  }

  protected openDeliveryFeePopup(): void {
    const markup = this.config.retailer?.settings.legalTermsDeliveryText || 'delivery-fee-explain-default';
    void this.design.alert({ markup, buttonText: 'CLOSE' });
  }

  /** Cancels the edit if the shopper confirms that. The order stays as it was placed. */
  async editOrderCancel(): Promise<void> {
    if (!this.ordersService.orderInEdit) return;
    const isSure = await this.design.confirm({
      content: translate('Are you sure you want to cancel your order update and return to your original order', '?'),
      ok: 'Cancel update',
      cancel: 'Close',
    });
    if (!isSure) return;
    this.isCancellingEdit = true;
    try {
      await this.ordersService.cancelEdit();
      await wait(2000);
      // The shopper may have opened another screen meanwhile.
      if (this.state.is('app.cart')) this.state.go('app.home');
    } catch {
      // The edit couldn't be cancelled, so it continues.
    }
    this.isCancellingEdit = false;
  }

  private showUpdatedOrder({ order, showSummary }: { order?: Order; showSummary?: boolean }): void {
    if (!order) return;
    this.updateOrder = true;
    this.updatedOrderId = order.id;
    this.branchDeliveryTypeId = order.branchDeliveryTypeId;
    this.summary = showSummary ? orderSummary(order) : undefined;
    document.getElementById('main')?.scrollTo(0, 0);
  }

  private dropTriedSlot(): void {
    quietly(this.slotChange.dropTriedSlot());
  }

  /**
   * Reports the visit to analytics, but only once. Reports nothing while the checkout covers the cart, for example
   * after a reload there.
   */
  private reportVisit(): void {
    if (this.isCounted || this.globals.current.name !== 'app.cart') return;
    this.isCounted = true;
    const products = copyLineProducts(Object.values(this.cart.lines));
    this.dataLayer.push(EVENTS.CHECKOUT, { products, data: { step: 1, option: 'cart summary' } });
  }

  /**
   * Scrolls to the end of the lines when they first appear, because the newest ones are usually there. Doesn't scroll
   * if the cart was empty when its screen opened, or if an order is being edited.
   */
  private open(): void {
    const main = document.getElementById('main');
    // Don't scroll while a checkout covers the cart, because the checkout has to open at its top.
    if (!main || this.hasOpened || !this.sections.length || this.globals.current.name !== 'app.cart') return;
    this.hasOpened = true;
    const isAtEnd = !this.isNew && !this.edit.isOn;
    const groups = this.sections.flatMap(section => section.groups);
    while (this.opening.size < SEEN && groups.length) {
      for (const { id } of (isAtEnd ? groups.pop() : groups.shift())!) this.opening.add(id);
    }
    if (!isAtEnd) return;
    afterNextRender(() => this.keepScrolledToEnd(main), { injector: this.injector });
  }

  /**
   * Keeps the end of the cart visible while rows and fees still change its height. Stops as soon as the shopper uses
   * the page, or after `SETTLED_MS`.
   */
  private keepScrolledToEnd(main: HTMLElement): void {
    const moved = new AbortController();
    const stop = () => moved.abort();
    const grown = new ResizeObserver(() => {
      // The cart may be empty by now, because another device has ordered it.
      if (this.isInCheckout || this.isEmpty || this.updateOrder) return;
      const beyond = main.scrollHeight - main.clientHeight;
      main.scrollTop = beyond > BARELY ? beyond : 0;
    });
    grown.observe(this.element);
    moved.signal.addEventListener('abort', () => grown.disconnect());
    for (const sign of ['pointerdown', 'wheel', 'keydown']) {
      addEventListener(sign, stop, { capture: true, passive: true, signal: moved.signal });
    }
    setTimeout(stop, SETTLED_MS);
    this.destroyed.onDestroy(stop);
  }
}

function toSection(lines: CartLine[], title = titleOf(lines[0])): Section {
  const count = Math.ceil(lines.length / TOGETHER);
  const groups = Array.from({ length: count }, (_, at) => lines.slice(at * TOGETHER, (at + 1) * TOGETHER));
  return { title, groups };
}

const titleOf = ({ type, mainCategoryNames }: CartLine): string =>
  type === COUPON ? translate('Coupons') : name(mainCategoryNames) || translate('Unknown');
