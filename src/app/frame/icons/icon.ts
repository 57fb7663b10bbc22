import { Component, OnInit, input } from '@angular/core';

/**
 * An icon in the colour and size of its text: `<qv-icon name="qv-icons-cart" />`, or any Material symbol as
 * "ms-home", filled "ms-home-fill" (`node scripts/icons.mjs` draws newly named ones).
 */
@Component({
  selector: 'qv-icon',
  template: `
    <svg aria-hidden="true"><use [attr.href]="'#' + id" /></svg>
  `,
})
export class QvIcon implements OnInit {
  readonly name = input.required<string>();

  /** The start page holds only the home screen's icons: whoever needs another doesn't wait for an idle browser. */
  ngOnInit(): void {
    if (!document.getElementById(this.id)) import('./symbols').catch(() => undefined);
  }

  protected get id(): string {
    return this.name().replace('#', '');
  }
}
