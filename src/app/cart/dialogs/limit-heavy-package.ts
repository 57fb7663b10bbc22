import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import type { Product } from '../../product/product';

/** Says how many products with a certain tag an order may contain, and lists those that count. */
@Component({
  selector: 'qv-limit-heavy-package',
  imports: [FILTERS, QvDialog, QvIcon],
  template: `
    <qv-dialog [close]="null">
      <h2>
        {{ 'you_can_not_add_more_than' | translate }}
        <strong>{{ maxQuantity() }}</strong>
        {{ 'items_marked_with_symbol' | translate: maxQuantity() }}
      </h2>
      <p>
        @if (iconUrl(); as url) {
          <img [src]="url" alt="" width="40" height="40" />
        } @else {
          <qv-icon name="qv-icons-heavy-limitation-tag" />
        }
        {{ displayName() }}
      </p>
      <ul>
        @for (product of products(); track product) {
          <li class="own-direction">{{ product.names | name: 'short' }}</li>
        }
      </ul>
      <button type="button" class="button" actions (click)="dialog.cancel()">{{ 'OK' | translate }}</button>
    </qv-dialog>
  `,
  styles: `
    p {
      display: flex;
      gap: var(--s3);
      align-items: center;
      margin-block-start: var(--s4);
    }

    qv-icon {
      font-size: 40px;
    }
  `,
})
export class LimitHeavyPackageDialog {
  protected readonly dialog = inject(OpenDialog);
  readonly maxQuantity = input.required<number>();
  readonly displayName = input<string>();
  readonly iconUrl = input<string>();
  readonly products = input<Product[]>([]);
}
