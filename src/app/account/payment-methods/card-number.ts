import { Component, booleanAttribute, input } from '@angular/core';

/** A card by its last digits, on one line: where that is short, it has fewer stars. */
@Component({
  selector: 'card-number',
  template: '<bdi dir="ltr"><span>{{ isLong() ? "*** " : "" }}**** **** ****</span>&nbsp;{{ digits() }}</bdi>',
  styles: `
    bdi {
      display: inline-flex;
      max-width: 100%;
      font-variant-numeric: tabular-nums;
      white-space: nowrap;
    }

    span {
      display: flex;
      justify-content: flex-end;
      overflow: hidden;
    }
  `,
})
export class CardNumber {
  readonly digits = input.required<string | undefined>();
  /** Of nineteen digits, as EBT cards and vouchers are. */
  readonly isLong = input(false, { transform: booleanAttribute });
}
