import { NgTemplateOutlet } from '@angular/common';
import { Component, DestroyRef, OnInit, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CardNumber } from '../../../account/payment-methods/card-number';
import { ChosenArea } from '../../../areas/chosen-area';
import { User } from '../../../account/user';
import { Cart } from '../../../cart/cart';
import type { EbtEligible, RemainingPayment } from '../../../cart/ebt';
import { orderTotal } from '../../../cart/order-total';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { Events } from '../../../frame/events';
import { roundCurrency } from '../../../frame/filters/currency';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { prepareRemoval } from '../../../frame/widgets/move-up';
import { Orders } from '../../../orders/orders';
import type { Order } from '../../../orders/types';
import type { ValidationResult } from '../../../checkout/types';
import { calculateEBTAmounts, ebtEligibleOf, recalculate, stampsForPrice } from '../../ebt-amounts';
import { EBT_AMOUNTS, ebtBranchSettings, ebtProblems } from '../../ebt-branch-settings';
import { AmountField } from '../../fields/amount-field';
import { StoredCards } from '../../stored-cards';
import type { EbtEntered, PaymentDetails } from '../../types';
import { preselectStored } from '../default-choice';
import { showWeightDebitDialog } from '../../weight-debit';
import { Missing } from '../missing';

/**
 * Shows the shopper's EBT card. The shopper enters how much of the order food stamps and cash benefits pay. While an
 * order is being edited, they only tick which of the two pay.
 */
@Component({
  selector: 'ebt-payment',
  imports: [AmountField, CardNumber, FILTERS, FormsModule, Missing, NgTemplateOutlet, QvIcon],
  templateUrl: './ebt-payment.html',
  styleUrl: './ebt-payment.scss',
})
export class EbtPayment implements OnInit {
  private readonly chosen = inject(ChosenArea);
  private readonly cart = inject(Cart);
  protected readonly design = inject(MDesign);
  protected readonly showWeightDebitDialog = showWeightDebitDialog;
  private readonly stored = inject(StoredCards);
  private readonly user = inject(User).settings;

  readonly details = input.required<PaymentDetails>();
  /** The placed order, if the shopper pays for a change of it. They pay only what it costs more than before. */
  readonly order = input<Order>();
  /** Why the shopper can't continue to the next step. */
  readonly problem = input<ValidationResult>();

  protected readonly allowed = ebtBranchSettings(inject(Config), this.chosen);
  private readonly orders = inject(Orders);
  /** How much more than before the EBT card may pay for the order being edited. */
  protected readonly remainingEbtPayment = this.calculateRemainingEbtPayment();
  protected readonly useEbtBalance = { useSnap: false, useCash: false };
  protected cartEBTEligibleData!: EbtEligible;
  protected problems: ReturnType<typeof ebtProblems> = {};
  protected remaining = 0;
  protected isBusy = false;
  protected readonly AMOUNTS = EBT_AMOUNTS;

  constructor() {
    inject(Events).on('cart.totalCalculated', () => this.updateLimitsAndRemaining(), inject(DestroyRef));
  }

  ngOnInit(): void {
    // The amounts may still be set from an earlier visit to this step. If so, ticks the boxes again, because otherwise
    // the amounts would be charged unnoticed.
    this.useEbtBalance.useSnap = !!this.ebt.fsAmount;
    this.useEbtBalance.useCash = !!this.ebt.cbAmount;
    this.updateLimitsAndRemaining();
  }

  /** The order if the shopper has edited it in the cart. Undefined if the store has changed it. */
  protected get orderInEdit(): Order | undefined {
    const order = this.order();
    return order?.id === this.orders.orderInEdit?.id ? order : undefined;
  }

  /**
   * Returns 0 if the card may pay less than before. That is no refund: the card may not have paid for the food that was
   * removed.
   */
  private calculateRemainingEbtPayment(): RemainingPayment['ebt'] {
    const { snap, cash } = this.cart.getRemainingPayment(this.orders.orderInEdit).ebt;
    return { snap: Math.max(0, snap), cash: Math.max(0, cash) };
  }

  protected get ebt(): EbtEntered {
    return (this.details().ebt ??= {});
  }

  protected onEBTAmountChange(change: EbtEntered): void {
    Object.assign(this.ebt, change);
    this.updateLimitsAndRemaining();
  }

  /**
   * Sets the amounts after the shopper has ticked or unticked a box. Only the increase in the price of the order being
   * edited is due. Food stamps, if ticked, pay as much of it as they may. Cash benefits, if ticked, pay as much of the
   * rest as they may.
   */
  protected setAmountsFromCheckboxes(): void {
    const { useSnap, useCash } = this.useEbtBalance;
    const { total, ebt } = this.cart.getRemainingPayment(this.orderInEdit);
    const limitAmount = (amount: number, most: number) => Math.max(0, roundCurrency(Math.min(amount, most)));
    const byStamps = useSnap ? limitAmount(ebt.snap, total) : 0;
    const cbAmount = useCash ? limitAmount(ebt.cash - byStamps, total - byStamps) : 0;
    this.onEBTAmountChange({ fsAmount: stampsForPrice(byStamps, this.cartEBTEligibleData), cbAmount });
  }

  protected async addEBTCard(): Promise<void> {
    this.isBusy = true;
    try {
      await this.stored.addEBTCard();
      prepareRemoval();
      preselectStored(this.details(), this.user);
    } finally {
      this.isBusy = false;
    }
  }

  protected async removeCard(id: number): Promise<void> {
    const isSure = await this.design.confirm({ content: 'Are you sure?', ok: 'Remove card', cancel: 'Cancel' });
    if (!isSure) return;
    await this.stored.removeCard(id);
    prepareRemoval();
    preselectStored(this.details(), this.user);
  }

  /**
   * Calculates the limits, the problems and the remaining amount, after the cart or an entry has changed. Entered
   * amounts that are too high stay as they are.
   */
  private updateLimitsAndRemaining(): void {
    const { cart, ebt } = this;
    const order = this.order();
    this.cartEBTEligibleData = recalculate(ebt, ebtEligibleOf(cart, this.orders, order));
    this.problems = ebtProblems(ebt, this.cartEBTEligibleData);
    const { amountWithTax, taxSaved } = calculateEBTAmounts(ebt, this.cartEBTEligibleData).total;
    const total = order && !this.orderInEdit ? order.totalAmount! : orderTotal(cart.total);
    const before = order?.initialCheckoutCharge ?? 0;
    const remaining = roundCurrency(total - before - amountWithTax - taxSaved);
    // For a new order, a negative amount is shown as 0, because a message beside the field says that the entry is too
    // high. For a change of an order, it is a refund.
    this.remaining = order ? remaining : Math.max(remaining, 0);
  }
}
