import { Component, inject, input } from '@angular/core';
import { Config } from '../../../frame/config/config';
import { currency } from '../../../frame/filters/currency';
import { TranslatePipe, translate } from '../../../frame/filters/translate';
import type { PageComponent } from '../../types';
import { PremiumPage } from '../premium-page';

/** The member's points: how many are missing, what they are worth, or that they are redeemed. */
@Component({
  selector: 'points-accumulation-progress-bar',
  imports: [TranslatePipe],
  templateUrl: './points-accumulation-progress-bar.html',
  styleUrl: './points-accumulation-progress-bar.scss',
})
export class PointsAccumulationProgressBar {
  private readonly config = inject(Config);
  protected readonly page = inject(PremiumPage);
  readonly component = input.required<PageComponent>();

  protected get content() {
    return this.component().content ?? {};
  }

  protected get greeting(): string {
    const { userPoints = 0 } = this.page;
    const builtIn = 'Hi {Customer Name}, you have {points accumulation} points';
    const text = this.page.own(this.content.notEligibleTitleText) || translate(builtIn, userPoints);
    return this.named(text).replaceAll('{points accumulation}', () => String(userPoints));
  }

  protected get missing(): string {
    const text = this.page.own(this.content.notEligibleDescriptionText);
    const builtIn = "With an additional accumulation of {money value} ,you'll be able to redeem cashback.";
    return (text || translate(builtIn)).replace('{money value}', () => currency(this.page.points!.missing));
  }

  protected get redeemed(): string {
    const text = this.page.own(this.content.afterRedeemedTitleText);
    const builtIn = 'Hi {Customer Name}, Congrats! {cashback amount} is waiting for you on the cart';
    return this.named(text || translate(builtIn)).replaceAll('{cashback amount}', () => this.worth);
  }

  protected get worth(): string {
    return currency(this.page.points!.worth);
  }

  /** What the club calls its points where money is paid with them. */
  protected get label(): string {
    const { language, retailerLanguage } = this.config;
    const texts = this.page.loyaltyClub?.loyaltyPages?.purchaseSummary;
    const own = texts?.[language.culture] ?? texts?.[retailerLanguage.culture];
    return own?.cashbackLabel || translate('Points');
  }

  /** "Hi, you have 40 points" for who is known by a link only. */
  private named(text: string): string {
    const name = this.page.userData?.firstName ?? '';
    return text.replace(name ? /\{Customer Name\}/g : / ?\{Customer Name\}/g, () => name);
  }
}
