import { ChosenArea } from '../../areas/chosen-area';
import { Component, inject } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { UIRouterGlobals } from '@uirouter/angular';
import { fullName } from '../../account/full-name';
import { User } from '../../account/user';
import { AddressForm, repeatRenamings } from '../../areas/address-form/address-form';
import { AddressFields } from '../../areas/address-form/address-fields';
import { FieldKey, mergeAddressChanges, isSameAddress } from '../../areas/address-form/fields';
import { dropUncheckedPlace } from '../../areas/address-form/rules';
import { addressComponentsToQvAddress } from '../../areas/address-parts';
import { checkAddressFields } from '../../areas/address-text';
import { readPinned } from '../../areas/pinned-address';
import { storedTypedPlace } from '../../areas/typed-place';
import { Cart } from '../../cart/cart';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { task } from '../../frame/task';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { OrderPreferences } from '../order-preferences/order-preferences';
import { OrderDraft } from '../order-draft';
import { CheckoutDelivery } from '../process/delivery';
import { CheckoutSteps } from '../process/steps';
import { findItemsLimitProblem } from '../times/items-limit';
import type { AddressDetails, BranchArea, ValidationResult } from '../types';
import { GivenDetails, restoreAndPersistDetails } from './given-details';
import { MobileInput } from './mobile-input/mobile-input';
import { OrderPhone } from './order-phone';
import { completeStoredAddress, typedCity } from './stored-address';

/** The checkout step in which the shopper enters who gets the order, and where. */
@Component({
  selector: 'checkout-address',
  imports: [AddressFields, FormsModule, LoadFailed, MobileInput, OrderPreferences, TranslatePipe],
  templateUrl: './address.html',
  styleUrl: './address.scss',
})
export class CheckoutAddressCtrl {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  protected readonly chosen = inject(ChosenArea);
  protected readonly config = inject(Config);
  private readonly globals = inject(UIRouterGlobals);
  protected readonly delivery = inject(CheckoutDelivery);
  protected readonly draft = inject(OrderDraft);
  private readonly steps = inject(CheckoutSteps);
  private readonly user = inject(User);
  protected readonly form = inject(AddressForm);
  protected readonly details: AddressDetails = (this.draft.addressDetails ??= {});
  /** The address in the shopper's account. Missing parts usually come from what was typed to find the area. */
  private readonly known = this.findKnownAddress();
  protected readonly phone: OrderPhone;
  /** The pickup point that was chosen when this step was last open, perhaps before a reload. */
  private point: GivenDetails['point'];

  constructor() {
    this.fillInForm();
    const { phones } = this.user.settings;
    this.phone = new OrderPhone(phones, this.config.retailer!.customPhoneValidation, this.draft);
    this.steps.registerStepAndShowTerms({
      validateView: () => this.validateView(),
      counted: { step: 2, option: 'user address' },
    });
    if (this.draft.isDelivery) this.loadForm();
    else this.restorePickupPlaceAndFee();
    void this.cart.save();
  }

  /** Loads the rules for the address form. Then fills in the address from the phone app's map, if the URL has one. */
  protected readonly load = task(async () => {
    await this.form.load(this.details, { stored: this.user.settings.addresses?.[0], begun: this.known });
    const pinned = readPinned(this.globals.params['addressDetails']);
    if (pinned) await this.form.place.fillInPinned(pinned);
  });
  private opening?: Promise<void>;

  protected loadForm(): void {
    this.opening = this.load();
  }

  /** Whether the pickup points are still missing, because they couldn't be loaded when the checkout opened. */
  protected get arePointsMissing(): boolean {
    return !this.draft.timesDetails?.branchArea && !this.delivery.first;
  }

  protected readonly loadPoints = task(async () => {
    await this.delivery.loadPickupPlaces();
    this.restorePickupPlaceAndFee();
  });

  private restorePickupPlaceAndFee(): void {
    const { delivery, point } = this;
    if (!delivery.isPointChosen) {
      delivery.setAreaByConfigAreaId();
      const again =
        point?.from === this.chosen.branchAreaId && delivery.areas.find(({ area }) => area.id === point?.id);
      if (again) this.draft.timesDetails!.branchArea = again;
    }
    // Updates the fee in the cart, because a pickup may cost another fee than a delivery, or none.
    void this.delivery.addDeliveryProduct();
  }

  private findKnownAddress(): AddressDetails {
    const retailer = this.config.retailer!;
    const stored = completeStoredAddress(this.user.settings.addresses?.[0], this.config) ?? {};
    dropUncheckedPlace(stored, retailer);
    const { id: addressId, friendlyName, ...address } = stored;
    const name = fullName(this.user.settings).trim() || friendlyName;
    const known = { ...address, addressId, friendlyName: name };
    if (checkAddressFields(known) || retailer.settings.autocompleteAddressField) return known;
    const { area, components } = storedTypedPlace();
    const typed = components ? addressComponentsToQvAddress(components) : { city: typedCity(area) };
    return { ...known, ...typed };
  }

  /** Fills in the form with the data in the shopper's account, and with what they have entered here before. */
  private fillInForm(): void {
    const { address, mobilePhone, point } = restoreAndPersistDetails(() => this.enteredDetails);
    const { draft, known } = this;
    this.point = point;
    draft.mobilePhone ??= mobilePhone;
    const given = address ? mergeAddressChanges(address.typed, address.begun, known, { isNewer: true }) : known;
    Object.assign(this.details, { ...given, addressId: known.addressId, ...this.details });
    // The address form does this, too, but it isn't loaded for a pickup.
    repeatRenamings(this.details, known);
  }

  /** What the shopper has entered in this step. Leaves out the address and the phone number if they are unchanged. */
  private get enteredDetails(): GivenDetails {
    const { details, known, phone } = this;
    const isOther = !isSameAddress(details, known) || details.friendlyName !== known.friendlyName;
    // Don't store an address from the map that lacks the street or the house number. The form may have separate fields
    // for these now, but after a reload it wouldn't show them, and the shopper couldn't complete the address.
    const isWhole = !this.form.place.isDropPinAddressNotDetected;
    const id = this.draft.isDelivery ? undefined : this.draft.timesDetails?.branchArea?.area.id;
    return {
      address: isOther && isWhole ? { typed: details, begun: known } : undefined,
      mobilePhone: phone.isChanged ? phone.mobilePhone : undefined,
      point: id ? { id, from: this.chosen.branchAreaId } : undefined,
    };
  }

  private async validateView(): Promise<ValidationResult | undefined> {
    const { details, draft, form, phone } = this;
    form.showErrors = true;
    details.phone = phone.phone;
    if (!details.friendlyName?.trim()) return { selector: '#friendly_name' };
    if (!phone.isValid) return { selector: '#phone_number' };
    // Check the phone number and the address at the same time, because each request may be slow.
    const known = this.isPhoneAccepted();
    quietly(known);
    const wrong = await (draft.isDelivery ? this.checkAddress() : this.checkPickup());
    if (wrong) return wrong;
    if (draft.isDelivery) this.delivery.preloadDeliveryTimes();
    if (!(await known)) {
      phone.refused = details.phone;
      return { selector: '#phone_number' };
    }
    return draft.isDelivery ? this.delivery.getDeliveryTimes() : undefined;
  }

  private async checkAddress(): Promise<ValidationResult | undefined> {
    const { form } = this;
    // The form may still be loading. If that fails, the screen shows it.
    await this.opening;
    if (!form.rules) return {};
    const at = (key: FieldKey) => ({ selector: `#${form.elementId(key)}` });
    const wrong = (await form.completeAndValidate()) ?? (await form.clearUnknownFieldAndAlert());
    if (wrong) return at(wrong);
    return (await form.askForHouseNumber()) ? at('address') : undefined;
  }

  private isPhoneAccepted(): Promise<boolean> {
    const { phoneId, countryCode, areaCode, customValidated, customPhoneNumber } = this.phone.mobilePhone;
    return this.api.request({
      method: 'POST',
      url: '/v1/retailers/:rid/phone-number/is-valid',
      data: { phoneNumber: this.details.phone, phoneId, countryCode, areaCode, customValidated, customPhoneNumber },
    });
  }

  private async checkPickup(): Promise<ValidationResult | undefined> {
    const { delivery } = this;
    if (this.arePointsMissing) {
      const refusal = await delivery.getDeliveryTimes();
      if (refusal || delivery.areas.length) return refusal ?? { selector: '#multi_pickup' };
    }
    // The pickup points may have changed if this step was open for a long time.
    await delivery.renewOldTimes(() => true);
    if (!delivery.isPointChosen) return { selector: '#multi_pickup' };
    return findItemsLimitProblem(this.draft.timesDetails?.branchArea, this.chosen, this.cart);
  }

  protected choosePointAndResetSlot(branchArea: BranchArea): void {
    // Each pickup point has its own slots, so the shopper has to choose one again.
    Object.assign((this.draft.timesDetails ??= {}), { branchArea, deliveryDay: undefined, deliveryTime: undefined });
    void this.delivery.addDeliveryProduct();
  }
}
