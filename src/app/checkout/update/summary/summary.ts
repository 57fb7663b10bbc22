import { Component, DestroyRef, inject } from '@angular/core';
import { DELIVERY_TYPES } from '../../../areas/enums';
import { User } from '../../../account/user';
import { Cart } from '../../../cart/cart';
import type { CartTotals } from '../../../cart/types';
import { Config } from '../../../frame/config/config';
import { Events } from '../../../frame/events';
import { currency } from '../../../frame/filters/currency';
import { FILTERS } from '../../../frame/filters/filters';
import { translate } from '../../../frame/filters/translate';
import { Root } from '../../../frame/root';
import { Orders } from '../../../orders/orders';
import { costOf, dueOf } from '../../payments/bill';
import { calculateEBTAmounts, ebtEligibleOf, fitEntered } from '../../payments/ebt-amounts';
import { PAYMENT_METHODS } from '../../payments/methods';
import { OrderSums } from '../../summary/order-sums';
import { type Row, type Sums, costRows, methodsText, paymentRows, savingRows, toPay } from '../../summary/rows';
import { SummaryRows, SummaryTotal } from '../../summary/summary-rows';
import { UpdateOrderCtrl } from '../update';
import { orderTotals } from './order-totals';
import { UpdateSubmission } from './update-submission';

/** The step that shows what the changed order costs, what of it is paid, and pays the rest. */
@Component({
  selector: 'qv-update-summary',
  imports: [FILTERS, SummaryRows, SummaryTotal],
  templateUrl: './summary.html',
  styleUrls: ['../../summary/rows.scss', '../../summary/summary.scss'],
})
export class UpdateOrderSummaryCtrl {
  private readonly cart = inject(Cart);
  protected readonly config = inject(Config);
  protected readonly frame = inject(UpdateOrderCtrl);
  private readonly orders = inject(Orders);
  protected readonly root = inject(Root);
  private readonly orderSums = inject(OrderSums);
  protected readonly user = inject(User);

  protected readonly costRows = costRows;
  protected readonly savingRows = savingRows;
  protected readonly toPay = toPay;
  /** Of an order that isn't in the cart. */
  private readonly approved =
    this.frame.isEdit || !this.frame.order
      ? undefined
      : orderTotals(this.frame.order, !!this.config.retailer!.isRegularPriceWithTax);

  constructor() {
    const { frame } = this;
    const { paymentDetails: details } = frame;
    if (!details) {
      void frame.goToStep('payment');
      return;
    }
    if (!frame.checkOrder()) return;
    this.fitEbt();
    inject(Events).on('cart.update.complete', () => this.fitEbt(), inject(DestroyRef));
    const submission = new UpdateSubmission(frame, () => toPay(this.sums));
    const isChosen = details.paymentMethod !== PAYMENT_METHODS.NAMES.CUSTOMER_CREDIT;
    const back = isChosen ? () => frame.goToStep('payment') : frame.exit;
    Object.assign(frame, { forward: () => submission.submit(), back });
  }

  /** An EBT card pays no more than it may pay of the order as it is now. */
  private fitEbt(): void {
    const { order, paymentDetails: details } = this.frame;
    if (!order || details?.paymentMethod !== PAYMENT_METHODS.NAMES.EBT) return;
    const eligible = ebtEligibleOf(this.cart, this.orders, order);
    fitEntered((details.ebt ??= {}), eligible, costOf(this.total).total - this.before);
    this.frame.ebtCalculatedAmounts = calculateEBTAmounts(details.ebt, eligible);
  }

  /** What the order was to cost. */
  private get before(): number {
    return this.frame.order?.initialCheckoutCharge ?? 0;
  }

  /** Only what it costs more is paid. */
  protected get charged(): Sums {
    const { before, sums } = this;
    return { ...sums, bill: { ...sums.bill, total: sums.bill.total - before } };
  }

  protected get chargeRows(): Row[] {
    const { before, charged } = this;
    return [
      { label: translate('Payment method'), amount: methodsText(charged.payment?.paymentMethod) },
      ...(charged.ebt ? paymentRows(charged) : []),
      { label: translate('Previously charged'), amount: currency(before) },
      { label: translate('Remaining balance'), amount: currency(dueOf(charged.bill)) },
    ];
  }

  protected get sums(): Sums {
    const { frame, total } = this;
    const { ebtCalculatedAmounts: ebt, isRememberCreditCardsMode: isRememberCardsMode, order, paymentDetails } = frame;
    const bill = { ...costOf(total), taxSaved: ebt?.total.taxSaved, deposit: ebt?.total.deposit };
    const isDelivery = order?.branchDeliveryTypeId !== DELIVERY_TYPES.PICKUP;
    return this.orderSums.of({ total, bill, payment: paymentDetails, ebt, isDelivery, isRememberCardsMode });
  }

  private get total(): CartTotals {
    return this.approved ?? this.cart.total;
  }
}
