import { Component, input } from '@angular/core';
import { ControlContainer, FormsModule, NgForm } from '@angular/forms';
import { PhoneCodes } from '../../../account/phone-codes';
import { TranslatePipe } from '../../../frame/filters/translate';
import { TypedAs } from '../../../frame/widgets/typed-as';
import { OrderPhone } from '../order-phone';

/**
 * The field for the order's mobile phone number. If the retailer has rules for such numbers, a new number is entered in
 * several fields, one for each part.
 */
@Component({
  selector: 'mobile-input',
  imports: [FormsModule, PhoneCodes, TranslatePipe, TypedAs],
  templateUrl: './mobile-input.html',
  viewProviders: [{ provide: ControlContainer, useExisting: NgForm }],
})
export class MobileInput {
  readonly phone = input.required<OrderPhone>();
  readonly showErrors = input(false);
  protected isLeft = false;

  protected get isWrong(): boolean {
    return (this.showErrors() || this.isLeft) && !this.phone().isValid;
  }

  /** If the retailer has rules for phone numbers, replaces the field with separate fields for the parts. */
  protected openPartFields(): void {
    const phone = this.phone();
    if (!phone.rules) return;
    phone.editMode = true;
    setTimeout(() => {
      // The removed field has lost the focus. That must not mark the new fields as wrong.
      this.isLeft = false;
      document.getElementById('phone_number')?.focus();
    });
  }

  protected get isEmpty(): boolean {
    const { isInParts, mobilePhone } = this.phone();
    return !(isInParts ? mobilePhone.customPhoneNumber : mobilePhone.phoneNumber)?.trim();
  }
}
