import { Component, OnInit, input } from '@angular/core';
import { fetchPart } from '../fetch-part';

/** Resolves when the icons that aren't part of the start page are loaded. Undefined until one of them is needed. */
let symbols: Promise<unknown> | undefined;

/**
 * An icon in the colour of the text around it, by default 24 pixels large: `<qv-icon name="qv-icons-cart" />`. The name
 * may also be that of a Material symbol, such as "ms-home" or, filled, "ms-home-fill". Run `node scripts/icons.mjs`
 * after using a symbol for the first time.
 */
@Component({
  selector: 'qv-icon',
  template: `
    <svg aria-hidden="true"><use [attr.href]="'#' + id" /></svg>
  `,
})
export class QvIcon implements OnInit {
  readonly name = input.required<string>();

  /** Loads the remaining icons if this one is missing. At first, the page contains only those of the home screen. */
  ngOnInit(): void {
    if (!document.getElementById(this.id)) symbols ??= fetchPart(() => import('./symbols'));
  }

  protected get id(): string {
    return this.name().replace('#', '');
  }
}
