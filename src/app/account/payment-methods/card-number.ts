import { Component, booleanAttribute, input } from '@angular/core';

/** A card by its last digits, on one line: where that is short, it has fewer stars. */
@Component({
  selector: 'card-number',
  template: '<bdi dir="ltr"><span>{{ isLong() ? "*** " : "" }}**** **** ****&nbsp;{{ digits() }}</span></bdi>',
  styles: `
    /* Of a number that has to break only the last line is seen. */
    bdi {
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
