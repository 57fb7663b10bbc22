import { Component, ElementRef, Injector, inject } from '@angular/core';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { focusHeading } from '../../frame/widgets/focus-heading';
import { UpdateOrderV2Ctrl } from './update-order-v2';

/** The last step of the dialog, which confirms that the order has been updated. */
@Component({
  selector: 'update-order-finish',
  imports: [QvDialog, QvIcon, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Your order has been updated' | translate" [isHeadingUnseen]="true" [close]="close">
      <div class="empty">
        <qv-icon name="qv-icons-v" />
        <h2>{{ 'Your order has been updated' | translate }}</h2>
        <p>{{ 'Order ID' | translate: ':' }} {{ dialog.orderId() }}</p>
        <p>
          {{ 'Please check your email for order details' | translate }}.
          <br />
          {{ 'Thank you' | translate: '!' }}
        </p>
      </div>
      <button type="button" class="button" actions (click)="dialog.goToHomePage()">
        {{ 'Back To Home Page' | translate }}
      </button>
    </qv-dialog>
  `,
  styles: `
    .empty > qv-icon {
      color: var(--success);
    }
  `,
})
export class UpdateOrderFinish {
  protected readonly dialog = inject(UpdateOrderV2Ctrl);
  protected readonly close = () => void this.dialog.close();

  constructor() {
    focusHeading(inject(Injector), inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
  }
}
