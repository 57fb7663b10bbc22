import { Component, input, model } from '@angular/core';
import { ControlContainer, FormsModule, NgForm } from '@angular/forms';
import { TranslatePipe } from '../../frame/filters/translate';
import { Check, Checked, ProblemOf } from '../../frame/widgets/checked';
import { TypedAs } from '../../frame/widgets/typed-as';

/** The field for where a one-time code is to go; it belongs to the form around it. */
@Component({
  selector: 'phone-or-email',
  imports: [Checked, FormsModule, ProblemOf, TranslatePipe, TypedAs],
  viewProviders: [{ provide: ControlContainer, useExisting: NgForm }],
  template: `
    @if (isByPhone()) {
      <label class="field">
        <span>{{ 'Phone number' | translate }}{{ mark() }}</span>
        <input
          #phone="checked"
          name="phone"
          type="tel"
          typedAs="phone"
          autocomplete="tel"
          enterkeyhint="send"
          [check]="check()"
          [(ngModel)]="credential"
        />
        <small [problemOf]="phone"></small>
      </label>
    } @else {
      <label class="field">
        <span>{{ 'Email' | translate }}{{ mark() }}</span>
        <input
          #email="checked"
          name="email"
          type="email"
          autocomplete="email"
          enterkeyhint="send"
          [check]="check()"
          [(ngModel)]="credential"
        />
        <small [problemOf]="email"></small>
      </label>
    }
  `,
  styles: ':host { display: contents; }',
})
export class PhoneOrEmail {
  readonly isByPhone = input.required<boolean>();
  readonly check = input.required<Check>();
  readonly credential = model.required<string>();
  /** Follows the label where a form marks what must be filled in. */
  readonly mark = input('');
}
