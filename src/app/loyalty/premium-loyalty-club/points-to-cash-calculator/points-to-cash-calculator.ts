import { Component, OnInit, inject, input } from '@angular/core';
import { withCurrencySymbol } from '../../../frame/filters/currency';
import { RetailerTextPipe } from '../../../frame/filters/retailer-text';
import type { PageComponent } from '../../types';
import { calculateProfit } from '../points-state';
import { PremiumPage } from '../premium-page';

/**
 * Shows how much money members get for their points in a year. The shopper chooses with a slider how much they spend in
 * a month.
 */
@Component({
  selector: 'points-to-cash-calculator',
  imports: [RetailerTextPipe],
  templateUrl: './points-to-cash-calculator.html',
  styleUrls: ['../block.scss', './points-to-cash-calculator.scss'],
})
export class PointsToCashCalculator implements OnInit {
  protected readonly page = inject(PremiumPage);
  readonly component = input.required<PageComponent>();
  protected limits = { min: 0, max: 0, step: 0 };
  protected sliderValue = 0;
  /** The slider's `step` attribute. It is "any" at first, because the initial value may lie between two steps. */
  protected step: number | 'any' = 'any';

  ngOnInit(): void {
    const { minValue, maxValue, sliderIncrements } = this.content;
    this.limits = { min: minValue ?? 400, max: maxValue || 2500, step: sliderIncrements || 100 };
    this.sliderValue = Math.max(this.limits.min, this.limits.max / 2);
  }

  protected get content() {
    return this.component().content ?? {};
  }

  /** The position of the slider's thumb, from 0 to 1. */
  protected get thumbPosition(): number {
    const { min, max } = this.limits;
    return (this.sliderValue - min) / (max - min);
  }

  protected setSliderValue(value: number): void {
    const { min, max, step } = this.limits;
    this.step = step;
    this.sliderValue = Math.min(max, min + Math.round((value - min) / step) * step);
  }

  protected formatMoney(amount: number): string {
    return withCurrencySymbol(String(Math.round(amount)));
  }

  protected insertAmounts(text: string): string {
    const { loyaltyClubDriver, pointsDecimals, pointsName } = this.page;
    const club = loyaltyClubDriver?.clientConfig?.loyaltyClubs?.[this.content.calculationClubId ?? 0];
    const { points, yearly } = calculateProfit(this.sliderValue, club, pointsDecimals);
    return text
      .replace('{spending amount}', () => this.formatMoney(this.sliderValue))
      .replace('{club points amount}', () => String(points))
      .replace('{club points name}', () => pointsName)
      .replaceAll('{yearly profit amount}', () => this.formatMoney(yearly));
  }
}
