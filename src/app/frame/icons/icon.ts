import { Component, OnInit, input } from '@angular/core';
import { fetchPart } from '../fetch-part';

/** All icons but the home screen's, once any of them is needed. */
let symbols: Promise<unknown> | undefined;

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
    if (!document.getElementById(this.id)) symbols ??= fetchPart(() => import('./symbols'));
  }

  protected get id(): string {
    return this.name().replace('#', '');
  }
}
