import { Component, input, model } from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';
import { isPhoneForCode } from '../field-checks';
import { PersonField } from '../person-field';

/** The field for where a one-time code is to go; it belongs to the form around it. */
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
  /** Follows the label where a form marks what must be filled in. */
  readonly mark = input('');
}
