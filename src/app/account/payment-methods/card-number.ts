import { Component, booleanAttribute, input } from '@angular/core';

/** A card by its last digits, on one line: where that is short, it has fewer stars. */
@Component({
  selector: 'card-number',
  template: '<span><bdi dir="ltr">{{ isLong() ? "*** " : "" }}**** **** ****&nbsp;{{ digits() }}</bdi></span>',
  styles: `
    /* Of a number that has to break only the last line is seen. */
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
  /** Of nineteen digits, as EBT cards and vouchers are. */
  readonly isLong = input(false, { transform: booleanAttribute });
}
