import { Component, ElementRef, inject, input } from '@angular/core';
import { User } from '../../account/user';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { ignoreQuickTaps } from '../../frame/dialogs/second-tap';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';
import { translate } from '../../frame/filters/translate';
import { task } from '../../frame/task';
import { traitsOf } from '../../payments/methods';
import { expectedTotal } from '../amounts';
import { CartSwap } from '../edit/cart-swap';
import { partPayments } from '../part-payments';
import { isDelivery, slotText } from '../slot-text';
import type { Order } from '../types';

const CALL_CUSTOMER = 1;

/** Asks whether to cancel an order. After that, tells what happens to the payments. */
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
  /** Cancels the order at the back end. */
  readonly cancel = input.required<() => Promise<void>>();
  protected orderCancelled = false;
  protected readonly slotText = slotText;
  protected readonly parts = partPayments;
  protected readonly total = expectedTotal;

  protected readonly cancelOrder = task(async () => {
    await this.cancel()();
    this.orderCancelled = true;
    // The button that closes the dialog is now where the shopper has just tapped. A second tap would close the dialog
    // before they have read it.
    ignoreQuickTaps();
    // The tapped button disappears. Moves the focus to the dialog, so that screen readers read the new text.
    this.element.closest<HTMLElement>('[role=dialog]')?.focus();
    // If this was the order being edited, ends the edit. What the shopper adds from now on is for another order.
    void this.carts.endEditOf(this.order().id, 'tooLate');
    // Updates the credit and the points that the order had used.
    void this.user.refresh();
  });

  protected get heading(): string {
    return this.orderCancelled ? translate('Your order was cancelled') : translate('Cancel order', '?');
  }

  protected get deliveryOrPickup(): string {
    return translate(isDelivery(this.order()) ? 'Delivery' : 'Pickup');
  }

  /**
   * The payment by card, which is shown with the last digits of the card. Undefined if the shopper pays in another way.
   */
  protected get card() {
    const { mainPayment } = this.order().paymentData ?? {};
    const isCard = mainPayment?.paymentMethodId !== CALL_CUSTOMER && mainPayment?.lastFourDigits;
    return isCard ? mainPayment : undefined;
  }

  /** What is refunded to an EBT card, and the balances of the card after that. */
  protected get ebtRefundsAndBalances() {
    const { ebtPayment, ebtSNAPPayment, ebtCashPayment } = this.order().paymentData ?? {};
    const { fsBalanceUpdated, cbBalanceUpdated } = this.order().additionalData?.ebtBalance ?? {};
    return [
      { label: 'cancel_order_ebt_snap_refund', value: ebtPayment && ebtSNAPPayment?.initialAmount },
      { label: 'cancel_order_ebt_cash_refund', value: ebtPayment && ebtCashPayment?.initialAmount },
      { label: 'cancel_order_updated_snap_balance', value: fsBalanceUpdated },
      { label: 'cancel_order_updated_cash_balance', value: cbBalanceUpdated },
    ].filter(({ value }) => typeof value === 'number');
  }

  /** Whether the shopper has paid by a wallet. If not, the dialog says that they won't be charged. */
  protected get isPaidByWallet(): boolean {
    return !!traitsOf(this.order().paymentData?.mainPayment?.paymentMethodId).wallet;
  }

  protected get confirmation(): string {
    const { email } = this.user.settings;
    return email ? translate('A confirmation email was sent to {email}').replace('{email}', () => email) : '';
  }
}
