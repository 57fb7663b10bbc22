import { Component, DestroyRef, inject, input, output } from '@angular/core';
import { User } from '../../../account/user';
import { Cart } from '../../../cart/cart';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { stopSecondTap } from '../../../frame/dialogs/second-tap';
import { CurrencyPipe } from '../../../frame/filters/currency';
import { TranslatePipe, translate } from '../../../frame/filters/translate';
import { succeeds } from '../../../frame/succeeds';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { PointsRedemption } from '../../../loyalty/points-redemption';
import type { Culture } from '../../../translations/languages';
import { type Bill, costOf } from '../../bill';
import { earnedPoints, leftToPay, usableCashback } from '../../cashback';
import type { PaymentDetails } from '../../types';

const ANIMATION_MS = 5000;
type Page = 'beforeRedemption' | 'afterRedemption';

/** Offers to pay with the points of the shopper's club, and tells what this order earns. */
@Component({
  selector: 'points-payment',
  imports: [CurrencyPipe, LoadFailed, TranslatePipe],
  templateUrl: './points-payment.html',
  styleUrl: './points-payment.scss',
})
export class PointsPayment {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  protected readonly redemption = inject(PointsRedemption);
  private readonly user = inject(User);
  readonly details = input.required<PaymentDetails>();
  /** Asks for the balance again. */
  readonly retry = output();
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

  private get bill(): Bill {
    return costOf(this.cart.total);
  }

  /** What the points can pay, or do. */
  protected get usable(): number {
    return usableCashback(this.details(), this.bill);
  }

  /** Gift cards lower what points may pay, down to nothing. */
  protected get canRedeem(): boolean {
    return !leftToPay(this.details(), this.bill) || !!this.usable;
  }

  protected get earned(): number | undefined {
    return earnedPoints(this.details(), this.bill);
  }

  protected get pointsLabel(): string {
    return this.inOwnLanguage(this.club.loyaltyPages?.purchaseSummary)?.cashbackLabel || translate('Points');
  }

  /** The club's own text, else the app's. */
  protected text(page: Page, name: string, fallback: string, replaced = '', value: string | number = ''): string {
    return (this.own(page)?.[name] || translate(fallback)).replaceAll(replaced, () => String(value));
  }

  protected get nothingYet(): string {
    return translate("You haven't accumulated any points on {name} yet").replace('{name}', () => this.club.name ?? '');
  }

  protected colour(page: Page, name: string): string | undefined {
    return this.own(page)?.[`${name}Color`];
  }

  protected async redeemedNow(): Promise<void> {
    const details = this.details();
    const membership = details.userCashbackLoyalty!;
    const amount = this.usable;
    if (!leftToPay(details, this.bill)) {
      return void this.design.alert('לא ניתן לממש את נקודות המועדון (קאשבק) אם הסכום לתשלום בכרטיס האשראי הוא 0');
    }
    if (!(await this.follow(this.redemption.redeem(membership, amount, membership.pointsToken)))) return;
    details.showAnimation = true;
    this.timer = setTimeout(() => (details.showAnimation = false), ANIMATION_MS);
  }

  protected async unredeemedPoints(): Promise<void> {
    const details = this.details();
    if (await this.follow(this.redemption.takeBack(details.userCashbackLoyalty!))) details.showAnimation = false;
  }

  /** What is set aside has to pay for this order, whether the answer came or not. Answers whether it did. */
  private async follow(change: Promise<void>): Promise<boolean> {
    const isDone = await succeeds(change);
    // The button that undoes it takes the place of this one.
    stopSecondTap();
    const details = this.details();
    const { userCashbackLoyalty: membership } = details;
    // The shopper's record may have been read anew since.
    const known = this.user.settings.loyaltyClubs?.find(({ id }) => id === membership?.id);
    if (known) {
      membership!.redeemedPointsAmount = known.redeemedPointsAmount;
      details.isRedeemedNow = details.isUsedCashbackPoints = !!known.redeemedPointsAmount;
    }
    return isDone;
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
