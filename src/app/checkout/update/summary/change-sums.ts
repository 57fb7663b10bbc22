import { Injectable, inject } from '@angular/core';
import { DELIVERY_TYPES } from '../../../areas/enums';
import { Cart } from '../../../cart/cart';
import { emptyTotals } from '../../../cart/totals';
import type { CartTotals } from '../../../cart/types';
import { Config } from '../../../frame/config/config';
import { roundCurrency } from '../../../frame/filters/currency';
import { Orders } from '../../../orders/orders';
import type { Order } from '../../../orders/types';
import { basicBill, amountDue } from '../../../payments/bill';
import { calculateEBTAmounts, ebtEligibleOf, lowerToLimits } from '../../../payments/ebt-amounts';
import { PAYMENT_METHODS } from '../../../payments/methods';
import { OrderSums } from '../../summary/order-sums';
import { type Sums, totalAfterPoints } from '../../summary/rows';
import { UpdateDraft } from '../update-draft';

/** Calculates what an updated order costs, and what is left to pay for the update. */
@Injectable()
export class ChangeSums {
  private readonly cart = inject(Cart);
  private readonly draft = inject(UpdateDraft);
  private readonly orders = inject(Orders);
  private readonly orderSums = inject(OrderSums);
  /**
   * The totals of an order that the store has changed. Undefined for an order that the shopper has edited in the cart,
   * because the cart has its totals.
   */
  private readonly approved =
    this.draft.isEdit || !this.draft.order
      ? undefined
      : orderTotals(this.draft.order, !!inject(Config).retailer!.isRegularPriceWithTax);

  /**
   * Lowers the amounts entered for the EBT card if they are too high for the order as it is now. Stores in the draft
   * what the card then pays.
   */
  limitEbtAmounts(): void {
    const { draft, eligible } = this;
    if (!eligible) return;
    lowerToLimits((draft.paymentDetails!.ebt ??= {}), eligible, basicBill(this.total).total - this.previousCharge);
    draft.ebtCalculatedAmounts = this.enteredEbt;
  }

  get toPay(): number {
    return totalAfterPoints(this.all);
  }

  get all(): Sums {
    const { draft, total } = this;
    const { isRememberCreditCardsMode: isRememberCardsMode, order, paymentDetails } = draft;
    // The summary stores in the draft what the EBT card pays. In the payment step before it, the entered amounts count.
    const ebt = draft.ebtCalculatedAmounts ?? this.enteredEbt;
    const bill = { ...basicBill(total), taxSaved: ebt?.total.taxSaved, deposit: ebt?.total.deposit };
    const isDelivery = order?.branchDeliveryTypeId !== DELIVERY_TYPES.PICKUP;
    return this.orderSums.completeSums({ total, bill, payment: paymentDetails, ebt, isDelivery, isRememberCardsMode });
  }

  /** The sums of what has to be paid now: only the difference from what has been charged before. */
  get charged(): Sums {
    const { all, previousCharge } = this;
    return { ...all, bill: { ...all.bill, total: all.bill.total - previousCharge } };
  }

  get amountDue(): number {
    return amountDue(this.charged.bill);
  }

  /** What has been charged for the order so far. */
  get previousCharge(): number {
    return this.draft.order?.initialCheckoutCharge ?? 0;
  }

  /** How much an EBT card may pay, if the shopper has chosen to pay with one. */
  private get eligible() {
    const { order, paymentDetails } = this.draft;
    const isByEbt = paymentDetails?.paymentMethod === PAYMENT_METHODS.NAMES.EBT;
    return order && isByEbt ? ebtEligibleOf(this.cart, this.orders, order) : undefined;
  }

  private get enteredEbt() {
    const { draft, eligible } = this;
    return eligible && calculateEBTAmounts(draft.paymentDetails!.ebt, eligible);
  }

  private get total(): CartTotals {
    return this.approved ?? this.cart.total;
  }
}

/**
 * Returns the totals of a placed order in the form of a cart's totals. They include the fees, which are lines of the
 * order.
 */
function orderTotals({ lines = [], totalAmount = 0 }: Order, isRegularPriceWithTax: boolean): CartTotals {
  const goods = lines.reduce((sum, { totalPrice = 0, taxAmount = 0 }) => {
    return sum + (isRegularPriceWithTax ? totalPrice / (1 + taxAmount) : totalPrice);
  }, 0);
  const finalPriceWithoutTax = roundCurrency(goods);
  const tax = roundCurrency(totalAmount - finalPriceWithoutTax);
  return { ...emptyTotals(), calculating: false, finalPriceWithTax: totalAmount, finalPriceWithoutTax, tax };
}
