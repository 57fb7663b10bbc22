import { Component, inject, input } from '@angular/core';
import { Cart } from '../../cart/cart';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/** Asks whether to edit a placed order. The order replaces what is in the cart. */
@Component({
  selector: 'qv-edit-order-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Edit Order' | translate" [close]="null">
      @if (hasLines) {
        <p>
          {{ 'The items in your shopping cart will be cleared if you choose to edit your previous order' | translate }}
        </p>
      } @else {
        <p>
          <b>{{ 'Do you want to remove / add items to your existing order' | translate: '?' }}</b>
        </p>
        <p class="notice warning">
          <span>
            <b>{{ 'Note' | translate }}</b>
            <br />
            {{ 'Prices and specials will change according to the update date' | translate }}
          </span>
        </p>
      }
      <button
        type="button"
        class="button"
        actions
        [disabled]="inProgress"
        [attr.aria-busy]="inProgress"
        (click)="start()"
      >
        {{ 'Edit Order' | translate }}
      </button>
      <button type="button" class="button second" actions [disabled]="inProgress" (click)="dialog.cancel()">
        {{ (hasLines ? 'Cancel' : 'Cancel update') | translate }}
      </button>
    </qv-dialog>
  `,
  styles: '.notice { margin-block-start: var(--s3); }',
})
export class EditOrderDialog {
  private readonly cart = inject(Cart);
  protected readonly dialog = inject(OpenDialog);
  protected inProgress = false;
  /** Whether the cart had lines when the shopper confirmed. It may have been emptied since then. */
  private hadLines?: boolean;
  /** Begins the edit. The dialog closes with the result. */
  readonly edit = input.required<() => Promise<unknown>>();

  /** Checked live until the shopper decides, because another tab may add products meanwhile. */
  protected get hasLines(): boolean {
    return this.hadLines ?? this.cart.getLines().length > 0;
  }

  protected async start(): Promise<void> {
    this.hadLines = this.hasLines;
    this.inProgress = true;
    await this.edit()().then(
      order => this.dialog.hide(order),
      error => this.dialog.cancel(error),
    );
  }
}
