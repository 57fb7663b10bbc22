import { Component, inject, input } from '@angular/core';
import { CardNumber } from '../../../account/payment-methods/card-number';
import { Cart } from '../../../cart/cart';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { roundBalance, roundCurrency } from '../../../frame/filters/currency';
import { FILTERS } from '../../../frame/filters/filters';
import { translate } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import { task } from '../../../frame/task';
import { prepareRemoval } from '../../../frame/widgets/move-up';
import { basicBill } from '../../bill';
import { AmountField } from '../../fields/amount-field';
import { leftToPay } from '../../cashback';
import { PAYMENT_METHODS } from '../../methods';
import { PaymentsService } from '../../payments-service';
import type { PaymentDetails, VoucherAnswer } from '../../types';
import type { ValidationResult } from '../../../checkout/types';
import { Missing } from '../missing';
import { voucherFault, voucherLimit } from '../../voucher';

/** Lets the shopper add a voucher that pays the order, or a part of it. */
@Component({
  selector: 'voucher-payment',
  imports: [AmountField, CardNumber, FILTERS, Missing, QvIcon],
  template: `
    @let voucher = details().tavPlusCard;
    <h3>
      {{ 'Your Tav Plus' | translate }}
      <button type="button" class="icon-button" aria-label="Tav Plus?" (click)="openTavPlusExampleDialog()">
        <qv-icon name="qv-icons-preview-question" />
      </button>
    </h3>
    <div class="card">
      @if (voucher) {
        <div class="line">
          <card-number isLong [digits]="voucher.lastFourDigits" />
          <button type="button" class="button text" (click)="removeVoucher()">
            {{ 'Remove' | translate }}
          </button>
        </div>
        <p class="line">
          <span>{{ 'Balance' | translate }}</span>
          <span class="price">{{ voucher.balance | currency }}</span>
        </p>
        <amount-field inputId="tavPlusAmount" [(amount)]="voucher.amount" [problem]="amountProblem" />
      } @else {
        <button
          id="add_voucher"
          type="button"
          class="button second"
          [attr.aria-busy]="addTavPlusCard.isRunning"
          (click)="addTavPlusCard()"
        >
          {{ 'Add voucher' | translate }}
        </button>
        <missing at="#add_voucher" [problem]="missing()" />
      }
      <p class="line total">
        <b>{{ 'Remaining order balance' | translate }}</b>
        <span class="price">{{ remaining | currency }}</span>
      </p>
    </div>
  `,
  styles: `
    @use '../sections';

    h3 {
      display: flex;
      align-items: center;
      margin: 0;
    }
  `,
})
export class VoucherPayment {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly payments = inject(PaymentsService);
  private readonly phone = inject(Config).retailer?.contactPhone;

  readonly details = input.required<PaymentDetails>();
  /** Why the shopper can't continue to the next step, for example because the voucher is missing. */
  readonly missing = input<ValidationResult>();

  protected get amountProblem(): string | undefined {
    const { amount } = this.details().tavPlusCard ?? {};
    return (amount ?? 0) > voucherLimit(this.details(), basicBill(this.cart.total))
      ? 'Amount exceeded order balance'
      : undefined;
  }

  protected get remaining(): number {
    const left = leftToPay(this.details(), basicBill(this.cart.total));
    return Math.max(0, roundCurrency(left - Math.max(0, this.details().tavPlusCard?.amount ?? 0)));
  }

  protected readonly addTavPlusCard = task(() => this.addVoucher());

  private async addVoucher(typed?: string): Promise<void> {
    const voucher = await this.payments
      .addGiftCard(PAYMENT_METHODS.ID_BY_NAME[this.details().paymentMethod!], typed)
      .catch((error: unknown): VoucherAnswer => ({ error }));
    if (!voucher) return;
    const fault = voucherFault(voucher);
    if (fault) {
      const { text, title, buttonText: ok } = fault;
      // The control characters isolate the phone number, so that its parts keep their order within Hebrew text.
      const help = this.phone && `${translate('Customer service', ':')} \u2068${this.phone}\u2069`;
      const isPressed = await this.design.askYesOrNo({ title, ok, content: help ? [text, help] : text });
      return isPressed && ok === 'TRY AGAIN' ? this.addVoucher(voucher.typed) : undefined;
    }
    const details = this.details();
    const { balance = 0, token, lastFourDigits } = voucher;
    details.tavPlusCard = { balance: roundBalance(balance), token, lastFourDigits, method: details.paymentMethod };
    details.tavPlusCard.amount = voucherLimit(details, basicBill(this.cart.total));
  }

  protected removeVoucher(): void {
    prepareRemoval();
    this.details().tavPlusCard = undefined;
  }

  protected openTavPlusExampleDialog(): void {
    const load = () =>
      import('../../../checkout/tav-plus-example-dialog/tav-plus-example-dialog').then(m => m.TavPlusExampleDialog);
    quietly(this.design.dialog({ load }));
  }
}
