import { EnvironmentInjector, Injectable, inject } from '@angular/core';
import { ORGANIZATION_TYPES } from '../account/enums';
import { User } from '../account/user';
import type { UserSettings } from '../account/types';
import { DataLayer } from '../analytics/data-layer';
import { EVENTS } from '../analytics/enums';
import { copyLineProducts } from '../analytics/line-products';
import { DeliveryWithinDaysWarningDialog } from '../areas/delivery-within-days-warning-dialog';
import { DeliveryMode } from '../areas/delivery-mode';
import { DELIVERY_MODE_TOGGLE } from '../areas/enums';
import { askAndFit } from '../areas/fit-express';
import { PRODUCT_TAG_TYPES } from '../product/enums';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { ignoreQuickTaps } from '../frame/dialogs/second-tap';
import { AppEvents, Events } from '../frame/events';
import { fetchPart } from '../frame/fetch-part';
import { productName } from '../product/filters';
import { translate } from '../frame/filters/translate';
import { idle, loadWithRetries, preloadWhenIdle } from '../frame/later';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import { prepareRemoval } from '../frame/widgets/move-up';
import { ClubEntry } from '../loyalty/club-entry';
import { hasMembershipInCart } from '../loyalty/joining';
import { OrderEdit } from '../orders/edit/order-edit';
import { AgeCheck } from './age-check';
import { Cart } from './cart';
import { CART_LINE_TYPES } from './enums';
import { flyToCart } from './fly-to-cart';
import { isFee } from './line';
import { linesBeyond } from './ordered-cart';
import { announceQuantity } from './say-amount';
import { CartExchange } from './sync/cart-exchange';
import { CartSync } from './sync/cart-sync';
import type { CartLine, InactiveLine, LineError } from './types';

const { SCHEDULED_DELIVERY_PICKUP, EXPRESS_DELIVERY } = DELIVERY_MODE_TOGGLE;

/**
 * Reacts to events of the cart, for example with dialogs, announcements for screen readers, and reports to analytics.
 */
@Injectable({ providedIn: 'root' })
export class CartReactions {
  private readonly ageCheck = inject(AgeCheck);
  private readonly cart = inject(Cart);
  private readonly club = inject(ClubEntry);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly delivery = inject(DeliveryMode);
  private readonly design = inject(MDesign);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly destination = inject(Destination);
  private readonly injector = inject(EnvironmentInjector);
  private readonly server = inject(CartExchange);
  private readonly sync = inject(CartSync);
  private readonly user = inject(User);
  private readonly withinDaysWarning = inject(DeliveryWithinDaysWarningDialog);

  private isChoosingCart = false;
  private isItemsLimitShown = false;
  private wasInvited = false;

  constructor() {
    const { events } = this;
    void events.next('cart.update.complete').then(() => this.ageCheck.startChecking());
    const isInUse = events.next('cart.lines.add');
    preloadWhenIdle(async () => void quietly(this.preloadCartScreen(isInUse)));
    events.on('cart.lines.add', ({ lines, isNew }) => {
      if (isNew) lines.forEach(announceAndAnimate);
    });
    events.on('cart.lines.quantityChanged', ({ lines }) => {
      for (const line of lines) if (line.quantity) announceQuantity(line);
    });
    events.on('cart.lines.remove.click', ({ line }) => {
      announceQuantity(line);
      if (this.cart.lines[line.id] === line) ignoreQuickTaps();
      else prepareRemoval();
    });
    events.on('cart.lines.inactive', ({ lines }) =>
      this.alertLines(
        'The following products are not active, and were removed from the cart',
        lines.map(inactiveLineName),
      ),
    );
    // With `multiple`, the alert appears above an open dialog. The shopper may have added the product there.
    events.on('cart.lines.error', ({ errors }) =>
      this.alertLines('The following products were not saved correctly due to an error', errors.map(errorText), {
        multiple: true,
      }),
    );
    events.on('cart.update.complete', () => {
      this.user.getUserSettings().then(
        settings => this.offerReplacementsAndClub(settings),
        () => undefined,
      );
    });
    events.on('cart.otherCart', offer => void this.offerMergeOrSwitch(offer));
    events.on('cart.crossProductTagTypes.change', ({ oldValue }) => {
      const hadOthers = oldValue?.none && !oldValue[PRODUCT_TAG_TYPES.DELIVERY_WITHIN_DAYS];
      if (!hadOthers) quietly(this.withinDaysWarning.show());
    });
    events.on('cart.lines.quantityLimit', ({ line: { product } }) => {
      const limit = `${translate('is limited to ')}${product.quantityLimit} ${translate('items only', product.quantityLimit)}.`;
      void this.design.alert({ title: 'Quantity limitation', content: `${productName(product)} ${limit}` });
    });
    events.on('cart.lines.deliveryItemsLimit', () => void this.showItemsLimit());
    events.on('cart.lines.add.click', ({ lines }) => this.reportToAnalytics(EVENTS.ADD_TO_CART, lines));
    events.on('cart.lines.quantityChanged.click', change => this.reportQuantityChange(change));
    events.on('login', () => void quietly(this.cart.init()));
    // Reads the cart again, because the club that the shopper has joined may have other prices.
    events.on('loyaltyLoginActionsFinished', () => void quietly(this.cart.init()));
    events.on('logout', () => void this.cart.clear(true));
  }

  /** Prepares the cart's screen as soon as the cart has lines, because the shopper will probably open it. */
  private async preloadCartScreen(isInUse: Promise<unknown>): Promise<void> {
    await isInUse;
    await idle();
    const { warmUpCartScreen } = await fetchPart(() => import('../checkout/cart-screen/rehearse'));
    await warmUpCartScreen(this.injector);
  }

  private alertLines(heading: string, lines: string[], options: { multiple?: boolean } = {}): void {
    const load = () => import('./dialogs/lines-alert').then(m => m.LinesAlert);
    quietly(this.design.dialog({ load, inputs: { heading, lines }, ...options }));
  }

  private offerReplacementsAndClub({ id, loyaltyClubs, organization }: UserSettings): void {
    void this.cart.setCartLineReplacements(Object.values(this.cart.lines));
    const { simulateClubsGiftsForView, priceForView } = this.cart.total;
    const isMember = !!loyaltyClubs?.length || hasMembershipInCart(this.cart);
    // Without an `id`, the shopper's account couldn't be read, so they may already be a member.
    if (!id || isMember || this.wasInvited || !simulateClubsGiftsForView) return;
    // The loyalty club isn't for shoppers who buy on credit for an organization.
    if (organization?.organizationType === ORGANIZATION_TYPES.OBLIGO) return;
    const { loyaltyClubDrivers = [] } = this.config.retailer ?? {};
    const isAbove = loyaltyClubDrivers.some(({ clientConfig }) => {
      const least = clientConfig?.alertRegisterIfCartAbove;
      return !!least && least < priceForView;
    });
    this.wasInvited = isAbove && !!this.club.openClubUnlessPaying();
  }

  private async offerMergeOrSwitch({ otherCart, next }: AppEvents['cart.otherCart']): Promise<void> {
    // Doesn't offer the other cart in the checkout, during the edit of an order or during Pick & Go. In the last two
    // cases, the other cart may be the shopper's own, which comes back automatically afterwards.
    const isBusy = () =>
      this.destination.isAtOrGoingTo('app.cart.checkout') || this.edit.isOn || this.edit.isOwnCartAside;
    if (isBusy() || this.isChoosingCart) return;
    this.isChoosingCart = true;
    const load = () => import('./dialogs/other-cart-dialog').then(m => m.OtherCartDialog);
    // Whether another device is editing an order in the other cart. If so, the dialog closes without an answer, because
    // merging the carts would order the products of that order a second time. If the other cart can't be read, this
    // isn't known, and the dialog closes as well.
    const isOrders = quietly(this.server.patchOtherCart(otherCart.id)).then(
      answer => !answer || !!answer.cart?.editOrderId,
    );
    const until = isOrders.then(isIt => isIt || new Promise(() => undefined));
    const options = { focusOnOpen: false, clickOutsideToClose: false, escapeToClose: false, until };
    const isEmpty = () => !linesBeyond(this.cart).length;
    try {
      // If the cart here is empty, switches to the other one without asking. The empty cart isn't deleted, because
      // another device may be about to fill it. Unsent products would be lost, even if the cart doesn't show them yet.
      // Once they are sent, the response offers the other cart again.
      if (isEmpty()) {
        const mayLeave = !(await isOrders) && isEmpty() && this.sync.changes.isEmpty && !isBusy();
        if (mayLeave) await this.sync.switchToCart(otherCart.id);
        return;
      }
      const merge = await this.design.dialog<unknown, boolean>({ load, inputs: { otherCart }, ...options });
      const before = { ...this.cart.lines };
      await next(otherCart.id, merge);
      // If both carts had a delivery fee, deletes that of the other cart. Doesn't use `removeLines()`: its request has
      // the option `isPress`, with which the back end also removes products that are no longer sold.
      const fees = this.cart.getLines().filter(({ type }) => type === CART_LINE_TYPES.DELIVERY);
      const others = fees.filter(({ id }) => !before[id]);
      if (others.length && others.length < fees.length) {
        this.server.deleteLines(others);
        quietly(this.cart.init());
      }
      await this.fitCartOrLeaveExpress();
    } catch {
      // The dialog was closed without an answer, or a request has failed. If the shopper still has another cart in the
      // back end, the next response says so, and the dialog opens again.
    } finally {
      this.isChoosingCart = false;
    }
  }

  /**
   * If express delivery is selected but doesn't accept the whole cart, asks whether to remove products or to change the
   * delivery mode.
   */
  private async fitCartOrLeaveExpress(): Promise<void> {
    const { isExpress, isSupported } = this.delivery;
    const isConfirmed = isExpress && isSupported ? await askAndFit(this.cart, this.design) : undefined;
    if (isConfirmed !== undefined)
      this.delivery.setModeAndArea(isConfirmed ? EXPRESS_DELIVERY : SCHEDULED_DELIVERY_PICKUP);
  }

  private async showItemsLimit(): Promise<void> {
    if (this.isItemsLimitShown) return;
    this.isItemsLimitShown = true;
    try {
      const { DeliveryItemsLimitDialog } = await loadWithRetries(() => import('../areas/delivery-items-limit-dialog'));
      const dialog = this.injector.get(DeliveryItemsLimitDialog);
      await quietly(dialog.show());
    } finally {
      this.isItemsLimitShown = false;
    }
  }

  private reportQuantityChange({ lines, direction }: AppEvents['cart.lines.quantityChanged.click']): void {
    for (const line of lines) {
      const { quantity, oldQuantity } = line;
      // The quantity is the same as before, for example because the shopper has tapped "+" and "-".
      if (quantity === oldQuantity && !line.removed) continue;
      const isMore = direction ? direction === 'increase' : quantity > oldQuantity;
      // For a weighed product, all taps together count as 1, because their steps are fractions.
      const amount = direction && line.product.isWeighable ? 1 : Math.abs(quantity - oldQuantity) || 1;
      this.reportToAnalytics(isMore ? EVENTS.ADD_TO_CART : EVENTS.REMOVE_FROM_CART, [line], amount);
    }
  }

  private reportToAnalytics(event: 'addToCart' | 'removeFromCart', lines: CartLine[], quantity = 1): void {
    for (const product of copyLineProducts(lines))
      this.dataLayer.push(event, { products: [product], data: { quantity } });
  }
}

function announceAndAnimate(line: CartLine): void {
  const { product } = line;
  // Doesn't announce a fee, because that would interrupt the announcement of the product with which it was added.
  if (isFee(line)) return;
  flyToCart(product);
  announceQuantity(line, translate('cart_line_added_alert'));
}

function inactiveLineName({ product, name, productId, isCase }: InactiveLine): string {
  const text =
    (product && productName(product)) || name || (productId && `${translate('With id', ':')} ${productId}`) || '';
  return isCase ? `${text} - ${translate('Pack')}` : text;
}

function errorText({ line, requestLine, msg }: LineError): string {
  const withId = (id: unknown) => `${translate('With id')} ${id}`;
  let name: string | undefined;
  if (line) name = productName(line.product) || line.product.name || withId(line.product.id);
  else if (requestLine)
    name = ('text' in requestLine && requestLine.text) || withId(Object(requestLine).retailerProductId);
  return [name, msg].filter(Boolean).join(': ');
}
