import { Component, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { OpenDialog } from '../frame/dialogs/open-dialog';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../frame/filters/translate';
import { QvFileInput } from '../frame/widgets/file-input';

/** A comment that is being written. */
export interface Draft {
  comment: string;
  attachment?: File | null;
}

/** The dialog for adding a comment to a ticket. Returns the text and the attached file. */
@Component({
  selector: 'qv-add-ticket',
  imports: [FormsModule, QvDialog, QvFileInput, TranslatePipe],
  template: `
    <qv-dialog class="in-steps" [heading]="'Add comment' | translate" [close]="null">
      <label class="field">
        <span>{{ 'Write a comment' | translate }}...</span>
        <textarea rows="4" maxlength="100" [(ngModel)]="draft().comment"></textarea>
        <small class="hint">{{ draft().comment.length }}/100</small>
      </label>
      <qv-file-input [placeholder]="'Drag files or browse...' | translate" [(qvModel)]="draft().attachment" />
      <!-- A picture isn't sent without a text. -->
      <button type="button" class="button" actions [disabled]="!draft().comment.trim()" (click)="dialog.hide(draft())">
        {{ 'Send' | translate }}
      </button>
      <button type="button" class="button second" actions (click)="dialog.cancel()">{{ 'Cancel' | translate }}</button>
    </qv-dialog>
  `,
  styles: 'qv-file-input { margin-block-start: var(--s3); }',
})
export class AddTicket {
  protected readonly dialog = inject(OpenDialog);
  /**
   * The dialog writes the comment into this object. The caller can pass the object again to restore an unsent comment.
   */
  readonly draft = input<Draft>({ comment: '' });
}
