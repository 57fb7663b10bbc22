import { Component, input } from '@angular/core';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { RetailerPicture } from './retailer-picture';

/** A dialog on the shopper's way in: the retailer's picture above a form of one column, with its buttons. */
@Component({
  selector: 'qv-account-dialog',
  imports: [QvDialog, RetailerPicture],
  template: `
    <qv-dialog [heading]="heading()" [isHeadingUnseen]="isHeadingUnseen()" [close]="close()" [back]="back()">
      <div class="column stack">
        <qv-retailer-picture [picture]="picture()" />
        <ng-content />
      </div>
    </qv-dialog>
  `,
  styles: `
    /* The way back stays in sight above a long form. */
    :host {
      display: contents;
    }

    .column {
      padding-block-end: var(--s6);
    }
  `,
})
export class AccountDialog {
  readonly heading = input<string>();
  /** As for `QvDialog`, like the two below. */
  readonly isHeadingUnseen = input(false);
  /** In place of the retailer's. */
  readonly picture = input<string>();
  readonly close = input.required<(() => void) | null>();
  readonly back = input<(() => void) | null>(null);
}
