import { Component, inject, input, model } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';
import { TypedAs } from '../../frame/widgets/typed-as';

/** A field for the amount that a card or a voucher pays of the order. Rounds it to cents. */
@Component({
  selector: 'amount-field',
  imports: [FormsModule, TranslatePipe, TypedAs],
  template: `
    <label class="field">
      <span>{{ 'Amount to pay' | translate }}</span>
      <span class="box" [style.--letters]="symbol.length">
        <span>{{ symbol }}</span>
        <input
          typedAs="money"
          inputmode="decimal"
          autocomplete="off"
          [id]="inputId()"
          [attr.aria-invalid]="!!problem()"
          [attr.aria-describedby]="problem() ? inputId() + '_problem' : null"
          [ngModel]="amount()"
          [ngModelOptions]="{ standalone: true }"
          (ngModelChange)="amount.set($event)"
        />
      </span>
      @if (problem(); as problem) {
        <small class="problem" role="alert" [id]="inputId() + '_problem'">{{ problem | translate }}</small>
      }
    </label>
  `,
  styles: `
    .box {
      position: relative;
      display: block;
      direction: ltr;
      max-width: 200px;

      > span {
        position: absolute;
        inset-block: 0;
        inset-inline-start: var(--s3);
        display: grid;
        align-items: center;
        color: var(--text-soft);
      }
    }

    input {
      /* Leaves room for symbols such as "KWD". */
      padding-inline-start: calc(var(--s5) + var(--letters) * 1.4ch);
      font-variant-numeric: tabular-nums;
    }
  `,
})
export class AmountField {
  protected readonly symbol = inject(Config).retailer?.currencySymbol ?? '';
  readonly inputId = input.required<string>();
  readonly amount = model<number | null>();
  /** What is wrong with the amount. Shown below the field. */
  readonly problem = input<string>();
}
