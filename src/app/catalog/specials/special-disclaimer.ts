import { Component, inject, input } from '@angular/core';
import { Config } from '../../frame/config/config';
import { Moment, formatMoment } from '../../frame/filters/dates';
import { interpolate } from '../../frame/filters/interpolate';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';

/** The retailer's small print for a special. Its placeholders are `startDate`, `endDate` and `purchaseLimit`. */
@Component({
  selector: 'qv-special-disclaimer',
  imports: [TrustHtmlPipe],
  template: `
    <div class="hint" [innerHTML]="markup | trustHtml"></div>
  `,
})
export class QvSpecialDisclaimer {
  private readonly config = inject(Config);
  readonly startDate = input<Moment>();
  readonly endDate = input<Moment>();
  readonly purchaseLimit = input<number | null>();

  protected get markup(): string {
    return interpolate(this.config.retailer?.settings?.disclaimer ?? '', {
      startDate: formatMoment(this.startDate(), 'date'),
      endDate: formatMoment(this.endDate(), 'date'),
      purchaseLimit: this.purchaseLimit(),
    });
  }
}
