import { Injectable } from '@angular/core';
import { CHECKOUT_METHODS, CheckoutMethod } from '../areas/enums';
import { ReceiptTypeId, SubstitutePreference } from './enums';
import type { PaymentDetails } from '../payments/types';
import type { AddressDetails, MobilePhone, TimesDetails } from './types';

const { DELIVERY, PICK_AND_GO } = CHECKOUT_METHODS.VALUES;

/**
 * The cart, area and account for which an unfinished order was prepared. If they have changed when the shopper comes
 * back to the checkout, `DraftOrigin` drops what no longer applies.
 */
export interface MadeFrom {
  cartId?: number;
  /** The shopper's area, and whether the shop is in express mode. */
  place: string;
  /** Name, address and phones from the shopper's account. Undefined if the account isn't loaded. */
  home?: string;
  /** The stored cards and payment accounts, and the loyalty points that the shopper has redeemed. */
  money?: string;
  at: number;
}

/**
 * What the shopper has entered in the checkout so far. Each step fills in its part, and the request that places the
 * order is made from all of them. Stays in memory, so that the shopper can leave the checkout and come back.
 */
@Injectable({ providedIn: 'root' })
export class OrderDraft {
  method?: CheckoutMethod;
  receiptOption?: ReceiptTypeId;
  substitutePreference?: SubstitutePreference;
  leaveByTheDoor?: boolean;
  /** The screen of the step where the checkout continues when the shopper comes back. */
  state?: string;
  addressDetails?: AddressDetails;
  /** The recipient's mobile phone, as entered so far. */
  mobilePhone?: MobilePhone;
  timesDetails?: TimesDetails;
  paymentDetails?: PaymentDetails;
  /** Set when the shopper leaves the checkout. */
  madeFrom?: MadeFrom;

  /** Whether the order is brought to the shopper, which includes pick-and-go orders. */
  get isDelivery(): boolean {
    return this.method === DELIVERY || this.method === PICK_AND_GO;
  }

  get isPickAndGo(): boolean {
    return this.method === PICK_AND_GO;
  }

  /** Clears all fields, and then sets the given ones. */
  reset(known: Partial<OrderDraft> = {}): void {
    for (const field of Object.keys(this)) Reflect.deleteProperty(this, field);
    Object.assign(this, known);
  }
}
