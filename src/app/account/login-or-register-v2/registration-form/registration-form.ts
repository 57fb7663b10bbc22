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

/** Takes the details that the club wants, all of them or those that are missing. */
@Component({
  selector: 'qv-registration-form',
  imports: [Captcha, ConfirmPassword, FILTERS, FORM, PasswordEye, TypedAs],
  templateUrl: './registration-form.html',
})
export class RegistrationForm {
  readonly fields = input.required<ShownField[]>();
  /** Models that can't be changed. */
  readonly locked = input<string[]>([]);
  readonly consents = input.required<Consent[]>();
  readonly user = input.required<NewUser>();
  readonly wording = input.required<Wording>();
  readonly isSending = input(false);
  /** The form is filled in and sent. */
  readonly send = output();
}
