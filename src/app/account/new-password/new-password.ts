import { Component, input } from '@angular/core';
import { ControlContainer, FormsModule, NgForm } from '@angular/forms';
import { TranslatePipe } from '../../frame/filters/translate';
import { Checked, ProblemOf } from '../../frame/widgets/checked';
import { ConfirmPassword } from '../../frame/widgets/confirm-password';
import { PasswordEye } from '../../frame/widgets/password-eye';
import { filled, isNewPassword } from '../field-checks';

/** The two fields in which a shopper chooses a password; they belong to the form around them. */
@Component({
  selector: 'new-password',
  imports: [Checked, ConfirmPassword, FormsModule, PasswordEye, ProblemOf, TranslatePipe],
  viewProviders: [{ provide: ControlContainer, useExisting: NgForm }],
  template: `
    <label class="field">
      <span>{{ 'Password' | translate }}{{ mark() }}</span>
      <input
        #password="checked"
        name="password"
        type="password"
        autocomplete="new-password"
        enterkeyhint="next"
        [check]="isNewPassword"
        [(ngModel)]="chosen().password"
      />
      <password-eye [toggles]="eyesToggle()" />
      <small [problemOf]="password"></small>
    </label>
    <label class="field">
      <span>{{ 'Confirm Password' | translate }}{{ mark() }}</span>
      <input
        #confirmation="checked"
        name="confirmPassword"
        type="password"
        autocomplete="new-password"
        enterkeyhint="done"
        [check]="isConfirmed"
        [confirmPassword]="chosen().password"
        [(ngModel)]="chosen().confirmPassword"
      />
      <password-eye [toggles]="eyesToggle()" />
      <small [problemOf]="confirmation"></small>
    </label>
  `,
  styles: ':host { display: contents; }',
})
export class NewPassword {
  /** Takes what is typed. */
  readonly chosen = input.required<{ password?: string; confirmPassword?: string }>();
  readonly longest = input(Infinity);
  /** Follows the labels where a form marks what must be filled in. */
  readonly mark = input('');
  /** A tap shows a password until the next one; else it shows while its eye is held. */
  readonly eyesToggle = input(false);
  protected readonly isNewPassword = (password: string) => isNewPassword(this.longest())(password);
  protected readonly isConfirmed = filled('Confirm Password');
}
