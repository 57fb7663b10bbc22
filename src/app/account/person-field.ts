import { Component, input, output } from '@angular/core';
import { ControlContainer, FormsModule, NgForm } from '@angular/forms';
import { Check, Checked, ProblemOf } from '../frame/widgets/checked';
import { TypedAs } from '../frame/widgets/typed-as';

/** What a phone fills in by itself, and with which keyboard the rest is typed. */
const FIELDS = {
  firstName: { type: 'text', typedAs: 'text', autocomplete: 'given-name' },
  lastName: { type: 'text', typedAs: 'text', autocomplete: 'family-name' },
  phoneNumber: { type: 'tel', typedAs: 'phone', autocomplete: 'tel' },
  email: { type: 'email', typedAs: 'text', autocomplete: 'email' },
} as const;

/**
 * A field of the form around it that asks who somebody is:
 *
 *     <person-field field="email" [label]="'Email' | translate" [check]="isEmail" [(value)]="user.email" />
 */
@Component({
  selector: 'person-field',
  imports: [Checked, FormsModule, ProblemOf, TypedAs],
  viewProviders: [{ provide: ControlContainer, useExisting: NgForm }],
  template: `
    <label class="field">
      <span>{{ label() }}</span>
      <input
        #input="checked"
        [attr.enterkeyhint]="enterkeyhint()"
        [attr.id]="inputId()"
        [attr.name]="field()"
        [name]="field()"
        [type]="fields[field()].type"
        [autocomplete]="fields[field()].autocomplete"
        [typedAs]="fields[field()].typedAs"
        [check]="check()"
        [ngModel]="value()"
        (ngModelChange)="valueChange.emit($event)"
      />
      <small [problemOf]="input"></small>
    </label>
  `,
  styles: ':host { display: contents; }',
})
export class PersonField {
  protected readonly fields = FIELDS;
  readonly field = input.required<keyof typeof FIELDS>();
  readonly label = input.required<string>();
  readonly check = input.required<Check>();
  readonly value = input.required<string | null | undefined>();
  readonly valueChange = output<string>();
  readonly inputId = input<string>();
  readonly enterkeyhint = input('next');
}
