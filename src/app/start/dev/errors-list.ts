import { Component, ErrorHandler, inject } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import type { Errors } from '../errors';

/** Lists the latest errors, for developers on a phone. Opened from `DevMenu`. */
@Component({
  selector: 'qv-dev-errors-list',
  imports: [QvDialog],
  template: `
    <qv-dialog heading="Errors list" [close]="null">
      @for (error of errors.latest; track error) {
        <button type="button" class="card" (click)="showError(error, $event)">
          <b>{{ error.message }}</b>
          <small>{{ error.stack }}</small>
        </button>
      }
      <button type="button" class="button" actions (click)="dialog.hide()">Close</button>
    </qv-dialog>
  `,
  styles: '.card { display: block; width: 100%; margin-block-end: var(--s2); padding: var(--s3); }',
})
export class DevErrorsList {
  private readonly design = inject(MDesign);
  protected readonly dialog = inject(OpenDialog);
  protected readonly errors = inject(ErrorHandler) as Errors;

  protected showError({ message, stack }: Error, event: Event): void {
    void this.design.alert({ title: message, content: stack }, event);
  }
}
