import { Component } from '@angular/core';

/** The back of a card, with its CVV marked. */
@Component({
  selector: 'cvv-picture',
  template: `
    <svg viewBox="0 0 96 60" width="80" height="50" aria-hidden="true">
      <rect width="96" height="60" rx="6" fill="var(--border)" />
      <path d="M0 9h96v11H0z" fill="var(--text)" />
      <path d="M8 28h56v12H8z" fill="var(--surface)" />
      <circle cx="76" cy="34" r="13" fill="var(--surface)" stroke="var(--error)" stroke-width="2" />
      <text x="76" y="38" text-anchor="middle" font-size="11" font-weight="600" fill="var(--text)">123</text>
    </svg>
  `,
  styles: ':host { flex: none; }',
})
export class CvvPicture {}
