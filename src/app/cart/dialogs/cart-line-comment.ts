import { Component, OnInit, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';
import type { NewLine } from '../types';

const LONGEST = 100;

/** Lets the shopper write a comment for the people who pack the product. Returns the text. */
@Component({
  selector: 'qv-cart-line-comment',
  imports: [FILTERS, QvDialog],
  template: `
    <qv-dialog class="in-steps" [heading]="'Add comment' | translate">
      <label class="field" for="comment-area">
        <span class="own-direction">{{ line().product.names | name: 'short' }}</span>
        <textarea
          #area
          cdkFocusInitial
          id="comment-area"
          rows="3"
          [maxLength]="longest"
          [placeholder]="'Type your comment here' | translate"
          [value]="text"
          (input)="text = area.value"
        ></textarea>
        <small class="hint">
          <bdi dir="ltr">{{ text.length }} / {{ longest }}</bdi>
        </small>
      </label>
      <button type="button" class="button" actions (click)="dialog.hide(text)">{{ 'Save' | translate }}</button>
      <button type="button" class="button second" actions (click)="dialog.cancel()">{{ 'Cancel' | translate }}</button>
    </qv-dialog>
  `,
})
export class CartLineComment implements OnInit {
  protected readonly dialog = inject(OpenDialog);
  readonly line = input.required<Pick<NewLine, 'product' | 'comments'>>();
  protected readonly longest = LONGEST;
  protected text = '';

  ngOnInit(): void {
    this.text = this.line().comments ?? '';
  }
}
