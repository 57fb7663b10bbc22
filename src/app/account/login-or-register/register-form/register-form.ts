import { Component, DestroyRef, OnInit, inject, input, output } from '@angular/core';
import type { RetailerSettings } from '../../../frame/config/types';
import { Events } from '../../../frame/events';
import { FILTERS } from '../../../frame/filters/filters';
import { name } from '../../../frame/filters/name';
import { translate } from '../../../frame/filters/translate';
import type { HubRetailer } from '../../../frame/mobile-data';
import { FORM } from '../../../frame/widgets/checked';
import { Captcha } from '../../captcha/captcha';
import { isAccepted, isPhoneNumber } from '../../field-checks';
import { NewPassword } from '../../new-password/new-password';
import { OwnWindow, withLinksInNewWindow } from '../../own-window';
import { PersonField } from '../../person-field';
import type { NewUser } from '../../registration';
import { customText } from '../custom-text';

/**
 * The registration form. If the shop belongs to a hub (a portal for the shops of several retailers), shoppers who want
 * promotions may also have to agree to the hub's terms.
 */
@Component({
  selector: 'register-form',
  imports: [Captcha, FILTERS, FORM, NewPassword, OwnWindow, PersonField],
  templateUrl: './register-form.html',
  host: { class: 'stack' },
})
export class RegisterForm implements OnInit {
  readonly user = input.required<NewUser>();
  readonly retailerData = input.required<RetailerSettings>();
  readonly hubData = input<HubRetailer>();
  readonly isSending = input(false);
  /** Emitted when a valid form is submitted, and the shopper doesn't have to agree to further terms first. */
  readonly register = output();

  /** Whether the form shows the hub's terms in place of the fields. */
  protected showHubPolicy = false;
  protected texts!: Record<
    'additional' | 'firstName' | 'lastName' | 'phoneNumber' | 'terms' | 'promotions' | 'button',
    string
  >;
  protected readonly inOwnWindow = withLinksInNewWindow;
  protected readonly isPhoneNumber = isPhoneNumber;
  protected readonly isAccepted = isAccepted;

  constructor() {
    inject(Events).on('config.language.set', () => this.ngOnInit(), inject(DestroyRef));
  }

  ngOnInit(): void {
    const retailer = this.retailerData();
    this.texts = {
      additional: customText(retailer, 'additionalText'),
      firstName: customText(retailer, 'firstName', 'First Name'),
      lastName: customText(retailer, 'lastName', 'Last Name'),
      phoneNumber: customText(retailer, 'phoneNumber', 'Phone Number'),
      terms: withLinksInNewWindow(customText(retailer, 'termsAndConditionsText')),
      promotions: withLinksInNewWindow(customText(retailer, 'promotionsText') || this.getPromotionsText()),
      button: customText(retailer, 'registerButton', 'Register'),
    };
  }

  protected get isPhoneAsked(): boolean {
    return !!this.retailerData().settings.isPhoneNumberMandatoryWhileRegistering;
  }

  /** Whether the next tap on the button shows the hub's terms instead of registering. */
  protected get isHubPolicyNext(): boolean {
    return !!this.hubData()?.hubRegisterPolicyText && !!this.user().allowSendPromotions && !this.showHubPolicy;
  }

  protected submit(): void {
    // Shows the hub's terms if the shopper still has to agree to them. Otherwise, shows the fields and registers. The
    // shopper needs the fields if the back end refuses a value.
    this.showHubPolicy = this.isHubPolicyNext;
    if (!this.showHubPolicy) this.register.emit();
  }

  private getPromotionsText(): string {
    const hub = this.hubData();
    if (!hub) return translate('Please let me know about promotions');
    const company = name(this.retailerData().companyDetails?.names);
    return translate('I agree to receive promotional content & offers from {company_name} and {hubname}')
      .replace('{company_name}', () => company)
      .replace('{hubname}', () => hub.hubRegisterName ?? '');
  }
}
