import { Component, DestroyRef, OnInit, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { User } from '../../account/user';
import { QvDeliveryTimesService } from '../../areas/delivery-times';
import { DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../../areas/enums';
import { isOutage } from '../../frame/api/outage';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { getTranslatedFullDateTime } from '../../frame/filters/dates';
import { FILTERS } from '../../frame/filters/filters';
import { quietly } from '../../frame/quietly';
import { roundNumber } from '../../frame/round-number';
import { createScreenReplacer } from '../../frame/routing/giving-way';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { calculateLastUpdateOrderDateTime, checkCanUpdateTimeSlot } from '../../orders/edit/edit-policy';
import { ORDER_STATUSES } from '../../orders/enums';
import { Orders } from '../../orders/orders';
import { slotText } from '../../orders/slot-text';
import type { Order } from '../../orders/types';
import { OrderTime } from '../order-time/order-time';
import { Outcome, thankYouText } from '../outcome';
import { LatestOrder } from '../submission/latest-order';

const { CANCELLED, DELIVERED } = ORDER_STATUSES;

declare module '../../frame/events' {
  interface AppEvents {
    /** The placed order, for providers that measure the success of their recommendations. */
    finalCheckout: {
      orderId: number;
      total: number;
      items: { productId?: number; quantity: number; unitPrice: number }[];
      /** The source of the campaign that led the shopper to the shop (`utm_source`), or "internal". */
      sourceType: string;
      sourceValue?: string;
    };
  }
}

/** The screen that confirms a placed order. */
@Component({
  selector: 'checkout-finish',
  imports: [FILTERS, LoadFailed, OrderTime, Outcome],
  templateUrl: './finish.html',
  styles: `
    .number b {
      font-size: var(--size-l);
      font-variant-numeric: tabular-nums;
    }
  `,
})
export class CheckoutFinishCtrl implements OnInit {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly destroyRef = inject(DestroyRef);
  private readonly events = inject(Events);
  private readonly giveWay = createScreenReplacer('app.home');
  private readonly orders = inject(Orders);
  private readonly params = inject(UIRouterGlobals).params;
  private readonly times = inject(QvDeliveryTimesService);
  protected readonly user = inject(User).settings;
  protected readonly thanksFor = thankYouText;

  protected readonly orderId = Number(this.params['order']);
  /** The order as this device has sent it. Undefined if it isn't stored here, for example if another device sent it. */
  protected readonly latest = inject(LatestOrder).find(this.orderId);
  protected isDelivery = !!this.latest?.isDelivery;
  protected readonly isPickAndGo = !!this.latest?.barcode;
  /** Whether the order is known to exist. Its id comes from the URL, which may contain any number. */
  protected isPlaced = !!this.latest;
  protected hasFailed = false;
  /** The club's message for shoppers who have paid with its card. */
  protected readonly postCheckout =
    this.params['isCreditCardLoyalty'] === 'true'
      ? this.config.retailer!.loyaltyClubDriver?.clientConfig?.text?.postCheckout
      : undefined;
  /** Until when the shopper can move the order to another slot. */
  private last?: Date | null;
  /** The order from the back end. Only set if its time isn't known on this device, or has changed. */
  private order?: Order;

  ngOnInit(): void {
    this.events.on('orderCanceled', id => id === this.orderId && void this.giveWay(), this.destroyRef);
    void this.start();
  }

  protected async start(): Promise<void> {
    this.hasFailed = false;
    const order = this.orders.getOrderDetails(this.orderId, { fireAndForgot: true });
    if (this.isPlaced) quietly(order.then(found => this.showAndReportOrder(found)));
    else {
      try {
        const found = await order;
        // If the response was lost, the app may find the order only days later. If it has been delivered or cancelled
        // by then, it needs no confirmation.
        if (found.statusId === DELIVERED || found.statusId === CANCELLED) return void this.giveWay();
        this.showAndReportOrder(found);
      } catch (failure) {
        if (isOutage(failure)) this.hasFailed = true;
        else void this.giveWay();
        return;
      }
      if (this.destroyRef.destroyed) return;
      this.isPlaced = true;
    }
    const markup = this.config.retailer!.settings.afterOrderFinishedText;
    if (markup?.trim()) setTimeout(() => void this.design.alert({ markup, buttonText: 'OK' }), 100);
  }

  protected get lastTimeUpdate(): string {
    return this.last ? getTranslatedFullDateTime(this.last) : '';
  }

  protected get slot(): string {
    return this.order ? slotText(this.order) : '';
  }

  protected get deliveryTypeText(): 'delivery' | 'pickup' {
    return this.isDelivery ? 'delivery' : 'pickup';
  }

  private showAndReportOrder(order: Order): void {
    const { timesDetails } = this.latest ?? {};
    if (!order?.id) return;
    if (order.statusId === CANCELLED) return void this.giveWay();
    const isRegular = Number(order.deliveryTimeTypeId) === DELIVERY_TIMES_TYPES.REGULAR;
    const chosen = timesDetails?.deliveryTime?.newFrom;
    // Only a regular slot has a fixed start. For any other delivery, a different start doesn't mean that the order was
    // moved.
    const isMoved = isRegular && !!chosen && Date.parse(chosen) !== Date.parse(order.shippingTimeFrom ?? chosen);
    if (!timesDetails || isMoved) {
      this.isDelivery = order.branchDeliveryTypeId !== DELIVERY_TYPES.PICKUP;
      this.order = order;
    }
    this.reportPurchase(order);
    const last = calculateLastUpdateOrderDateTime(order.shippingTimeFrom);
    // Compare with the shop's time, because the device may be in another time zone.
    if (checkCanUpdateTimeSlot(order) && last! > this.times.now()) this.last = last;
  }

  private reportPurchase({ lines = [] }: Order): void {
    const { campaign, total: sum = 0 } = this.latest ?? {};
    const total = roundNumber(sum);
    if (!(total > 0)) return;
    // Don't report the purchase again if the shopper returns to this screen.
    this.latest!.total = undefined;
    const items = lines.flatMap(({ product, productId, quantity = 0 }) => {
      const price = product?.branch?.regularPrice;
      // Weighed products are reported in grams.
      const grams = product?.isWeighable ? 1000 : 1;
      return price ? { productId, quantity: Math.round(quantity * grams), unitPrice: price / grams } : [];
    });
    const { utm_source: source, utm_campaign_id: id } = campaign ?? {};
    const [sourceType, sourceValue] = source ? [source, id] : ['internal', 'FinalCheckOut'];
    this.events.emit('finalCheckout', { orderId: this.orderId, total, items, sourceType, sourceValue });
  }
}
