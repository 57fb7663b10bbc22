import { Injectable, inject } from '@angular/core';
import { tryParseJson } from '../../frame/json';
import { OrderDraft } from '../order-draft';
import type { TimesDetails } from '../types';
import type { OrderRequest } from './types';

const KEY = 'latestCheckoutData';

export interface KeptOrder extends OrderRequest {
  orderId: number;
  isDelivery: boolean;
  /** Both only until the app is loaded anew. */
  timesDetails?: TimesDetails;
  total?: number;
}

/** The order that was last placed on this device, for the screen that confirms it. */
@Injectable({ providedIn: 'root' })
export class LatestOrder {
  private readonly draft = inject(OrderDraft);
  private last?: KeptOrder;

  /** Without what could pay again. */
  keep(request: OrderRequest, orderId: number, total: number): void {
    const { isDelivery, timesDetails } = this.draft;
    const payments = request.payments.map(payment => ({ ...payment, cvv: undefined, token: undefined }));
    const kept: KeptOrder = { ...request, payments, orderId, isDelivery };
    this.last = { ...kept, timesDetails, total };
    try {
      localStorage.setItem(KEY, JSON.stringify(kept));
    } catch {
      // The device is full; the order stands.
    }
  }

  /** Nothing of any other order. */
  find(orderId: number): KeptOrder | undefined {
    const kept = [this.last, tryParseJson<KeptOrder | null>(localStorage.getItem(KEY), null)];
    return kept.find(each => each?.orderId === orderId) ?? undefined;
  }

  /** It tells the shopper's name, phone and address. */
  forget(): void {
    this.last = undefined;
    localStorage.removeItem(KEY);
  }
}
