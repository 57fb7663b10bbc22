import { Component, OnInit, inject, input } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { withCurrencySymbol } from '../../../frame/filters/currency';
import { formatMoment } from '../../../frame/filters/dates';
import { RetailerTextPipe } from '../../../frame/filters/retailer-text';
import { TranslatePipe, translate } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import type { LoyaltyMonth, PageContent } from '../../types';
import { monthOf } from '../points-state';

/** A dialog that shows for each month how many points the member has earned, and how much money they have redeemed. */
@Component({
  selector: 'accumulation-redemption-dialog',
  imports: [QvDialog, QvIcon, RetailerTextPipe, TranslatePipe],
  templateUrl: './accumulation-redemption-dialog.html',
  styleUrl: './accumulation-redemption-dialog.scss',
})
export class AccumulationRedemptionDialog implements OnInit {
  private readonly dialog = inject(OpenDialog);
  private readonly state = inject(StateService);
  readonly content = input.required<PageContent>();
  readonly months = input.required<LoyaltyMonth[]>();
  readonly banners = input.required<Record<string, string | undefined>>();
  /** The text that says how many points the member has now. */
  readonly headline = input.required<string>();
  protected entries: { title: string; month: LoyaltyMonth }[] = [];

  ngOnInit(): void {
    this.entries = this.months().map(month => {
      const { month: name, year } = monthOf(month) ?? {};
      return { month, title: name ? `${translate(name)} | ${year}` : month.Date };
    });
  }

  protected formatPoints(value?: number | null): string {
    return value == null ? '-' : Number(value).toFixed(1);
  }

  protected formatMoney(value?: number | null): string {
    return value == null ? '-' : withCurrencySymbol(this.formatPoints(value));
  }

  protected formatDate(date: string): string {
    return formatMoment(date, 'date');
  }

  protected async closeAndGoHome(): Promise<void> {
    this.dialog.hide();
    this.state.go('app.home');
  }
}
