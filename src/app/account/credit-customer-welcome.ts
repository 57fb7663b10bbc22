/*
 * Builds the greeting from two inputs, while the remaining credit comes from the injected User and
 * is shown as 0 if there is none. The button hides the dialog through OpenDialog.
 */
import { Component, inject, input } from '@angular/core';
import { User } from './user';
import { OpenDialog } from '../frame/dialogs/open-dialog';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../frame/filters/filters';
import { QvIcon } from '../frame/icons/icon';

/** Greets a shopper who buys on credit, and shows the remaining credit. */
@Component({
  selector: 'qv-credit-customer-welcome',
  imports: [FILTERS, QvDialog, QvIcon],
  template: `
    <qv-dialog [heading]="('Welcome' | translate) + ' ' + username()" [close]="null">
      <p>{{ organizationName() }}</p>
      <p>
        <qv-icon name="qv-icons-wallet" />
        {{ 'Remaining credit' | translate: ':' }}
        <b class="price">{{ user.creditCustomerRemainingSum || 0 | currency: ' ' }}</b>
      </p>
      <button type="button" class="button" actions (click)="dialog.hide()">{{ 'Start shopping' | translate }}</button>
    </qv-dialog>
  `,
})
export class CreditCustomerWelcome {
  protected readonly dialog = inject(OpenDialog);
  protected readonly user = inject(User);
  /**
   * Required, because the heading is put together from the translated greeting and this name.
   */
  readonly username = input.required<string>();
  /**
   * Optional; without it, the first paragraph of the dialog stays empty.
   */
  readonly organizationName = input<string>();
}
