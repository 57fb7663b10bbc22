import { Component, Injector, inject, input } from '@angular/core';
import type { PaymentMethodName } from '../../checkout/payments/methods';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { CreditCardNamePipe } from '../../frame/filters/words';
import { QvIcon } from '../../frame/icons/icon';
import { ORGANIZATION_TYPES } from '../enums';
import type { CreditCard, PaypalAccount, UserSettings } from '../types';
import { User } from '../user';

const CREDIT_CARD: PaymentMethodName = 'CreditCard';

/** The cards and accounts that the shopper has stored to pay with. */
@Component({
  selector: 'qv-payment-methods',
  imports: [CreditCardNamePipe, QvIcon, TranslatePipe],
  templateUrl: './payment-methods.html',
  styleUrl: './payment-methods.scss',
})
export class PaymentMethods {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly injector = inject(Injector);
  private readonly users = inject(User);
  protected isAdding = false;
  readonly user = input.required<UserSettings>();

  /** There is anything to show. */
  get isNeeded(): boolean {
    return this.withSavedCreditCards || !!this.user().paypalAccounts?.length;
  }

  protected get withSavedCreditCards(): boolean {
    const { retailer } = this.config;
    return (
      !!retailer?.checkoutPaymentMethods?.some(({ name }) => name === CREDIT_CARD) &&
      this.config.getBranchSettings(retailer).creditCardMode === 'TOKEN'
    );
  }

  protected get disableAddCardButton(): boolean {
    const { organization } = this.user();
    return !!organization?.id && organization.organizationType !== ORGANIZATION_TYPES.NO_OBLIGO;
  }

  protected async addCreditCard(): Promise<void> {
    this.isAdding = true;
    try {
      await (await this.storedCards()).addCreditCard();
    } finally {
      this.isAdding = false;
    }
  }

  protected async removeCard({ id }: CreditCard): Promise<void> {
    if (await this.confirm('Are you sure you want to remove Credit Card information')) {
      await (await this.storedCards()).removeCard(id);
    }
  }

  protected async removePaypalAccount({ id: accountId }: PaypalAccount): Promise<void> {
    if (!(await this.confirm('Are you sure you want to remove this PayPal account'))) return;
    const url = '/retailers/:rid/users/:uid/removepaypalaccount';
    await this.api.request({ method: 'DELETE', url, data: { accountId } });
    await this.users.getUserSettings(true);
  }

  private confirm(question: string): Promise<boolean> {
    return this.design.confirm({ content: translate(question) + translate('?'), ok: 'Delete' });
  }

  private async storedCards() {
    const { StoredCards } = await import('../../checkout/payments/stored-cards');
    return this.injector.get(StoredCards);
  }
}
