import { formatDate } from '@angular/common';
import { Component, inject, input } from '@angular/core';
import { interpolate } from '../../frame/filters/interpolate';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';
import { Root } from '../../frame/root';

type Day = string | number | Date | null | undefined;

/** The retailer's small print of a special. It may name `startDate`, `endDate` and `purchaseLimit`. */
@Component({
  selector: 'qv-special-disclaimer',
  imports: [TrustHtmlPipe],
  template: `
    <div class="hint" [innerHTML]="markup | trustHtml"></div>
  `,
})
export class QvSpecialDisclaimer {
  private readonly root = inject(Root);
  readonly startDate = input<Day>();
  readonly endDate = input<Day>();
  readonly purchaseLimit = input<number | null>();

  protected get markup(): string {
    return interpolate(this.root.disclaimer ?? '', {
      startDate: this.format(this.startDate()),
      endDate: this.format(this.endDate()),
      purchaseLimit: this.purchaseLimit(),
    });
  }

  private format(day: Day): string {
    return day ? formatDate(day, this.root.isUs ? 'MM/dd/yyyy' : 'dd/MM/yyyy', 'en', 'UTC') : '';
  }
}
