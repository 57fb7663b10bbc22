import { Injectable, inject } from '@angular/core';
import { RawParams, RejectType, Rejection, StateService } from '@uirouter/angular';
import { User } from '../../account/user';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import { forgetTypedComponents, forgetTypedTexts } from '../../areas/typed-place';
import { Cart } from '../../cart/cart';
import { beginNextCart, quantitiesOf } from '../../cart/ordered-cart';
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
import { dropDetails } from '../address/given-details';
import { ExternalCheckout } from '../external-checkout/external-checkout';
import { OrderDraft } from '../order-draft';
import { LatestOrder } from './latest-order';
import { purchaseOf } from './purchase';
import { ShopperRecord } from './shopper-record';
import type { PlacedOrder } from './types';

declare module '../../frame/events' {
  interface AppEvents {
    /** An order is placed or changed. Settles when the shopper has heard of it. */
    'order.telling': Promise<void>;
  }
}

type Ordered = Partial<Pick<Attempt, 'cartId' | 'quantities'>>;

type News = [screen: string, params: RawParams, title: string];

/** So long the shopper waits to hear of an order that was found. */
const ORDER_WITHIN = 5000;
const FINISH = 'app.cart.checkout.finish';
const CHANGED = 'app.cart.order-update.finish';
const APPROVED = 'app.user-confirmation.update.finish';

/** The cart has become an order, or the change of one: the shopper hears of it, and begins another. */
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

  async show(order: PlacedOrder, attempt: Ordered = {}): Promise<void> {
    const { dataLayer, draft, events } = this;
    const { id, isCreditCardLoyalty, orderExists } = order;
    // One order is one purchase, however many tabs find it.
    const isKnown = !!this.latest.find(id);
    const isTold = orderExists || isKnown;
    const purchase = purchaseOf(this.cart, draft, id);
    dataLayer.pushDebug('analytics debug on mobilePurchaseA', true);
    events.emit('checkout', order);
    forgetTypedTexts();
    forgetTypedComponents();
    // The page may be loaded anew before the shopper has heard of the order.
    dropDetails();
    this.orders.barcode = null;
    this.latest.keep(id, attempt.cartId);
    const ordered = isKnown ? undefined : this.latest.find(id);
    this.beginCart(attempt);
    const isNoted = ordered && this.record.learn(ordered, draft.paymentDetails);
    if (isTold) dataLayer.pushDebug('analytics debug on frontendPurchaseC', true);
    else {
      dataLayer.pushDebug('analytics debug on mobilePurchaseB', true);
      dataLayer.push(EVENTS.PURCHASE, purchase, true);
      dataLayer.pushDebug('analytics debug on mobilePurchaseBF', true);
    }
    this.external.abandon();
    events.emit('checkoutFinished');
    await this.tell([FINISH, { order: id, isCreditCardLoyalty }, translate('Thank you for your order!')]);
    draft.begin();
    // The step that has just closed has kept them once more.
    dropDetails();
    await isNoted;
    void this.user.refresh();
  }

  /** The order, or the change of one, whose answer was lost. */
  async showFound(found: FoundOrder): Promise<void> {
    if (!found.orderId) {
      const id = found.foundId!;
      const asked = this.orders.getOrderDetails(id, { fireAndForgot: true });
      const order = await quietly(Promise.race([asked, wait(ORDER_WITHIN)]));
      // Another device may have ordered the same cart, and more in it than this one had sent.
      const quantities = order?.lines ? { ...found.quantities, ...quantitiesOf(order) } : found.quantities;
      return this.show({ id, isCreditCardLoyalty: null, orderExists: true }, { ...found, quantities });
    }
    const { orderId: order, cartId, total: totalAmount } = found;
    // Nobody has ended its edit yet.
    await this.showChange({ order, totalAmount }, cartId ? () => this.carts.save(found) : undefined);
  }

  /**
   * A placed order has changed. If that was done in the cart, its edit ends first, which may take its time. A receipt is a
   * screen that says more, as long as the app isn't loaded anew.
   */
  async showChange(params: RawParams, endEdit?: () => Promise<unknown>, receipt?: string): Promise<void> {
    const title = `${translate('Your order')} ${translate('has been updated')}`;
    await this.tell([endEdit ? CHANGED : APPROVED, params, title], endEdit, receipt);
  }

  /** The page was loaded anew before the shopper had heard of it. */
  async showUntold(): Promise<void> {
    const untold = tryParseJson<News | FoundOrder | null>(inTab.getItem(UNTOLD_ORDER), null);
    if (Array.isArray(untold)) await this.tell(untold);
    else if (untold) await this.showFound(untold);
  }

  private tell(news: News, before?: () => Promise<unknown>, receipt?: string): Promise<void> {
    const told = this.lead(news, before, receipt);
    this.events.emit('order.telling', told);
    return told;
  }

  /** Where the screen doesn't open, a message says it: who hears nothing takes the order for failed. */
  private async lead(news: News, before?: () => Promise<unknown>, receipt?: string): Promise<void> {
    const [screen, params, title] = news;
    inTab.setItem(UNTOLD_ORDER, JSON.stringify(news));
    await before?.();
    const isOpen = (receipt && (await this.goTo(receipt))) || (await this.goTo(screen, params));
    inTab.removeItem(UNTOLD_ORDER);
    if (isOpen) return;
    await this.design.alert({ title, content: `${translate('Order Id', ':')} ${params['order']}` });
    if (this.state.includes('app.cart')) await this.goTo('app.cart');
  }

  /** Answers whether the screen has opened. */
  private async goTo(screen: string, params: RawParams = {}): Promise<boolean> {
    // A message would refuse the move.
    await this.design.allClosed();
    // There is no way back into an order that is placed.
    const go = () => this.state.go(screen, params, { reload: screen, location: 'replace' });
    // The checkout may just be leading to another of its steps, which there is nothing left for: once more, then.
    const again = ({ type }: Rejection) => (type === RejectType.SUPERSEDED ? go() : Promise.reject());
    return succeeds(go().catch(again));
  }

  /** What was put in since the order left is the next cart. One that has been begun already stays as it is. */
  private beginCart({ cartId, quantities }: Ordered): void {
    const { cart } = this;
    if (!cartId || cartId === cart.serverCartId) beginNextCart(cart, quantities);
  }
}
