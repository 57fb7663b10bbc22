import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { CurrencyPipe } from '../../frame/filters/currency';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';

/** Says that the cart costs more than the shopper's credit, and how much to remove. */
@Component({
  selector: 'qv-credit-customer-alert',
  imports: [CurrencyPipe, QvDialog, QvIcon, TranslatePipe],
  template: `
    <qv-dialog [heading]="('Cart amount higher' | translate) + ' ' + ('than your credit' | translate)" [close]="null">
      <dl>
        <dt>
          <qv-icon name="qv-icons-wallet" />
          {{ 'Remaining credit' | translate }}
        </dt>
        <dd class="price">{{ remainingCredit() | currency: ' ' }}</dd>
        <dt>
          <qv-icon name="qv-cart" />
          {{ 'Cart total' | translate }}
        </dt>
        <dd class="price">{{ cartTotal() | currency: ' ' }}</dd>
      </dl>
      <p>
        {{ 'To complete the purchase, remove products from the cart valued at' | translate }}
        <b class="price">{{ removeSum | currency: ' ' }}</b>
      </p>
      <button type="button" class="button" actions (click)="dialog.hide(true)">{{ 'Edit cart' | translate }}</button>
    </qv-dialog>
  `,
  styles: `
    dl {
      display: grid;
      grid-template-columns: 1fr auto;
      gap: var(--s3);
      margin-block-end: var(--s4);
    }

    dt {
      display: flex;
      gap: var(--s2);
      align-items: center;
    }

    dd {
      text-align: end;
    }
  `,
})
export class CreditCustomerAlert {
  protected readonly dialog = inject(OpenDialog);
  readonly remainingCredit = input.required<number>();
  readonly cartTotal = input.required<number>();

  protected get removeSum(): number {
    return Math.abs(this.cartTotal() - this.remainingCredit());
  }
}
