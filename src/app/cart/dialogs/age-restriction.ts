import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';

/** Asks whether the shopper is old enough. If they aren't, says that they can't buy the product, then closes. */
@Component({
  selector: 'qv-age-restriction',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [close]="null">
      <b class="age" dir="ltr">+{{ ageLimit() }}</b>
      @if (cantPurchase) {
        <h2>{{ 'Sorry' | translate }}...</h2>
        <p>{{ 'You cannot purchase' | translate }} {{ 'this item' | translate }}</p>
      } @else {
        <h2>{{ 'verify_1' | translate }} {{ 'verify_2' | translate }}</h2>
        <p>{{ 'verify_3' | translate }} {{ ageLimit() }}</p>
        <p>{{ (('verify_4' | translate) + ' ' + ('verify_5' | translate)).trim() }}.</p>
        <button type="button" class="button choice" (click)="dialog.hide(true)">
          <span>
            {{ 'verify_6' | translate }}
            <b>{{ 'verify_7' | translate }}</b>
            {{ 'verify_8' | translate }} {{ ageLimit() }} {{ 'years' | translate: ageLimit() }}
          </span>
        </button>
        <button type="button" class="button choice second" (click)="cantPurchaseTrue()">
          <span>
            {{ 'verify_6' | translate }}
            <b>{{ 'verify_9' | translate }}</b>
            {{ 'verify_8' | translate }} {{ ageLimit() }} {{ 'years' | translate: ageLimit() }}
          </span>
        </button>
      }
    </qv-dialog>
  `,
  styles: `
    :host {
      text-align: center;
    }

    .age {
      display: inline-grid;
      place-items: center;
      width: 64px;
      height: 64px;
      margin-block-end: var(--s3);
      border-radius: var(--round);
      background: var(--warning-soft);
      color: var(--warning);
      font-size: var(--size-l);
    }

    p {
      margin-block-start: var(--s2);
    }

    .choice {
      width: 100%;
      margin-block-start: var(--s3);
    }
  `,
})
export class AgeRestrictionDialog {
  protected readonly dialog = inject(OpenDialog);
  protected cantPurchase = false;
  readonly ageLimit = input.required<number>();

  protected cantPurchaseTrue(): void {
    this.cantPurchase = true;
    setTimeout(() => this.dialog.hide(false), 3000);
  }
}
