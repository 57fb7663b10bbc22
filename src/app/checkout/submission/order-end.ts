import { Injectable, inject } from '@angular/core';
import { RawParams, RejectType, Rejection, StateService } from '@uirouter/angular';
import { User } from '../../account/user';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import { forgetTypedComponents, forgetTypedTexts } from '../../areas/typed-place';
import { Cart } from '../../cart/cart';
import { beginNextCart, orderQuantities } from '../../cart/ordered-cart';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { translate } from '../../frame/filters/translate';
import { tryParseJson } from '../../frame/json';
import { inTab } from '../../frame/kept';
import { quietly } from '../../frame/quietly';
import { UNTOLD_ORDER } from '../../frame/reload';
import { succeeds } from '../../frame/succeeds';
import { wait } from '../../frame/wait';
import type { Attempt } from '../../payments/pending-orders';
import type { FoundOrder } from '../../payments/show-found';
import { CartSwap } from '../../orders/edit/cart-swap';
import { Orders } from '../../orders/orders';
import { removeStoredDetails } from '../address/given-details';
import { ExternalCheckout } from '../external-checkout/external-checkout';
import { OrderDraft } from '../order-draft';
import { LatestOrder } from './latest-order';
import { purchaseOf } from './purchase';
import { ShopperRecord } from './shopper-record';
import type { PlacedOrder } from './types';

declare module '../../frame/events' {
  interface AppEvents {
    /** An order was placed or changed. The promise settles when the shopper has been told. */
    'order.telling': Promise<void>;
  }
}

type Ordered = Partial<Pick<Attempt, 'cartId' | 'quantities'>>;

type News = [screen: string, params: RawParams, title: string];

/** How long to wait for the details of an order that was found, in milliseconds. */
const ORDER_WITHIN = 5000;
const FINISH = 'app.cart.checkout.finish';
const CHANGED = 'app.cart.order-update.finish';
const APPROVED = 'app.user-confirmation.update.finish';

/** Shows the shopper the confirmation of an order that was placed or changed, and prepares the app for the next one. */
@Injectable({ providedIn: 'root' })
export class OrderEnd {
  private readonly cart = inject(Cart);
  private readonly carts = inject(CartSwap);
  private readonly dataLayer = inject(DataLayer);
  private readonly design = inject(MDesign);
  private readonly draft = inject(OrderDraft);
  private readonly events = inject(Events);
  private readonly external = inject(ExternalCheckout);
  private readonly latest = inject(LatestOrder);
  private readonly orders = inject(Orders);
  private readonly record = inject(ShopperRecord);
  private readonly state = inject(StateService);
  private readonly user = inject(User);

  async finishOrder(order: PlacedOrder, attempt: Ordered = {}): Promise<void> {
    const { dataLayer, draft, events } = this;
    const { id, isCreditCardLoyalty, orderExists } = order;
    // Several tabs may find the same order, but analytics must get it only once.
    const isKnown = !!this.latest.find(id);
    const isTold = orderExists || isKnown;
    const purchase = purchaseOf(this.cart, draft, id);
    dataLayer.pushDebug('analytics debug on mobilePurchaseA', true);
    events.emit('checkout', order);
    forgetTypedTexts();
    forgetTypedComponents();
    // Removes the entered details now, because the page may reload before the confirmation appears.
    removeStoredDetails();
    this.orders.barcode = null;
    this.latest.addOrderId(id, attempt.cartId);
    const ordered = isKnown ? undefined : this.latest.find(id);
    this.startNextCart(attempt);
    const isNoted = ordered && this.record.storeOrderDetails(ordered, draft.paymentDetails);
    if (isTold) dataLayer.pushDebug('analytics debug on frontendPurchaseC', true);
    else {
      dataLayer.pushDebug('analytics debug on mobilePurchaseB', true);
      dataLayer.push(EVENTS.PURCHASE, purchase, true);
      dataLayer.pushDebug('analytics debug on mobilePurchaseBF', true);
    }
    this.external.forgetOwnPayment();
    events.emit('checkoutFinished');
    await this.openConfirmation([FINISH, { order: id, isCreditCardLoyalty }, translate('Thank you for your order!')]);
    draft.reset();
    // Removes the entered details again, because a step of the checkout may have stored them when it closed.
    removeStoredDetails();
    await isNoted;
    void this.user.refresh();
  }

  /**
   * Shows the confirmation of an order, or of the change of an order, that the app has found later, for example because
   * the response got lost.
   */
  async showFoundOrder(found: FoundOrder): Promise<void> {
    if (!found.orderId) {
      const id = found.foundId!;
      // Loading the details may take seconds. Until then, a failed payment with Bit would look like that of this order.
      if (!this.external.isShowingResult) this.external.forgetOwnPayment();
      const asked = this.orders.getOrderDetails(id, { fireAndForgot: true });
      const order = await quietly(Promise.race([asked, wait(ORDER_WITHIN)]));
      // Another device may have ordered this cart with more products than this device knew of, so add the quantities of
      // the order.
      const quantities = order?.lines ? { ...found.quantities, ...orderQuantities(order) } : found.quantities;
      return this.finishOrder({ id, isCreditCardLoyalty: null, orderExists: true }, { ...found, quantities });
    }
    const { orderId: order, cartId, total: totalAmount } = found;
    // If the order was edited in a cart, that edit still has to end.
    await this.showChange({ order, totalAmount }, cartId ? () => this.carts.finishSavedEdit(found) : undefined);
  }

  /**
   * Shows the confirmation that a placed order was changed. If the order was edited in the cart, `endEdit` ends the
   * edit first. `receipt` is the name of a more detailed screen, which opens instead of the usual one unless the page
   * reloads.
   */
  async showChange(params: RawParams, endEdit?: () => Promise<unknown>, receipt?: string): Promise<void> {
    const title = translate('Your order has been updated');
    await this.openConfirmation([endEdit ? CHANGED : APPROVED, params, title], endEdit, receipt);
  }

  /** Shows a confirmation that the shopper hasn't seen yet, because the page reloaded too early. */
  async showMissedConfirmation(): Promise<void> {
    const untold = tryParseJson<News | FoundOrder | null>(inTab.getItem(UNTOLD_ORDER), null);
    if (Array.isArray(untold)) await this.openConfirmation(untold);
    else if (untold) await this.showFoundOrder(untold);
  }

  private openConfirmation(news: News, before?: () => Promise<unknown>, receipt?: string): Promise<void> {
    const told = this.openScreenOrAlert(news, before, receipt);
    this.events.emit('order.telling', told);
    return told;
  }

  /**
   * Opens the confirmation screen, or shows an alert if it can't be loaded. Otherwise the order would seem to have
   * failed.
   */
  private async openScreenOrAlert(news: News, before?: () => Promise<unknown>, receipt?: string): Promise<void> {
    const [screen, params, title] = news;
    inTab.setItem(UNTOLD_ORDER, JSON.stringify(news));
    await before?.();
    const isOpen = (receipt && (await this.replaceScreen(receipt))) || (await this.replaceScreen(screen, params));
    inTab.removeItem(UNTOLD_ORDER);
    if (isOpen) return;
    await this.design.alert({ title, content: `${translate('Order Id', ':')} ${params['order']}` });
    if (this.state.includes('app.cart')) await this.replaceScreen('app.cart');
  }

  /** Opens a screen in place of the current one. Returns whether that succeeded. */
  private async replaceScreen(screen: string, params: RawParams = {}): Promise<boolean> {
    // An open dialog would keep the new screen from opening.
    await this.design.waitUntilNoneBlocks();
    // `replace` keeps "back" from returning to the checkout of an order that is already placed.
    const go = () => this.state.go(screen, params, { reload: screen, location: 'replace' });
    // The checkout may open another of its steps at the same moment, which cancels this transition. Try once more then.
    const again = ({ type }: Rejection) => (type === RejectType.SUPERSEDED ? go() : Promise.reject());
    return succeeds(go().catch(again));
  }

  /**
   * Begins the next cart with the products that were added after the order was sent, unless there is a next cart
   * already.
   */
  private startNextCart({ cartId, quantities }: Ordered): void {
    const { cart } = this;
    if (!cartId || cartId === cart.serverCartId) beginNextCart(cart, quantities);
  }
}
