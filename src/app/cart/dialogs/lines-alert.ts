import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/** An alert with a list of products, for example those that were removed from the cart. */
@Component({
  selector: 'qv-lines-alert',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="heading() | translate" [close]="null">
      <ol>
        @for (line of lines(); track $index) {
          <li>{{ line }}</li>
        }
      </ol>
      <button type="button" class="button" actions (click)="dialog.hide()">{{ 'OK' | translate }}</button>
    </qv-dialog>
  `,
  styles: `
    ol {
      padding-inline-start: var(--s6);
      list-style: decimal;
    }

    li {
      padding-block: var(--s1);
    }
  `,
})
export class LinesAlert {
  protected readonly dialog = inject(OpenDialog);
  readonly heading = input.required<string>();
  readonly lines = input.required<string[]>();
}
