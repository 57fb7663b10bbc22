import { Component, inject, input } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/** Welcomes a new member. Answers true for "OK" and nothing for the link to the member's card. */
@Component({
  selector: 'qv-loyalty-congratulations',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="customerName() + ('!' | translate)" [close]="null">
      <p>{{ 'Congradulations for joining the customers club' | translate }}</p>
      <p>
        <b>
          {{ 'Your club member number' | translate: ':' }}
          <bdi>{{ loyaltyId() }}</bdi>
        </b>
      </p>
      <button type="button" class="button" actions (click)="design.hide(true)">{{ 'OK' | translate }}</button>
      <button type="button" class="button text" actions (click)="design.hide()">
        {{ 'View club member details' | translate }}
      </button>
    </qv-dialog>
  `,
  styles: 'p + p { margin-block-start: var(--s3); }',
})
export class LoyaltyCongratulations {
  protected readonly design = inject(MDesign);
  readonly customerName = input.required<string>();
  readonly loyaltyId = input.required<string | number>();
}
