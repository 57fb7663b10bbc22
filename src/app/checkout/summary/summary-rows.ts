import { Component, inject, input } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { IconButton } from '../../frame/widgets/icon-button';
import { showWeightDebitDialog } from '../../payments/weight-debit';
import type { Row } from './rows';

/** Shows the rows of a summary, each with a label and an amount. */
@Component({
  selector: 'dl[summaryRows]',
  imports: [FILTERS, IconButton, QvIcon],
  template: `
    @for (row of summaryRows(); track $index) {
      <div [class]="row.kind">
        <dt>
          @if (row.icon) {
            <qv-icon [name]="row.icon" />
          }
          {{ row.label }}
          @if (row.help) {
            <button icon="qv-icons-info" label="Weight debit" (click)="showWeightDebitDialog(design)"></button>
          }
        </dt>
        <dd class="price">
          @if (row.before) {
            <s>{{ row.before }}</s>
          }
          <bdi>{{ row.amount }}</bdi>
        </dd>
      </div>
    }
  `,
  styleUrl: './rows.scss',
})
export class SummaryRows {
  protected readonly design = inject(MDesign);
  protected readonly showWeightDebitDialog = showWeightDebitDialog;
  readonly summaryRows = input.required<Row[]>();
}

/** Shows the estimated total of an order, with a button that explains why it may change. */
@Component({
  selector: 'summary-total',
  imports: [FILTERS, IconButton],
  template: `
    <dl>
      <div class="total">
        <dt>
          {{ 'TOTAL' | translate }}
          <span>
            <small>({{ 'estimated' | translate }})</small>
            <button
              icon="qv-icons-info"
              label="Total (estimated)"
              [attr.aria-expanded]="isExplained"
              (click)="isExplained = !isExplained"
            ></button>
          </span>
        </dt>
        <dd class="price">{{ amount() | currency }}</dd>
      </div>
    </dl>
    @if (isExplained) {
      <p class="notice" role="status">
        {{
          'Once we complete picking your order, we adjust your final charge based on weight adjustments, substitutions & out of stock items'
            | translate
        }}.
      </p>
    }
  `,
  styleUrl: './rows.scss',
  styles: `
    :host {
      display: grid;
      gap: var(--s3);
    }
  `,
})
export class SummaryTotal {
  readonly amount = input.required<number>();
  protected isExplained = false;
}
