import { Component, ElementRef, Injector, inject, input } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import type { PaymentMethodName } from '../../payments/methods';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { CreditCardNamePipe } from '../../frame/filters/words';
import { QvIcon } from '../../frame/icons/icon';
import { loadOrAlert } from '../../frame/later';
import { nextPaint } from '../../frame/painted';
import { quietly } from '../../frame/quietly';
import { task } from '../../frame/task';
import { IconButton } from '../../frame/widgets/icon-button';
import { LoadFailed } from '../../frame/widgets/load-failed';
import type { StoredCards } from '../../payments/stored-cards';
import { ORGANIZATION_TYPES } from '../enums';
import type { CreditCard, PaypalAccount, UserSettings } from '../types';
import { User } from '../user';
import { CardNumber } from './card-number';

const CREDIT_CARD: PaymentMethodName = 'CreditCard';

/** Shows the shopper's stored credit cards and PayPal accounts. Shoppers can remove both, and add cards. */
@Component({
  selector: 'qv-payment-methods',
  imports: [CardNumber, CreditCardNamePipe, IconButton, LoadFailed, QvIcon, TranslatePipe],
  templateUrl: './payment-methods.html',
  styleUrl: './payment-methods.scss',
})
export class PaymentMethods {
  private readonly api = inject(Api);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private readonly users = inject(User);
  /** Loaded when the shopper first adds or removes a card. */
  protected stored?: StoredCards;
  /** Cards and accounts that are being removed. */
  protected readonly removing = new Set<CreditCard | PaypalAccount>();
  readonly user = input.required<UserSettings>();

  /**
   * Whether there is anything to show. The shopper's account is a parameter, because the account screen calls this
   * before the input `user` is set.
   */
  hasContentFor({ paypalAccounts }: UserSettings): boolean {
    return this.withSavedCreditCards || !!paypalAccounts?.length;
  }

  protected get withSavedCreditCards(): boolean {
    const { retailer } = this.config;
    return (
      !!retailer?.checkoutPaymentMethods?.some(({ name }) => name === CREDIT_CARD) &&
      this.chosen.getBranchSettings(retailer).creditCardMode === 'TOKEN'
    );
  }

  protected get disableAddCardButton(): boolean {
    const { organization } = this.user();
    return !!organization?.id && organization.organizationType !== ORGANIZATION_TYPES.NO_OBLIGO;
  }

  protected readonly addCreditCard = task(async () => (await this.loadStoredCardsService()).addCreditCard());

  protected removeCard(card: CreditCard): Promise<void> {
    return this.confirmAndRemove(card, 'Are you sure you want to remove credit card information', async () => {
      await (await this.loadStoredCardsService()).removeCard(card.id);
    });
  }

  protected removePaypalAccount(account: PaypalAccount): Promise<void> {
    return this.confirmAndRemove(account, 'Are you sure you want to remove this PayPal account', async () => {
      const url = '/retailers/:rid/users/:uid/removepaypalaccount';
      await this.api.request({ method: 'DELETE', url, data: { accountId: account.id } });
      await this.users.getUserSettings(true);
    });
  }

  private async confirmAndRemove(
    item: CreditCard | PaypalAccount,
    question: string,
    send: () => Promise<void>,
  ): Promise<void> {
    const isSure = await this.design.confirm({
      content: translate(question, '?'),
      ok: 'Delete',
      isDangerous: true,
    });
    if (!isSure) return;
    this.removing.add(item);
    try {
      await send();
    } catch {
      // The shopper has already been shown the failure. Reloads the account, because the entry may be gone all the
      // same: perhaps only the response was lost, or another device has removed the entry.
      await quietly(this.users.getUserSettings(true, { hideError: true }));
    } finally {
      this.removing.delete(item);
    }
    await nextPaint();
    // The tapped button had the focus, and is gone.
    if (document.activeElement !== document.body) return;
    this.element.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true });
  }

  private async loadStoredCardsService(): Promise<StoredCards> {
    const { StoredCards } = await loadOrAlert(this.injector, () => import('../../payments/stored-cards'));
    return (this.stored = this.injector.get(StoredCards));
  }
}
