import { Component, inject, input, output } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';
import { ChooseAreaCtrl } from './choose-area-ctrl';

/** Asks for the email address of a shopper whose area isn't served yet, so that the retailer can notify them later. */
@Component({
  selector: 'qv-area-not-found',
  imports: [FormsModule, TranslatePipe],
  template: `
    <form #form="ngForm" (ngSubmit)="ctrl.areaNotFoundLog()">
      <input
        id="emailAddress"
        type="email"
        name="email"
        autocomplete="email"
        required
        email
        [attr.aria-label]="'Email Address' | translate"
        [placeholder]="'Email Address' | translate"
        [(ngModel)]="ctrl.userEmail"
      />
      <button
        type="submit"
        class="button wide"
        [disabled]="form.invalid"
        [attr.aria-busy]="ctrl.areaNotFoundLog.isRunning"
      >
        {{ 'Keep in touch' | translate }}
      </button>
    </form>
    <button type="button" class="button text" (click)="retry.emit()">{{ ctrl.retryText }}</button>
    @if (contact()) {
      <p class="hint">{{ contact() }}</p>
    } @else if (phone) {
      <p class="hint">
        {{ 'Customer Service' | translate }}
        <a [href]="'tel:' + phone" dir="ltr">{{ phone }}</a>
      </p>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      gap: var(--s2);
      align-items: center;
      margin-block-start: var(--s4);
    }

    form {
      display: grid;
      gap: var(--s3);
      width: 100%;
    }
  `,
})
export class AreaNotFound {
  protected readonly ctrl = inject(ChooseAreaCtrl);
  protected readonly phone = inject(Config).retailer?.contactPhone;
  /** The retailer's own text about how to contact the shop. */
  readonly contact = input<string>();
  readonly retry = output();
}
