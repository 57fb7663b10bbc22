import { EnvironmentInjector, Injectable, inject } from '@angular/core';
import { ORGANIZATION_TYPES } from '../account/enums';
import { User } from '../account/user';
import type { UserSettings } from '../account/types';
import { DataLayer } from '../analytics/data-layer';
import { EVENTS } from '../analytics/enums';
import { lineProducts } from '../analytics/line-products';
import { DeliveryWithinDaysWarningDialog } from '../areas/delivery-within-days-warning-dialog';
import { DeliveryMode } from '../areas/delivery-mode';
import { DELIVERY_MODE_TOGGLE } from '../areas/enums';
import { fitExpress } from '../areas/fit-express';
import { PRODUCT_TAG_TYPES } from '../product/enums';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { stopSecondTap } from '../frame/dialogs/second-tap';
import { AppEvents, Events } from '../frame/events';
import { fetchPart } from '../frame/fetch-part';
import { productName } from '../product/filters';
import { translate } from '../frame/filters/translate';
import { idle, insist, later } from '../frame/later';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import { moveUp } from '../frame/widgets/move-up';
import { Loyalty } from '../loyalty/loyalty';
import { OrderEdit } from '../orders/edit/order-edit';
import { AgeCheck } from './age-check';
import { Cart } from './cart';
import { CART_LINE_TYPES } from './enums';
import { flyToCart } from './fly-to-cart';
import { isFee } from './line';
import { notOrdered } from './ordered-cart';
import { sayAmount } from './say-amount';
import { CartExchange } from './sync/cart-exchange';
import { CartSync } from './sync/cart-sync';
import type { CartLine, InactiveLine, LineError } from './types';

const { SCHEDULED_DELIVERY_PICKUP, EXPRESS_DELIVERY } = DELIVERY_MODE_TOGGLE;

/** What the shopper sees and the shop does when something happens to the cart. */
@Injectable({ providedIn: 'root' })
export class CartReactions {
  private readonly ageCheck = inject(AgeCheck);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly delivery = inject(DeliveryMode);
  private readonly design = inject(MDesign);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly destination = inject(Destination);
  private readonly injector = inject(EnvironmentInjector);
  private readonly loyalty = inject(Loyalty);
  private readonly server = inject(CartExchange);
  private readonly sync = inject(CartSync);
  private readonly user = inject(User);
  private readonly withinDaysWarning = inject(DeliveryWithinDaysWarningDialog);

  private isChoosingCart = false;
  private isItemsLimitShown = false;
  private wasInvited = false;

  constructor() {
    const { events } = this;
    void events.next('cart.update.complete').then(() => this.ageCheck.start());
    const isInUse = events.next('cart.lines.add');
    later(async () => void quietly(this.prepareScreen(isInUse)));
    events.on('cart.lines.add', ({ lines, isSecondTime }) => {
      // What the server's cart brings was there before.
      if (isSecondTime === undefined) lines.forEach(announce);
    });
    events.on('cart.lines.quantityChanged', ({ lines }) => {
      for (const line of lines) if (line.quantity) sayAmount(line);
    });
    events.on('cart.lines.remove.click', ({ line }) => {
      sayAmount(line);
      if (this.cart.lines[line.id] === line) stopSecondTap();
      else moveUp();
    });
    events.on('cart.lines.inactive', ({ lines }) =>
      this.alertLines('The following products are not active, and were removed from the cart', lines.map(inactiveText)),
    );
    // Above a dialog in which it was wanted, such as a coupon's.
    events.on('cart.lines.error', ({ errors }) =>
      this.alertLines('The following products were not saved correctly due to an error', errors.map(errorText), {
        multiple: true,
      }),
    );
    events.on('cart.update.complete', () => {
      this.user.getUserSettings().then(
        settings => this.followShopper(settings),
        () => undefined,
      );
    });
    events.on('cart.otherCart', offer => void this.chooseCart(offer));
    events.on('cart.crossProductTagTypes.change', ({ oldValue }) => {
      const hadOthers = oldValue?.none && !oldValue[PRODUCT_TAG_TYPES.DELIVERY_WITHIN_DAYS];
      if (!hadOthers) quietly(this.withinDaysWarning.show());
    });
    events.on('cart.lines.quantityLimit', ({ line: { product } }) => {
      const limit = `${translate('is limited to ')}${product.quantityLimit} ${translate('items only', product.quantityLimit)}.`;
      void this.design.alert({ title: 'Quantity limitation', content: `${productName(product)} ${limit}` });
    });
    events.on('cart.lines.deliveryItemsLimit', () => void this.showItemsLimit());
    events.on('cart.lines.add.click', ({ lines }) => this.count(EVENTS.ADD_TO_CART, lines));
    events.on('cart.lines.quantityChanged.click', change => this.countChange(change));
    events.on('login', () => void quietly(this.cart.init()));
    // With the prices of the club that the shopper has joined.
    events.on('loyaltyLoginActionsFinished', () => void quietly(this.cart.init()));
    events.on('logout', () => void this.cart.clear(true));
  }

  /** Who has something in the cart is going to open it. */
  private async prepareScreen(isInUse: Promise<unknown>): Promise<void> {
    await isInUse;
    await idle();
    const { rehearse } = await fetchPart(() => import('../checkout/cart-screen/rehearse'));
    await rehearse(this.injector);
  }

  private alertLines(heading: string, lines: string[], options: { multiple?: boolean } = {}): void {
    const load = () => import('./dialogs/lines-alert').then(m => m.LinesAlert);
    quietly(this.design.dialog({ load, inputs: { heading, lines }, ...options }));
  }

  private followShopper({ id, loyaltyClubs, organization }: UserSettings): void {
    void this.cart.setCartLineReplacements(Object.values(this.cart.lines));
    const { simulateClubsGiftsForView, priceForView } = this.cart.total;
    // Whose record couldn't be read may be a member.
    if (!id || loyaltyClubs?.length || this.wasInvited || !simulateClubsGiftsForView) return;
    // No club is for those who buy for an organisation on credit.
    if (organization?.organizationType === ORGANIZATION_TYPES.OBLIGO) return;
    const { loyaltyClubDrivers = [] } = this.config.retailer ?? {};
    const isAbove = loyaltyClubDrivers.some(({ clientConfig }) => {
      const least = clientConfig?.alertRegisterIfCartAbove;
      return !!least && least < priceForView;
    });
    this.wasInvited = isAbove && !!this.loyalty.leadToClub();
  }

  private async chooseCart({ otherCart, next }: AppEvents['cart.otherCart']): Promise<void> {
    // The other cart is neither for the order in edit, nor in its way, and one that is set aside comes back by itself.
    const isBusy = () => this.destination.isFor('app.cart.checkout') || this.edit.isOn || this.edit.isOwnCartAside;
    if (isBusy() || this.isChoosingCart) return;
    this.isChoosingCart = true;
    const load = () => import('./dialogs/other-cart-dialog').then(m => m.OtherCartDialog);
    // What is in an order that another device edits would be ordered a second time.
    const isOrders = quietly(this.server.askOther(otherCart.id)).then(answer => !answer || !!answer.cart?.editOrderId);
    const until = isOrders.then(isIt => isIt || new Promise(() => undefined));
    const options = { focusOnOpen: false, clickOutsideToClose: false, escapeToClose: false, until };
    const isEmpty = () => !notOrdered(this.cart).length;
    try {
      // Who has nothing here has nothing to choose. Their empty cart stays, as another device may be about to fill it.
      if (isEmpty()) {
        if (!(await isOrders) && isEmpty() && !isBusy()) await this.sync.moveTo(otherCart.id);
        return;
      }
      const merge = await this.design.dialog<unknown, boolean>({ load, inputs: { otherCart }, ...options });
      const before = { ...this.cart.lines };
      await next(otherCart.id, merge);
      // Each was charged for its delivery. `removeLines()` would also have the cart checked.
      const fees = this.cart.getLines().filter(({ type }) => type === CART_LINE_TYPES.DELIVERY);
      const others = fees.filter(({ id }) => !before[id]);
      if (others.length && others.length < fees.length) {
        this.server.takeOut(others);
        quietly(this.cart.init());
      }
      await this.checkExpress();
    } catch {
      // It is offered again.
    } finally {
      this.isChoosingCart = false;
    }
  }

  /** The chosen cart may hold what express delivery doesn't take. */
  private async checkExpress(): Promise<void> {
    const { isExpress, isSupported } = this.delivery;
    const isConfirmed = isExpress && isSupported ? await fitExpress(this.cart, this.design) : undefined;
    if (isConfirmed !== undefined) this.delivery.choose(isConfirmed ? EXPRESS_DELIVERY : SCHEDULED_DELIVERY_PICKUP);
  }

  private async showItemsLimit(): Promise<void> {
    if (this.isItemsLimitShown) return;
    this.isItemsLimitShown = true;
    try {
      const { DeliveryItemsLimitDialog } = await insist(() => import('../areas/delivery-items-limit-dialog'));
      const dialog = this.injector.get(DeliveryItemsLimitDialog);
      await quietly(dialog.show());
    } finally {
      this.isItemsLimitShown = false;
    }
  }

  private countChange({ lines, direction }: AppEvents['cart.lines.quantityChanged.click']): void {
    for (const line of lines) {
      const { quantity, oldQuantity } = line;
      // Plus and minus in one go, or the same number typed again.
      if (quantity === oldQuantity && !line.removed) continue;
      const isMore = direction ? direction === 'increase' : quantity > oldQuantity;
      // A tap adds one, or one step of what is weighed.
      const amount = direction && line.product.isWeighable ? 1 : Math.abs(quantity - oldQuantity) || 1;
      this.count(isMore ? EVENTS.ADD_TO_CART : EVENTS.REMOVE_FROM_CART, [line], amount);
    }
  }

  private count(event: 'addToCart' | 'removeFromCart', lines: CartLine[], quantity = 1): void {
    for (const product of lineProducts(lines)) this.dataLayer.push(event, { products: [product], data: { quantity } });
  }
}

function announce(line: CartLine): void {
  const { product } = line;
  // A fee comes by itself, and would cut short what is said of the product that has brought it.
  if (isFee(line)) return;
  flyToCart(product);
  sayAmount(line, translate('cart_line_added_alert'));
}

function inactiveText({ product, name, productId, isCase }: InactiveLine): string {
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
