import { Component, input, model } from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';
import { isPhoneForCode } from '../field-checks';
import { PersonField } from '../person-field';

/**
 * The field for the phone number or e-mail address to which a one-time code is sent. It belongs to the form around it.
 */
@Component({
  selector: 'phone-or-email',
  imports: [PersonField, TranslatePipe],
  template: `
    @if (isByPhone()) {
      <person-field
        field="phoneNumber"
        enterkeyhint="send"
        [label]="('Phone number' | translate) + mark()"
        [check]="isPhone()"
        [(value)]="credential"
      />
    } @else {
      <person-field field="email" enterkeyhint="send" [label]="('Email' | translate) + mark()" [(value)]="credential" />
    }
  `,
  styles: ':host { display: contents; }',
})
export class PhoneOrEmail {
  readonly isByPhone = input.required<boolean>();
  readonly isPhone = input(isPhoneForCode);
  readonly credential = model.required<string>();
  /** Text after the label, such as an asterisk for required fields. */
  readonly mark = input('');
}
