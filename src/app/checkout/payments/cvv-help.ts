import { Component } from '@angular/core';
import { RetailerNameReplacementPipe } from '../../frame/filters/words';
import { QvIcon } from '../../frame/icons/icon';

/** Says where a card carries its CVV: a button that opens the picture and the text within the element. */
@Component({
  selector: 'cvv-help',
  imports: [QvIcon, RetailerNameReplacementPipe],
  template: `
    <button
      type="button"
      class="icon-button"
      [attr.aria-expanded]="isOpen"
      [attr.aria-label]="('CVV' | retailerNameReplacement) + '?'"
      (click)="isOpen = !isOpen"
    >
      <qv-icon name="qv-icons-preview-question" />
    </button>
    @if (isOpen) {
      <div class="notice">
        <svg viewBox="0 0 96 60" width="80" height="50" aria-hidden="true">
          <rect width="96" height="60" rx="6" fill="var(--border)" />
          <path d="M0 9h96v11H0z" fill="var(--text)" />
          <path d="M8 28h56v12H8z" fill="var(--surface)" />
          <circle cx="76" cy="34" r="13" fill="var(--surface)" stroke="var(--error)" stroke-width="2" />
          <text x="76" y="38" text-anchor="middle" font-size="11" font-weight="600" fill="var(--text)">123</text>
        </svg>
        <div><ng-content /></div>
      </div>
    }
  `,
  styles: `
    :host {
      display: contents;
    }

    svg {
      flex: none;
    }

    .notice {
      grid-column: 1 / -1;
      flex-basis: 100%;
      font-size: var(--size-s);
    }
  `,
})
export class CvvHelp {
  protected isOpen = false;
}
