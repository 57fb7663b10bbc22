import { Component, inject, input } from '@angular/core';
import type { Area } from '../../frame/config/types';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/**
 * Tells the shopper that their address wasn't found. Returns the area with which they want to continue, if there is
 * one. No screen opens this dialog yet.
 */
@Component({
  selector: 'qv-unrecognized-address',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="heading | translate" [close]="null">
      <ng-container actions>
        @if (defaultArea(); as area) {
          <button type="button" class="button" (click)="dialog.hide(area)">{{ 'Continue anyway' | translate }}</button>
          <button type="button" class="button second" (click)="dialog.cancel()">{{ 'Cancel' | translate }}</button>
        } @else {
          <button type="button" class="button" (click)="dialog.hide()">{{ 'OK' | translate }}</button>
        }
      </ng-container>
    </qv-dialog>
  `,
})
export class UnrecognizedAddress {
  protected readonly heading = "We didn't recognize the address you entered";
  protected readonly dialog = inject(OpenDialog);
  readonly defaultArea = input<Area>();
}
