import { Component, input } from '@angular/core';
import { ControlContainer, FormsModule, NgForm } from '@angular/forms';
import type { CustomPhoneValidation } from '../frame/config/types';
import { TranslatePipe } from '../frame/filters/translate';
import { isCodeAllowed } from './phone-parts';
import type { Phone } from './types';

/**
 * Lists of the retailer's country and area codes, for phone numbers that are entered in parts. The field for the rest
 * of the number goes inside:
 *
 *     <phone-codes name="mobile_phone" [phone]="phone" [rules]="rules"><input name="local" /></phone-codes>
 */
@Component({
  selector: 'phone-codes',
  imports: [FormsModule, TranslatePipe],
  viewProviders: [{ provide: ControlContainer, useExisting: NgForm }],
  template: `
    @for (part of parts; track part.key) {
      @if (rules()[part.codes]; as codes) {
        @if (codes.length) {
          <select
            [id]="name() + part.id"
            [name]="name() + part.id"
            [attr.autocomplete]="isFilled() ? part.autocomplete : 'off'"
            [attr.aria-label]="part.label | translate"
            [attr.aria-invalid]="isChecked() && !isListed(codes, phone()[part.key])"
            [(ngModel)]="phone()[part.key]"
          >
            @for (code of codes; track code) {
              <option [value]="code">{{ code }}</option>
            }
          </select>
        }
      }
    }
    <ng-content />
  `,
  // Phone numbers are written from left to right in every language.
  styles: `
    :host {
      display: flex;
      gap: var(--s2);
      direction: ltr;

      --turn: 1;
    }

    select {
      width: auto;
    }
  `,
})
export class PhoneCodes {
  readonly name = input.required<string>();
  readonly phone = input.required<Pick<Phone, 'countryCode' | 'areaCode'>>();
  readonly rules = input.required<CustomPhoneValidation>();
  /** Whether to mark a code as invalid if the retailer doesn't list it. */
  readonly isChecked = input(false);
  /** Whether the browser may fill in the codes of the shopper's own phone number. */
  readonly isFilled = input(false);

  protected readonly isListed = isCodeAllowed;
  protected readonly parts = [
    {
      key: 'countryCode',
      codes: 'countryCodes',
      id: '_country_code_select',
      label: 'Country code',
      autocomplete: 'tel-country-code',
    },
    { key: 'areaCode', codes: 'areaCodes', id: '_area_code_select', label: 'Area code', autocomplete: 'tel-area-code' },
  ] as const;
}
