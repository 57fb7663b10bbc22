import { Component, inject } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { PHONE_TYPES } from '../../account/enums';
import { TranslatePipe } from '../../frame/filters/translate';
import { CheckoutProcessCtrl } from '../process/process';
import { STEPS } from '../step-order';

/** Who gets the order, and where. */
@Component({
  selector: 'checkout-address',
  imports: [FormsModule, TranslatePipe],
  template: `
    <form id="address_form" novalidate>
      @for (field of fields; track field.name) {
        <label class="field">
          <span>{{ field.label | translate }}</span>
          <input
            [id]="field.id"
            [name]="field.name"
            [type]="field.name === 'phone' ? 'tel' : 'text'"
            [attr.autocomplete]="field.autocomplete"
            [(ngModel)]="details[field.name]"
          />
        </label>
      }
    </form>
  `,
  styles: 'form { display: grid; gap: var(--s4); }',
})
export class CheckoutAddressCtrl {
  private readonly wizard = inject(CheckoutProcessCtrl);
  protected readonly details = (this.wizard.addressDetails ??= this.stored());
  protected readonly fields = (
    [
      { name: 'friendlyName', label: 'Name', id: 'friendly_name', autocomplete: 'name' },
      { name: 'phone', label: 'Phone', id: 'phone_number', autocomplete: 'tel' },
      { name: 'city', label: 'City', id: 'city_input', autocomplete: 'address-level2' },
      { name: 'text1', label: 'Address', id: 'address_input', autocomplete: 'address-line1' },
    ] as const
  ).slice(0, this.wizard.isDelivery ? 4 : 2);

  constructor() {
    this.wizard.begin({
      nextView: () => this.wizard.goToState(STEPS.TIMES),
      validateView: () => {
        const missing = this.fields.find(({ name }) => !this.details[name]?.trim());
        return missing && { selector: `#${missing.id}` };
      },
      counted: { step: 2, option: 'user address' },
    });
  }

  private stored() {
    const { addresses = [], phones = [], firstName = '', lastName = '' } = this.wizard.user.settings;
    const { id: addressId, ...address } = addresses[0] ?? {};
    const phone = phones.findLast(({ typeVal }) => typeVal === PHONE_TYPES.MOBILE)?.phoneNumber;
    return { ...address, addressId, phone, friendlyName: `${firstName} ${lastName}`.trim() };
  }
}
