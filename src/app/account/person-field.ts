import { Component, input, output } from '@angular/core';
import { ControlContainer, FormsModule, NgForm } from '@angular/forms';
import { Check, Checked, ProblemOf } from '../frame/widgets/checked';
import { ConfirmPassword } from '../frame/widgets/confirm-password';
import { PasswordEye } from '../frame/widgets/password-eye';
import { TypedAs } from '../frame/widgets/typed-as';
import { today } from './birth-date';
import {
  allOf,
  requiredField,
  isAnyPhone,
  isBirthDate,
  isEmail,
  isFirstName,
  isLastName,
  isPersonalId,
} from './field-checks';

/** The input type, keyboard, autocompletion and check of each field. */
const FIELDS = {
  firstName: { type: 'text', typedAs: 'text', autocomplete: 'given-name', check: isFirstName },
  lastName: { type: 'text', typedAs: 'text', autocomplete: 'family-name', check: isLastName },
  phoneNumber: { type: 'tel', typedAs: 'phone', autocomplete: 'tel', check: isAnyPhone },
  phone: { type: 'tel', typedAs: 'phone', autocomplete: 'tel', check: allOf() },
  birthDate: { type: 'date', typedAs: 'text', autocomplete: 'bday', check: isBirthDate },
  personalId: { type: 'text', typedAs: 'digits', autocomplete: 'off', check: isPersonalId },
  code: { type: 'text', typedAs: 'text', autocomplete: 'off', check: requiredField('Reset code') },
  email: { type: 'email', typedAs: 'text', autocomplete: 'email', check: isEmail },
  password: { type: 'password', typedAs: 'password', autocomplete: 'new-password', check: requiredField('Password') },
  confirmPassword: {
    type: 'password',
    typedAs: 'password',
    autocomplete: 'new-password',
    check: requiredField('Confirm Password'),
  },
} as const;

/**
 * A form field for a personal detail, such as a name or phone number. It belongs to the form around it:
 *
 *     <person-field field="email" [label]="'Email' | translate" [(value)]="user.email" />
 */
@Component({
  selector: 'person-field',
  imports: [Checked, ConfirmPassword, FormsModule, PasswordEye, ProblemOf, TypedAs],
  viewProviders: [{ provide: ControlContainer, useExisting: NgForm }],
  template: `
    @let kind = fields[field()];
    <label class="field">
      <span>{{ label() }}</span>
      <input
        #input="checked"
        [attr.enterkeyhint]="enterkeyhint()"
        [attr.id]="inputId()"
        [attr.name]="field()"
        [name]="field()"
        [type]="kind.type"
        [attr.max]="kind.type === 'date' ? today : null"
        [attr.placeholder]="placeholder()"
        [autocomplete]="autocomplete() ?? kind.autocomplete"
        [typedAs]="kind.typedAs"
        [check]="check() ?? kind.check"
        [confirmPassword]="sameAs()"
        [ngModel]="value()"
        (ngModelChange)="valueChange.emit($event)"
      />
      @if (kind.type === 'password') {
        <password-eye [toggles]="eyeToggles()" />
      }
      <ng-content />
      <small [problemOf]="input"></small>
    </label>
  `,
  styles: ':host { display: contents; }',
})
export class PersonField {
  protected readonly fields = FIELDS;
  protected readonly today = today();
  readonly field = input.required<keyof typeof FIELDS>();
  readonly label = input.required<string>();
  readonly value = input.required<string | null | undefined>();
  readonly valueChange = output<string>();
  /** Replaces the field's default check. */
  readonly check = input<Check>();
  /** Replaces the field's default autocompletion, for example by "current-password" in a login. */
  readonly autocomplete = input<string>();
  readonly inputId = input<string>();
  readonly placeholder = input<string>();
  readonly enterkeyhint = input('next');
  /** The password that has to be repeated in this field. */
  readonly sameAs = input<string | null | undefined>(null);
  /**
   * Whether a tap on the eye shows the password until the next tap. Otherwise, the password is visible only while the
   * eye is pressed.
   */
  readonly eyeToggles = input(false);
}
