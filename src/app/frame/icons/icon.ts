import { Component, OnInit, input } from '@angular/core';
import { fetchPart } from '../fetch-part';

/** The code with all other icons. It is loaded when a screen needs an icon that the start page doesn't contain. */
let symbols: Promise<unknown> | undefined;

/**
 * An icon in the colour and size of the text around it: `<qv-icon name="qv-icons-cart" />`. The name may also be that
 * of a Material symbol, such as "ms-home" or, filled, "ms-home-fill". Run `node scripts/icons.mjs` after using a symbol
 * for the first time.
 */
@Component({
  selector: 'qv-icon',
  template: `
    <svg aria-hidden="true"><use [attr.href]="'#' + id" /></svg>
  `,
})
export class QvIcon implements OnInit {
  readonly name = input.required<string>();

  /** Loads the other icons if the start page doesn't contain this one. It contains only those of the home screen. */
  ngOnInit(): void {
    if (!document.getElementById(this.id)) symbols ??= fetchPart(() => import('./symbols'));
  }

  protected get id(): string {
    return this.name().replace('#', '');
  }
}
