import { Component, input, output } from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';
import { QvIcon } from '../../frame/icons/icon';

/** What a list shows when it has nothing to show. */
@Component({
  selector: 'no-results-message',
  imports: [QvIcon, TranslatePipe, TrustHtmlPipe],
  host: { class: 'empty', role: 'status' },
  template: `
    <qv-icon name="ms-search-off" />
    <p [innerHTML]="message() | trustHtml"></p>
    @if (selectedFiltersLength()) {
      <button type="button" class="button text" (click)="clearFilters.emit()">{{ 'Clear filters' | translate }}</button>
    }
  `,
  styles: `
    /* As the heading of every other empty place. */
    p ::ng-deep b {
      display: block;
      color: var(--text);
      font-size: var(--size-l);
    }
  `,
})
export class NoResultsMessage {
  /** Markup. */
  readonly message = input.required<string>();
  readonly selectedFiltersLength = input(0);
  readonly clearFilters = output();
}
