import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import type { CartMetaData } from '../../cart/types';
import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import { OrderDraft } from '../order-draft';
import type { TimesDetails } from '../types';
import type { OrderRequest } from './types';

const KEY = 'latestCheckoutData';

interface SentOrder extends OrderRequest {
  /** Missing until the order is placed. */
  orderId?: number;
  isDelivery: boolean;
  /** The campaign that led the shopper to the shop, for analytics. */
  campaign?: CartMetaData;
  /** This and `total` aren't stored on the device, so they are missing after a reload. */
  timesDetails?: TimesDetails;
  total?: number;
}

/** Remembers the last order that this device has sent, for the confirmation screen and for the shopper's account. */
@Injectable({ providedIn: 'root' })
export class LatestOrder {
  private readonly cart = inject(Cart);
  private readonly draft = inject(OrderDraft);
  private last?: SentOrder;

  /**
   * Stores an order that is about to be sent, because the page may reload before the response arrives. Leaves out the
   * security codes and tokens of the payments, because they could be used for another payment.
   */
  storeRequest(request: OrderRequest, total: number): void {
    const { cartMetaData: campaign } = this.cart;
    const { isDelivery, timesDetails } = this.draft;
    const payments = request.payments.map(payment => ({ ...payment, cvv: undefined, token: undefined }));
    this.store({ ...request, payments, isDelivery, campaign, timesDetails, total });
  }

  /** Adds the id to the stored order once its cart has been ordered, unless another tab has already done so. */
  addOrderId(orderId: number, cartId?: number): void {
    const sent = this.storedOrders.find(each => !each.orderId && each.cartId === cartId);
    if (sent && !this.find(orderId)) this.store({ ...sent, orderId });
  }

  /** Returns the order with this id if it is the last one that was sent by this tab, or by any tab on this device. */
  find(orderId: number): SentOrder | undefined {
    return this.storedOrders.find(each => each.orderId === orderId);
  }

  /** Removes the stored order, which contains the shopper's name, phone number and address. */
  forget(): void {
    this.last = undefined;
    onDevice.removeItem(KEY);
  }

  private get storedOrders(): SentOrder[] {
    return [this.last, tryParseJson<SentOrder | null>(onDevice.getItem(KEY), null)].filter(each => !!each);
  }

  private store(order: SentOrder): void {
    this.last = order;
    onDevice.setItem(KEY, JSON.stringify({ ...order, timesDetails: undefined, total: undefined }));
  }
}
