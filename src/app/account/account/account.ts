import { Component, input } from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';
import { PaymentMethods } from '../payment-methods/payment-methods';
import type { UserSettings } from '../types';

/** What the shop keeps of the shopper. */
@Component({
  selector: 'qv-account',
  imports: [PaymentMethods, TranslatePipe],
  template: `
    <h1>{{ 'Account' | translate }}</h1>
    <qv-payment-methods [user]="userData()" />
  `,
  styles: `
    :host {
      display: block;
      max-width: 640px;
      margin: auto;
      padding: var(--s4);
    }

    h1 {
      margin-block-end: var(--s4);
    }
  `,
})
export class AccountCtrl {
  readonly userData = input.required<UserSettings>();
}
