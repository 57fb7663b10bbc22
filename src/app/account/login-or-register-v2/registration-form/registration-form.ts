import { Component, input, output } from '@angular/core';
import { FILTERS } from '../../../frame/filters/filters';
import { FORM } from '../../../frame/widgets/checked';
import { ConfirmPassword } from '../../../frame/widgets/confirm-password';
import { PasswordEye } from '../../../frame/widgets/password-eye';
import { TypedAs } from '../../../frame/widgets/typed-as';
import { Captcha } from '../../captcha/captcha';
import type { NewUser } from '../../registration';
import type { Consent } from '../consents';
import type { ShownField } from '../registration-fields';
import type { Wording } from '../unified-auth';

/** The form for registering in the shop and its loyalty club, or for adding details that are still missing. */
@Component({
  selector: 'qv-registration-form',
  imports: [Captcha, ConfirmPassword, FILTERS, FORM, PasswordEye, TypedAs],
  templateUrl: './registration-form.html',
})
export class RegistrationForm {
  readonly fields = input.required<ShownField[]>();
  /** The `model` of each field that the shopper can't change. */
  readonly locked = input<string[]>([]);
  readonly consents = input.required<Consent[]>();
  readonly user = input.required<NewUser>();
  readonly wording = input.required<Wording>();
  readonly isSending = input(false);
  /** Emitted when the shopper submits the form and all fields are valid. */
  readonly send = output();
}
