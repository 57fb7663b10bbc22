import { Component, DestroyRef, inject, output } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { User } from '../../account/user';
import { DELIVERY_TYPES } from '../../areas/enums';
import { getCashbackLabel } from '../../product/running-specials';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { roundCurrency } from '../../frame/filters/currency';
import { FILTERS } from '../../frame/filters/filters';
import { quietly } from '../../frame/quietly';
import { task } from '../../frame/task';
import { Loyalty } from '../../loyalty/loyalty';
import { checkCanUpdateTimeSlot } from '../../orders/edit/edit-policy';
import { OrderEdit } from '../../orders/edit/order-edit';
import { Orders } from '../../orders/orders';
import { Cart } from '../../cart/cart';
import { CartSync } from '../../cart/sync/cart-sync';
import { CartUnreachable } from '../../cart/cart-unreachable';
import { Credit } from '../../cart/credit';
import { isFee } from '../../cart/line';
import { includedFeeKey, priceWithFee } from '../../cart/shown-price';
import { CartCheckout } from './cart-checkout';
import { CartPoints, Points } from './points';

/**
 * Shows what the cart costs, saves and earns, and the button to the checkout. It stays at the lower edge of the screen,
 * or beside the products in wide windows.
 */
@Component({
  selector: 'qv-cart-bar',
  imports: [CartUnreachable, FILTERS],
  templateUrl: './cart-bar.html',
  styleUrl: './cart-bar.scss',
})
export class CartBar {
  private readonly chosen = inject(ChosenArea);
  private readonly points = inject(CartPoints);
  protected readonly cart = inject(Cart);
  protected readonly checkout = inject(CartCheckout);
  protected readonly config = inject(Config);
  private readonly credit = inject(Credit);
  protected readonly edit = inject(OrderEdit);
  protected readonly loyalty = inject(Loyalty);
  protected readonly orders = inject(Orders);
  protected readonly sync = inject(CartSync);
  protected readonly user = inject(User);
  readonly goToClub = output();

  /** The points that the cart earns. After a tap on "+", they change a moment later than the price. */
  protected earned?: Points;
  private earningSum = 0;
  /**
   * The price that a screen reader announces. It changes later than the visible price. Otherwise each tap on "+" would
   * interrupt the announcement.
   */
  protected settledPrice?: number;

  constructor() {
    const [events, destroyed] = [inject(Events), inject(DestroyRef)];
    const refresh = () => void this.refresh();
    events.on('cart.update.complete', refresh, destroyed);
    events.on('cart.change', refresh, destroyed);
    refresh();
    // Loads the remaining credit again, because colleagues may have placed orders on the same credit.
    if (this.user.isCreditCustomer) void this.user.refresh();
  }

  private async refresh(): Promise<void> {
    this.earningSum = this.cart.total.finalPriceForView;
    this.earned = await this.points.pointsFor(roundCurrency(this.price));
    this.settledPrice = this.price;
  }

  protected get club() {
    const driver = this.config.retailer?.loyaltyClubDriver;
    return driver?.isActive ? driver : undefined;
  }

  protected get isMember(): boolean {
    return !!this.user.settings.loyaltyClubCardId;
  }

  protected get price(): number {
    return priceWithFee(this.cart);
  }

  /**
   * Returns the sum of one kind of savings. A new order is placed without the products that are out of stock, so they
   * don't count.
   */
  protected sumSavings(
    gifts: 'totalGiftsForView' | 'totalClubsGiftsForView' | 'totalSimulateClubsGiftsForView',
  ): number {
    const { cart } = this;
    const lines = cart.getLines().filter(line => !isFee(line) && (cart.editOrderId || !line.isProductOutOfStock));
    return lines.reduce((sum, line) => sum + line[gifts], 0);
  }

  protected get remainingCredit(): number {
    return this.credit.remaining ?? 0;
  }

  /** Whether the price on the button exceeds the remaining credit. */
  protected get isBeyondCredit(): boolean {
    return roundCurrency(this.price - this.remainingCredit) > 0;
  }

  protected get includedFeeText(): string | undefined {
    return includedFeeKey(this.config, this.chosen, this.cart);
  }

  /** Returns the text about the cashback that the club gives for this cart, or would give to a member. */
  protected get cashbackText(): string {
    const { clientConfig } = this.club ?? {};
    if (!clientConfig?.showCashbackLabel) return '';
    const { customerSavingLabel = '', customerCouldSaveLabel = '' } = clientConfig.text ?? {};
    return getCashbackLabel(this.isMember ? customerSavingLabel : customerCouldSaveLabel, this.earningSum);
  }

  protected get canChangeSlot(): boolean {
    const { orderInEdit } = this.orders;
    return !!orderInEdit && checkCanUpdateTimeSlot(orderInEdit);
  }

  protected get isPickup(): boolean {
    return this.orders.orderInEdit?.branchDeliveryTypeId === DELIVERY_TYPES.PICKUP;
  }

  /**
   * Opens the dialog for changing the slot. If the shopper has typed a coupon code, adds the coupon first, and opens no
   * dialog if that fails.
   */
  protected readonly editTimeSlot = task(async () => {
    if (!(await this.checkout.addPendingCoupon())) return;
    quietly(this.orders.openEditOrderDialog('TIMESLOT', false, this.orders.orderInEdit?.id));
  });
}
