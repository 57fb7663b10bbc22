import { Component, input, output } from '@angular/core';
import { ControlContainer, FormsModule, NgForm } from '@angular/forms';
import { Check, Checked, ProblemOf } from '../frame/widgets/checked';
import { ConfirmPassword } from '../frame/widgets/confirm-password';
import { PasswordEye } from '../frame/widgets/password-eye';
import { TypedAs } from '../frame/widgets/typed-as';
import { today } from './birth-date';
import { all, filled, isAnyPhone, isBirthDate, isEmail, isFirstName, isLastName, isPersonalId } from './field-checks';

/** What a phone fills in by itself, with which keyboard the rest is typed, and what is right. */
const FIELDS = {
  firstName: { type: 'text', typedAs: 'text', autocomplete: 'given-name', check: isFirstName },
  lastName: { type: 'text', typedAs: 'text', autocomplete: 'family-name', check: isLastName },
  phoneNumber: { type: 'tel', typedAs: 'phone', autocomplete: 'tel', check: isAnyPhone },
  phone: { type: 'tel', typedAs: 'phone', autocomplete: 'tel', check: all() },
  birthDate: { type: 'date', typedAs: 'text', autocomplete: 'bday', check: isBirthDate },
  personalId: { type: 'text', typedAs: 'digits', autocomplete: 'off', check: isPersonalId },
  code: { type: 'text', typedAs: 'text', autocomplete: 'off', check: filled('Reset code') },
  email: { type: 'email', typedAs: 'text', autocomplete: 'email', check: isEmail },
  password: { type: 'password', typedAs: 'password', autocomplete: 'new-password', check: filled('Password') },
  confirmPassword: {
    type: 'password',
    typedAs: 'password',
    autocomplete: 'new-password',
    check: filled('Confirm Password'),
  },
} as const;

/**
 * A field of the form around it that asks who somebody is:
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
  /** In place of the usual rule. */
  readonly check = input<Check>();
  /** In place of the usual one: who logs in has a password already. */
  readonly autocomplete = input<string>();
  readonly inputId = input<string>();
  readonly placeholder = input<string>();
  readonly enterkeyhint = input('next');
  /** The password that has to be typed again. */
  readonly sameAs = input<string | null | undefined>(null);
  /** A tap shows a password until the next one; else it shows while its eye is held. */
  readonly eyeToggles = input(false);
}
