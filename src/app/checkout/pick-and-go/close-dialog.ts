import { Component, inject } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/** Asks whether to stop shopping with the scanner. Closes with true, or with nothing. */
@Component({
  selector: 'qv-pick-and-go-close-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Pick & Go' | translate" [close]="null">
      {{ 'Are you sure you want to stop the' | translate }}
      <br />
      {{ 'Pick & Go service' | translate: '?' }}
      <button type="button" class="button" actions (click)="design.hide(true)">
        {{ 'STOP PICK & GO' | translate }}
      </button>
      <button type="button" class="button second" actions (click)="design.hide()">{{ 'CANCEL' | translate }}</button>
    </qv-dialog>
  `,
})
export class PickAndGoCloseDialog {
  protected readonly design = inject(MDesign);
}
