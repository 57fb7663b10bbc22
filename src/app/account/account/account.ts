import { Component, inject, input } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { TranslatePipe } from '../../frame/filters/translate';
import { AccountAddress } from '../address/address';
import { PaymentMethods } from '../payment-methods/payment-methods';
import type { UserSettings } from '../types';

/** What the shop keeps of the shopper. */
@Component({
  selector: 'qv-account',
  imports: [AccountAddress, PaymentMethods, TranslatePipe],
  template: `
    <h1>{{ 'Account' | translate }}</h1>
    <section class="card">
      <h2 id="addresses">{{ 'Address' | translate }}</h2>
      <account-address #address [addressDetails]="state.params['addressDetails']" (save)="address.saveAddress()" />
    </section>
    <qv-payment-methods [user]="userData()" />
  `,
  styles: `
    :host {
      display: block;
      max-width: 640px;
      margin: auto;
      padding: var(--s4);
    }

    h1,
    h2 {
      margin-block-end: var(--s4);
    }

    h2 {
      font-size: var(--size-l);
    }

    section {
      margin-block-end: var(--s8);
    }
  `,
})
export class AccountCtrl {
  protected readonly state = inject(UIRouterGlobals);
  readonly userData = input.required<UserSettings>();
}
