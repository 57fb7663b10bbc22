import { Component, inject } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/** The chosen slot was taken before the order was placed. */
@Component({
  selector: 'qv-unavailable-time-slots-alert',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Time slot unavailable' | translate" [close]="null">
      <p>
        {{ "We're sorry, this time slot is no longer available. Please select a different time" | translate }}
      </p>
      <button type="button" class="button" actions (click)="design.hide()">
        {{ 'Return to schedule' | translate }}
      </button>
    </qv-dialog>
  `,
})
export class UnavailableTimeSlotsAlert {
  protected readonly design = inject(MDesign);
}
