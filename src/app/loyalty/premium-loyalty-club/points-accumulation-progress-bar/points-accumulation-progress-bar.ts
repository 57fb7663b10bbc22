import { Component, inject, input } from '@angular/core';
import { currency } from '../../../frame/filters/currency';
import { RetailerTextPipe, getTextByLangAndReplaceParams } from '../../../frame/filters/retailer-text';
import { translate } from '../../../frame/filters/translate';
import { clubPointsName } from '../../club-points-name';
import type { PageComponent } from '../../types';
import { PremiumPage } from '../premium-page';

/**
 * Shows how many points the member has, and what they are worth. If there are too few to redeem, shows how much is
 * missing. If the points are redeemed in the current cart, says so.
 */
@Component({
  selector: 'points-accumulation-progress-bar',
  imports: [RetailerTextPipe],
  templateUrl: './points-accumulation-progress-bar.html',
  styleUrls: ['../block.scss', './points-accumulation-progress-bar.scss'],
})
export class PointsAccumulationProgressBar {
  protected readonly page = inject(PremiumPage);
  readonly component = input.required<PageComponent>();

  protected get content() {
    return this.component().content ?? {};
  }

  protected get greeting(): string {
    const { userPoints = 0 } = this.page;
    const builtIn = 'Hi {Customer Name}, you have {points accumulation} points';
    const own = getTextByLangAndReplaceParams(this.content.notEligibleTitleText);
    const text = own || translate(builtIn, userPoints);
    return this.insertFirstName(text).replaceAll('{points accumulation}', () => String(userPoints));
  }

  protected get missingText(): string {
    const builtIn = "With an additional accumulation of {money value} ,you'll be able to redeem cashback.";
    const missing = { key: '{money value}', value: currency(this.page.points!.missing) };
    return getTextByLangAndReplaceParams(this.content.notEligibleDescriptionText, builtIn, [missing]);
  }

  protected get redeemedText(): string {
    const builtIn = 'Hi {Customer Name}, Congrats! {cashback amount} is waiting for you on the cart';
    const text = getTextByLangAndReplaceParams(this.content.afterRedeemedTitleText, builtIn);
    return this.insertFirstName(text).replaceAll('{cashback amount}', () => this.worth);
  }

  protected get worth(): string {
    return currency(this.page.points!.worth);
  }

  /** The name that the club uses for its points at the checkout. */
  protected get pointsLabel(): string {
    return clubPointsName(this.page.loyaltyClub) || translate('Points');
  }

  /** Inserts the first name, or removes its placeholder if the name is unknown, as in "Hi, you have 40 points". */
  private insertFirstName(text: string): string {
    const name = this.page.userData?.firstName ?? '';
    if (name) return text.replaceAll('{Customer Name}', () => name);
    const rest = text.replace(/^\{Customer Name\},? *(.?)/u, (_, first: string) => first.toUpperCase());
    return rest.replace(/,? *\{Customer Name\}/g, '');
  }
}
