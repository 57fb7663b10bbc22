import { Component, input } from '@angular/core';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { RetailerPicture } from './retailer-picture';

/** The layout of the dialogs for logging in, registering and verifying an account: the retailer's picture on top. */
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
    /* Lets the dialog inside fit its container. So only its content scrolls, and the back button stays visible. */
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
  /** Whether the heading is only for screen readers. */
  readonly isHeadingUnseen = input(false);
  /** URL of a picture that replaces the retailer's picture and logo. */
  readonly picture = input<string>();
  readonly close = input.required<(() => void) | null>();
  readonly back = input<(() => void) | null>(null);
}
