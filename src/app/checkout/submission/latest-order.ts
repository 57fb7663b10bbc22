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
  /** Once it is one. */
  orderId?: number;
  isDelivery: boolean;
  /** What led to it. */
  campaign?: CartMetaData;
  /** Both only until the app is loaded anew. */
  timesDetails?: TimesDetails;
  total?: number;
}

/** The order that this device has last sent, for the screen that confirms it and for the shopper's record. */
@Injectable({ providedIn: 'root' })
export class LatestOrder {
  private readonly cart = inject(Cart);
  private readonly draft = inject(OrderDraft);
  private last?: SentOrder;

  /** It is about to leave, without what could pay again. The page may be loaded anew before there is an answer. */
  note(request: OrderRequest, total: number): void {
    const { cartMetaData: campaign } = this.cart;
    const { isDelivery, timesDetails } = this.draft;
    const payments = request.payments.map(payment => ({ ...payment, cvv: undefined, token: undefined }));
    this.store({ ...request, payments, isDelivery, campaign, timesDetails, total });
  }

  /** The cart has become that order. Another tab may have kept it already, and told analytics of it. */
  keep(orderId: number, cartId?: number): void {
    const sent = this.known.find(each => !each.orderId && each.cartId === cartId);
    if (sent && !this.find(orderId)) this.store({ ...sent, orderId });
  }

  /** Nothing of any other order. */
  find(orderId: number): SentOrder | undefined {
    return this.known.find(each => each.orderId === orderId);
  }

  /** It tells the shopper's name, phone and address. */
  forget(): void {
    this.last = undefined;
    onDevice.removeItem(KEY);
  }

  private get known(): SentOrder[] {
    return [this.last, tryParseJson<SentOrder | null>(onDevice.getItem(KEY), null)].filter(each => !!each);
  }

  private store(order: SentOrder): void {
    this.last = order;
    onDevice.setItem(KEY, JSON.stringify({ ...order, timesDetails: undefined, total: undefined }));
  }
}
