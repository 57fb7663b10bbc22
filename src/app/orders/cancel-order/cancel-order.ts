import { Component, ElementRef, inject, input } from '@angular/core';
import { User } from '../../account/user';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { stopSecondTap } from '../../frame/dialogs/second-tap';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';
import { translate } from '../../frame/filters/translate';
import { task } from '../../frame/task';
import { traitsOf } from '../../payments/methods';
import { expectedTotal } from '../amounts';
import { CartSwap } from '../edit/cart-swap';
import { partPayments } from '../part-payments';
import { isDelivered, slotText } from '../slot-text';
import type { Order } from '../types';

const CALL_CUSTOMER = 1;

/** Asks whether to cancel an order; then says what becomes of the money. */
@Component({
  selector: 'qv-cancel-order',
  imports: [FILTERS, QvDialog],
  templateUrl: './cancel-order.html',
  styleUrl: './cancel-order.scss',
})
export class CancelOrder {
  private readonly carts = inject(CartSwap);
  protected readonly dialog = inject(OpenDialog);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly user = inject(User);
  readonly order = input.required<Order>();
  /** Cancels it on the back end. */
  readonly cancel = input.required<() => Promise<void>>();
  protected orderCancelled = false;
  protected readonly slotText = slotText;
  protected readonly parts = partPayments;
  protected readonly total = expectedTotal;

  protected readonly cancelOrder = task(async () => {
    await this.cancel()();
    this.orderCancelled = true;
    // Where it was pressed, what closes this unread stands now.
    stopSecondTap();
    // The pressed button goes, and what stands here now is to be read.
    this.element.closest<HTMLElement>('[role=dialog]')?.focus();
    // What the shopper puts into the cart from now on is for another order.
    void this.carts.endOf(this.order().id, 'tooLate');
    // So are the credit and the points that it had taken.
    void this.user.refresh();
  });

  protected get heading(): string {
    return this.orderCancelled ? translate('Your order was cancelled') : translate('Cancel order', '?');
  }

  protected get way(): string {
    return translate(isDelivered(this.order()) ? 'Delivery' : 'Pickup');
  }

  /** The card that was charged, if it was one: other ways to pay have no number. */
  protected get card() {
    const { mainPayment } = this.order().paymentData ?? {};
    const isCard = mainPayment?.paymentMethodId !== CALL_CUSTOMER && mainPayment?.lastFourDigits;
    return isCard ? mainPayment : undefined;
  }

  /** What goes back to an EBT card, and its balances after that. */
  protected get ebtAmounts() {
    const { ebtPayment, ebtSNAPPayment, ebtCashPayment } = this.order().paymentData ?? {};
    const { fsBalanceUpdated, cbBalanceUpdated } = this.order().additionalData?.ebtBalance ?? {};
    return [
      { label: 'cancel_order_ebt_snap_refund', value: ebtPayment && ebtSNAPPayment?.initialAmount },
      { label: 'cancel_order_ebt_cash_refund', value: ebtPayment && ebtCashPayment?.initialAmount },
      { label: 'cancel_order_updated_snap_balance', value: fsBalanceUpdated },
      { label: 'cancel_order_updated_cash_balance', value: cbBalanceUpdated },
    ].filter(({ value }) => typeof value === 'number');
  }

  /** Other ways to pay are only charged once the order is packed. */
  protected get isPaidByWallet(): boolean {
    return !!traitsOf(this.order().paymentData?.mainPayment?.paymentMethodId).wallet;
  }

  protected get confirmation(): string {
    const { email } = this.user.settings;
    return email ? translate('A confirmation email was sent to {email}').replace('{email}', () => email) : '';
  }
}
