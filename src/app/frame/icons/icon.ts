import { Component, input } from '@angular/core';

/**
 * An icon in the colour and size of its text: `<qv-icon name="qv-icons-cart" />`, or any Material symbol as
 * "ms-home", filled "ms-home-fill" (`node scripts/icons.mjs` draws newly named ones).
 */
@Component({
  selector: 'qv-icon',
  template: `
    <svg aria-hidden="true"><use [attr.href]="'#' + name().replace('#', '')" /></svg>
  `,
})
export class QvIcon {
  readonly name = input.required<string>();
}
