import { Component, input } from '@angular/core';
import { ControlContainer, NgForm } from '@angular/forms';
import { TranslatePipe } from '../../frame/filters/translate';
import { newPasswordCheck } from '../field-checks';
import { PersonField } from '../person-field';

/** The two fields in which a shopper chooses a password; they belong to the form around them. */
@Component({
  selector: 'new-password',
  imports: [PersonField, TranslatePipe],
  viewProviders: [{ provide: ControlContainer, useExisting: NgForm }],
  template: `
    <person-field
      field="password"
      [label]="('Password' | translate) + mark()"
      [check]="newPasswordProblem"
      [eyeToggles]="eyeToggles()"
      [(value)]="chosen().password"
    />
    <person-field
      field="confirmPassword"
      enterkeyhint="done"
      [label]="('Confirm Password' | translate) + mark()"
      [sameAs]="chosen().password"
      [eyeToggles]="eyeToggles()"
      [(value)]="chosen().confirmPassword"
    />
  `,
  styles: ':host { display: contents; }',
})
export class NewPassword {
  /** The component writes the typed passwords into this object. */
  readonly chosen = input.required<{ password?: string; confirmPassword?: string }>();
  readonly longest = input(Infinity);
  /** Text after the labels, such as an asterisk for required fields. */
  readonly mark = input('');
  /**
   * Whether a tap on the eye in a field shows the password until the next tap. Otherwise, the password is visible only
   * while the eye is pressed.
   */
  readonly eyeToggles = input(false);
  protected readonly newPasswordProblem = (password: string) => newPasswordCheck(this.longest())(password);
}
