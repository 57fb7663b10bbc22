import { Component, input, output } from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';
import { QvIcon } from '../../frame/icons/icon';

/** The message of an empty list. If filters are selected, it offers to clear them. */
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
    /* The bold part of the message looks like the heading of any other empty screen. */
    p ::ng-deep b {
      display: block;
      color: var(--text);
      font-size: var(--size-l);
    }
  `,
})
export class NoResultsMessage {
  /** The text as HTML. */
  readonly message = input.required<string>();
  readonly selectedFiltersLength = input(0);
  readonly clearFilters = output();
}
