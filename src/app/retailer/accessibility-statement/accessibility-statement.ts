import { Component, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';

/** A screen with the retailer's own accessibility statement, or with the app's default one. */
@Component({
  selector: 'qv-accessibility-statement',
  imports: [TranslatePipe, TrustHtmlPipe],
  template: `
    <h1>{{ 'Accessibility statement' | translate }}</h1>
    @if (config.retailer; as retailer) {
      @if (retailer.settings.accessibilityStatement; as text) {
        <div class="markup card" dir="auto" [innerHTML]="text | trustHtml"></div>
      } @else {
        <div class="markup card">
          <p>{{ welcome }}</p>
          <p>{{ 'accessibility_statement_p2' | translate }}</p>
          <h2>{{ 'accessibility_statement_p3' | translate }}</h2>
          <ul>
            @for (point of points; track point) {
              <li>{{ point | translate }}</li>
            }
          </ul>
        </div>
      }
    }
  `,
  styleUrl: '../bind-html/bind-html.scss',
})
export class AccessibilityStatementCtrl {
  protected readonly config = inject(Config);
  protected readonly points = Array.from({ length: 10 }, (_, at) => `accessibility_point_${at + 1}`);

  protected get welcome(): string {
    const { title = '' } = this.config.retailer!;
    return translate('accessibility_statement_p1').replace('{retailerName}', () => title);
  }
}
