import { Component, DestroyRef, inject, input } from '@angular/core';
import { Cart } from '../../../../cart/cart';
import { Api } from '../../../../frame/api/api';
import { Config } from '../../../../frame/config/config';
import { MDesign } from '../../../../frame/dialogs/m-design';
import { CurrencyPipe } from '../../../../frame/filters/currency';
import { translate } from '../../../../frame/filters/translate';
import { Loyalty } from '../../../../loyalty/loyalty';
import type { Culture } from '../../../../translations/languages';
import { leftForCard, reckonCashback } from '../../cashback';
import type { PaymentDetails } from '../../types';

const ANIMATION_MS = 5000;
type Page = 'beforeRedemption' | 'afterRedemption';

/** Offers to pay with the points of the shopper's club, and tells what this order earns. */
@Component({
  selector: 'points-payment',
  imports: [CurrencyPipe],
  templateUrl: './points-payment.html',
  styleUrl: './points-payment.scss',
})
export class PointsPayment {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly loyalty = inject(Loyalty);
  readonly details = input.required<PaymentDetails>();
  protected isBusy = false;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      clearTimeout(this.timer);
      this.details().showAnimation = false;
    });
  }

  protected get club() {
    return this.details().activeCashbackLoyalty!;
  }

  protected get points(): number {
    return this.details().userCashbackLoyalty?.points ?? 0;
  }

  protected get isEnough(): boolean {
    return !this.club.isMinPointsRequired || this.points >= (this.club.minPointsNum ?? 0);
  }

  /** Gift cards lower what points may pay, down to nothing. */
  protected get canRedeem(): boolean {
    const details = this.details();
    const isLeft = leftForCard(details, this.cart.total.finalPriceWithTax) > 0;
    return !isLeft || !!details.userCashbackLoyalty?.availableUserCashback;
  }

  protected get pointsLabel(): string {
    return this.inOwnLanguage(this.club.loyaltyPages?.purchaseSummary)?.cashbackLabel || translate('Points');
  }

  /** The club's own text, else the app's. */
  protected text(page: Page, name: string, fallback: string, replaced = '', value: string | number = ''): string {
    return (this.own(page)?.[name] || translate(fallback)).replace(replaced, () => String(value));
  }

  protected colour(page: Page, name: string): string | undefined {
    return this.own(page)?.[`${name}Color`];
  }

  protected async redeemedNow(): Promise<void> {
    if (this.isBusy) return;
    const details = this.details();
    const membership = details.userCashbackLoyalty!;
    const goods = this.cart.total.finalPriceWithTax;
    const amount = membership.availableUserCashback ?? 0;
    if (leftForCard(details, goods) <= 0) {
      return void this.design.alert('לא ניתן לממש את נקודות המועדון (קאשבק) אם הסכום לתשלום בכרטיס האשראי הוא 0');
    }
    await this.send({
      method: 'POST',
      url: `${CLUBS}/${membership.id}/insertUserRedemptionPoints`,
      data: {
        redeemedPointsAmount: amount,
        pointsToken: membership.pointsToken,
        cartId: this.cart.serverCartId,
      },
    });
    this.note(amount);
    details.showAnimation = true;
    this.timer = setTimeout(() => (details.showAnimation = false), ANIMATION_MS);
  }

  protected async unredeemedPoints(): Promise<void> {
    if (this.isBusy) return;
    const { id } = this.details().userCashbackLoyalty!;
    await this.send({
      method: 'DELETE',
      url: `${CLUBS}/${id}/deleteUserRedemptionPoints/${this.cart.serverCartId}`,
    });
    this.note(undefined);
    this.details().showAnimation = false;
  }

  private async send(request: { method: string; url: string; data?: object }): Promise<void> {
    this.isBusy = true;
    await this.api.request(request).finally(() => (this.isBusy = false));
  }

  /** The cart's redemption is also in the shopper's record, which may have been read anew since. */
  private note(amount: number | undefined): void {
    const details = this.details();
    for (const membership of [details.userCashbackLoyalty, this.loyalty.findUserCashbackLoyaltyClub()]) {
      if (membership) membership.redeemedPointsAmount = amount;
    }
    details.isRedeemedNow = details.isUsedCashbackPoints = !!amount;
    reckonCashback(details, this.cart.total.finalPriceWithTax);
  }

  private own(page: Page): Record<string, string> | undefined {
    return this.inOwnLanguage(this.club.loyaltyPages?.paymentDetailsPage?.[page]);
  }

  /** Else in the retailer's. */
  private inOwnLanguage<T>(texts: Partial<Record<Culture, T>> | undefined): T | undefined {
    const { language, retailerCulture } = this.config;
    return texts?.[language.culture] ?? texts?.[retailerCulture as Culture];
  }
}

const CLUBS = '/v2/retailers/:rid/users/:uid/loyalty-clubs';
