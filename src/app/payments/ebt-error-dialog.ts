import { Component, inject, input } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../frame/filters/translate';

/** What the back end says of a failed EBT payment, in its own words. */
export interface EbtError {
  xErrorCode: string | number;
  details: { title?: string; explanation?: string; instructions?: string };
}

@Component({
  selector: 'qv-ebt-error-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="error().details.title" [close]="null">
      <p>
        <bdi>{{ error().details.explanation }}</bdi>
      </p>
      <p>
        <bdi>{{ error().details.instructions }}</bdi>
      </p>
      <p class="hint">{{ 'Error code' | translate: ':' }} {{ error().xErrorCode }}</p>
      <button type="button" class="button" actions (click)="design.hide()">{{ 'Close' | translate }}</button>
    </qv-dialog>
  `,
  styles: 'p + p { margin-block-start: var(--s3); }',
})
export class EbtErrorDialog {
  protected readonly design = inject(MDesign);
  readonly error = input.required<EbtError>();
}
