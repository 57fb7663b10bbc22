import { Component, inject, input } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/** Names lines that something happened to. */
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
      <button type="button" class="button" actions (click)="design.hide()">{{ 'OK' | translate }}</button>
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
  protected readonly design = inject(MDesign);
  readonly heading = input.required<string>();
  readonly lines = input.required<string[]>();
}
