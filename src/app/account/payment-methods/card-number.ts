import { Component, booleanAttribute, input } from '@angular/core';

/**
 * The last digits of a card number, after asterisks for the others. It stays on one line, with fewer asterisks if there
 * is little space.
 */
@Component({
  selector: 'card-number',
  template: '<span><bdi dir="ltr">{{ isLong() ? "*** " : "" }}**** **** ****&nbsp;{{ digits() }}</bdi></span>',
  styles: `
    /* If the number has to wrap, only its last line is visible. */
    :host {
      display: inline-flex;
      align-items: flex-end;
      max-width: 100%;
      height: 1lh;
      overflow: hidden;
      font-variant-numeric: tabular-nums;
      vertical-align: bottom;
    }
  `,
})
export class CardNumber {
  readonly digits = input.required<string | undefined>();
  /** Whether the number has nineteen digits, like those of EBT cards and vouchers. */
  readonly isLong = input(false, { transform: booleanAttribute });
}
