import { Component, inject } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/** The shopper has been found among the club's members. Answers where they want to go. */
@Component({
  selector: 'qv-after-register',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'after_register_title' | translate: '!'" [close]="null">
      <p>{{ 'You can now enjoy the club specials' | translate }}</p>
      <button type="button" class="button" actions (click)="design.hide('home')">
        {{ 'to_home_page' | translate }}
      </button>
      <button type="button" class="button second" actions (click)="design.hide('clubs')">
        {{ 'BACK TO LOYALTY CLUBS' | translate }}
      </button>
    </qv-dialog>
  `,
})
export class AfterRegister {
  protected readonly design = inject(MDesign);
}
