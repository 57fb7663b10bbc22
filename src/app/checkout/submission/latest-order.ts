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
  isDelivery: boolean;
  /** What led to it. */
  campaign?: CartMetaData;
  /** Both only until the app is loaded anew. */
  timesDetails?: TimesDetails;
  total?: number;
}

interface KeptOrder extends SentOrder {
  orderId: number;
}

/** The order that was last placed on this device, for the screen that confirms it. */
@Injectable({ providedIn: 'root' })
export class LatestOrder {
  private readonly cart = inject(Cart);
  private readonly draft = inject(OrderDraft);
  private sent?: SentOrder;
  private last?: KeptOrder;

  /** It is about to leave, without what could pay again. */
  note(request: OrderRequest, total: number): void {
    const { cartMetaData: campaign } = this.cart;
    const { isDelivery, timesDetails } = this.draft;
    const payments = request.payments.map(payment => ({ ...payment, cvv: undefined, token: undefined }));
    this.sent = { ...request, payments, isDelivery, campaign, timesDetails, total };
  }

  /** The cart has become that order. Another tab may have kept it already, and told analytics of it. */
  keep(orderId: number, cartId?: number): void {
    if (!this.sent || this.sent.cartId !== cartId || this.find(orderId)) return;
    this.last = { ...this.sent, orderId };
    this.sent = undefined;
    onDevice.setItem(KEY, JSON.stringify({ ...this.last, timesDetails: undefined, total: undefined }));
  }

  /** Nothing of any other order. */
  find(orderId: number): KeptOrder | undefined {
    const kept = [this.last, tryParseJson<KeptOrder | null>(onDevice.getItem(KEY), null)];
    return kept.find(each => each?.orderId === orderId) ?? undefined;
  }

  /** It tells the shopper's name, phone and address. */
  forget(): void {
    this.last = this.sent = undefined;
    onDevice.removeItem(KEY);
  }
}
