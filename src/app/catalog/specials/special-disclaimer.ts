import { Component, inject, input } from '@angular/core';
import { Moment, written } from '../../frame/filters/dates';
import { interpolate } from '../../frame/filters/interpolate';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';
import { Root } from '../../frame/root';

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
  readonly startDate = input<Moment>();
  readonly endDate = input<Moment>();
  readonly purchaseLimit = input<number | null>();

  protected get markup(): string {
    return interpolate(this.root.disclaimer ?? '', {
      startDate: written(this.startDate(), 'date'),
      endDate: written(this.endDate(), 'date'),
      purchaseLimit: this.purchaseLimit(),
    });
  }
}
