import { Component, inject, input } from '@angular/core';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';
import type { Special } from '../../product/special';
import { specialEndDate, specialLimit } from '../../product/special-texts';

/** How often a special can be used, and when it ends. */
@Component({
  selector: 'special-terms',
  host: { class: 'facts' },
  imports: [TranslatePipe],
  template: `
    @let limit = limitOf(special());
    @let end = (isEndShown() ?? config.retailer?.showSpecialsValidity) ? endOf(special()) : '';
    @if (limit) {
      <span>{{ limit }}</span>
    }
    @if (end) {
      <span>{{ 'special_exp_new' | translate }} {{ end }}</span>
    }
  `,
})
export class SpecialTerms {
  protected readonly config = inject(Config);
  readonly special = input.required<Special>();
  /** Whether to show the end date. If undefined, the retailer's setting decides. */
  readonly isEndShown = input<boolean>();
  protected readonly limitOf = specialLimit;
  protected readonly endOf = specialEndDate;
}
