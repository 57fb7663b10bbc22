import { Component, DestroyRef, inject, input, output } from '@angular/core';
import { User } from '../../../account/user';
import { Cart } from '../../../cart/cart';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { ignoreQuickTaps } from '../../../frame/dialogs/second-tap';
import { CurrencyPipe } from '../../../frame/filters/currency';
import { TranslatePipe, translate } from '../../../frame/filters/translate';
import { succeeds } from '../../../frame/succeeds';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { clubPointsName } from '../../../loyalty/club-points-name';
import { PointsRedemption } from '../../../loyalty/points-redemption';
import type { Culture } from '../../../translations/languages';
import { type Bill, basicBill } from '../../bill';
import { earnedPoints, leftToPay, usableCashback } from '../../cashback';
import type { PaymentDetails } from '../../types';

const ANIMATION_MS = 5000;
type Page = 'beforeRedemption' | 'afterRedemption';

/** Lets the shopper pay with the points of their loyalty club, and shows how many points this order earns. */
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
  /** Emitted when the shopper wants to load the balance of points again. */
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

  protected get hasEnoughPoints(): boolean {
    return !this.club.isMinPointsRequired || this.points >= (this.club.minPointsNum ?? 0);
  }

  private get bill(): Bill {
    return basicBill(this.cart.total);
  }

  /** The amount that the points can pay, or that they pay if the shopper has redeemed them. */
  protected get usableAmount(): number {
    return usableCashback(this.details(), this.bill);
  }

  /**
   * Whether to show the button that redeems points. If nothing is left to pay, the button stays visible, but a tap only
   * opens an alert that explains this.
   */
  protected get showsRedeemButton(): boolean {
    return !leftToPay(this.details(), this.bill) || !!this.usableAmount;
  }

  protected get pointsToEarn(): number | undefined {
    return earnedPoints(this.details(), this.bill);
  }

  protected get pointsLabel(): string {
    return clubPointsName(this.club) || translate('Points');
  }

  /**
   * Returns the club's own text, or else the translation of `fallback`. In both, `value` takes the place of the
   * placeholder `replaced`.
   */
  protected clubText(page: Page, name: string, fallback: string, replaced = '', value: string | number = ''): string {
    return (this.clubTexts(page)?.[name] || translate(fallback)).replaceAll(replaced, () => String(value));
  }

  protected get noPointsText(): string {
    return translate("You haven't accumulated any points on {name} yet").replace('{name}', () => this.club.name ?? '');
  }

  protected clubColour(page: Page, name: string): string | undefined {
    return this.clubTexts(page)?.[`${name}Color`];
  }

  protected async redeemedNow(): Promise<void> {
    const details = this.details();
    const membership = details.userCashbackLoyalty!;
    const amount = this.usableAmount;
    if (!leftToPay(details, this.bill)) {
      return void this.design.alert('לא ניתן לממש את נקודות המועדון (קאשבק) אם הסכום לתשלום בכרטיס האשראי הוא 0');
    }
    if (!(await this.applyRedemption(this.redemption.redeem(membership, amount, membership.pointsToken)))) return;
    details.showAnimation = true;
    this.timer = setTimeout(() => (details.showAnimation = false), ANIMATION_MS);
  }

  protected async unredeemedPoints(): Promise<void> {
    const details = this.details();
    if (await this.applyRedemption(this.redemption.cancelRedemption(details.userCashbackLoyalty!)))
      details.showAnimation = false;
  }

  /**
   * Waits for a request that redeems points or cancels that, and returns whether it has succeeded. Copies the redeemed
   * amount from the shopper's account in any case, because it may have changed even if the response got lost.
   */
  private async applyRedemption(change: Promise<void>): Promise<boolean> {
    const isDone = await succeeds(change);
    // The button that redeems points and the one that cancels this take each other's place. Without this call, the
    // second tap of a double tap would undo the first.
    ignoreQuickTaps();
    const details = this.details();
    const { userCashbackLoyalty: membership } = details;
    // The shopper's account may have been loaded again meanwhile, so `membership` may be out of date.
    const known = this.user.settings.loyaltyClubs?.find(({ id }) => id === membership?.id);
    if (known) {
      membership!.redeemedPointsAmount = known.redeemedPointsAmount;
      details.isRedeemedNow = details.isUsedCashbackPoints = !!known.redeemedPointsAmount;
    }
    return isDone;
  }

  private clubTexts(page: Page): Record<string, string> | undefined {
    const texts = this.club.loyaltyPages?.paymentDetailsPage?.[page];
    const { language, retailerCulture } = this.config;
    return texts?.[language.culture] || texts?.[retailerCulture as Culture];
  }
}
