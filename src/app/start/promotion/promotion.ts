import { Component, inject, input } from '@angular/core';
import type { Promotion } from '../../frame/config/types';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';

/** Shows what a shopper gets for following an invitation. */
@Component({
  selector: 'promotion-dialog',
  imports: [FILTERS, QvDialog, QvIcon],
  template: `
    <qv-dialog [heading]="'Congratulations' | translate: '!'" [close]="null">
      <div class="empty">
        <qv-icon name="qv-icons-promotion" />
        <p>{{ promotion().invitationPromotionDescription || promotion().name }}</p>
        @for (names of promotion().names; track $index) {
          <b>{{ names | name: 'long' }}</b>
        }
      </div>
      <button type="button" class="button" actions (click)="dialog.hide()">
        {{ (promotion().names?.length ? 'Continue Shopping' : 'Shop Now') | translate }}
      </button>
    </qv-dialog>
  `,
})
export class PromotionDialog {
  protected readonly dialog = inject(OpenDialog);
  readonly promotion = input.required<Promotion>();
}
