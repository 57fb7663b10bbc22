import { Injectable } from '@angular/core';
import { CHECKOUT_METHODS, CheckoutMethod } from '../areas/enums';
import { ReceiptTypeId, SubstitutePreference } from './enums';
import type { PaymentDetails } from '../payments/types';
import type { AddressDetails, MobilePhone, TimesDetails } from './types';

const { DELIVERY, PICK_AND_GO } = CHECKOUT_METHODS.VALUES;

/** On what an order depends without asking the shopper for it. */
export interface MadeFrom {
  cartId?: number;
  /** The shopper's area, and whether the shop is in express mode. */
  place: string;
  /** The shopper's own name, address and phones, as far as their record is known. */
  home?: string;
  /** Their cards and accounts, and the points that are set aside. */
  money?: string;
  at: number;
}

/**
 * What the shopper has said so far of an order that isn't placed yet: the steps of the checkout fill it, and the order is
 * made of it. It stays while the app runs, so that the shopper can leave the checkout and come back.
 */
@Injectable({ providedIn: 'root' })
export class OrderDraft {
  method?: CheckoutMethod;
  receiptOption?: ReceiptTypeId;
  substitutePreference?: SubstitutePreference;
  leaveByTheDoor?: boolean;
  /** The step last shown: where the checkout goes on. */
  state?: string;
  addressDetails?: AddressDetails;
  /** The recipient's, as it is being given. */
  mobilePhone?: MobilePhone;
  timesDetails?: TimesDetails;
  paymentDetails?: PaymentDetails;
  /** What all that was made from, once the shopper has left the checkout. */
  madeFrom?: MadeFrom;

  /** Somebody brings the order. */
  get isDelivery(): boolean {
    return this.method === DELIVERY || this.method === PICK_AND_GO;
  }

  get isPickAndGo(): boolean {
    return this.method === PICK_AND_GO;
  }

  /** Another order, of which only that is known. */
  begin(known: Partial<OrderDraft> = {}): void {
    for (const field of Object.keys(this)) Reflect.deleteProperty(this, field);
    Object.assign(this, known);
  }
}
