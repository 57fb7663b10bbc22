import { Component, DestroyRef, inject } from '@angular/core';
import { ControlContainer, FormsModule, NgForm } from '@angular/forms';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { normalizeText } from '../../frame/typed';
import { AutocompleteChoice, QvAutocomplete } from '../../frame/widgets/autocomplete/autocomplete';
import { QvAutocompleteInput } from '../../frame/widgets/autocomplete/autocomplete-input';
import { IconButton } from '../../frame/widgets/icon-button';
import { TypedAs } from '../../frame/widgets/typed-as';
import type { AddressSuggestion } from '../address-service';
import { QvAutocompleteAddressAndMap } from '../qv-autocomplete-address-and-map/qv-autocomplete-address-and-map';
import { AddressForm } from './address-form';
import type { KnownField } from './address-place';
import { FIELDS, FieldKey, HOUSE_ENTRIES } from './fields';

interface Option {
  name: string;
}

/** Renders the fields of the `AddressForm` that a parent component provides. Must be inside a form. */
@Component({
  selector: 'address-fields',
  imports: [
    FormsModule,
    IconButton,
    QvAutocomplete,
    QvAutocompleteAddressAndMap,
    QvAutocompleteInput,
    TranslatePipe,
    TypedAs,
  ],
  templateUrl: './address-fields.html',
  styleUrl: './address-fields.scss',
  viewProviders: [{ provide: ControlContainer, useExisting: NgForm }],
  host: { '(click)': 'form.checkForAutocompleteAddress($event)' },
})
export class AddressFields {
  protected readonly form = inject(AddressForm);
  protected readonly FIELDS = FIELDS;
  protected readonly nameOf = ({ name }: Option) => name;
  /** The fields that the shopper has left at least once. Their problems are shown. */
  private readonly seen = new Set<FieldKey>();
  /** Call this when the form has processed a tapped suggestion. Until then, saving the address waits. */
  private report?: () => void;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.report?.());
  }

  protected fieldValue(key: FieldKey): string {
    return String(this.form.address[FIELDS[key].property] ?? '');
  }

  protected visibleProblem(key: FieldKey): string {
    return this.form.showErrors || this.seen.has(key) ? this.form.problem(key) : '';
  }

  /** The entrances to choose from. Includes the stored one, because it may be in another language. */
  protected get entranceOptions(): string[] {
    const { entry } = this.form.address;
    const entries = HOUSE_ENTRIES.slice(1).map(each => translate(each));
    return !entry || entries.includes(entry) ? entries : [entry, ...entries];
  }

  protected get detailsHint(): string {
    const { enableFloorApartment, isEnabledAddressSettings, isRetailersForm, isUseGMapDeliveryMethod } =
      this.form.rules!;
    if (enableFloorApartment || isRetailersForm) return '';
    const entrance = isUseGMapDeliveryMethod && !isEnabledAddressSettings ? translate('Entrance', ',') + ' ' : '';
    return entrance + translate('Apartment, suite, building, floor, etc.');
  }

  /** Returns the function that suggests values for the field, or undefined if it has no suggestions. */
  protected suggesterFor(key: FieldKey): (() => Promise<Option[]>) | undefined {
    const { form } = this;
    const { isAddressVerificationEnabled, isUseGMapDeliveryMethod, isZipCodeLookup } = form.rules!;
    if (this.isFilledByPin(key)) return undefined;
    if (key === 'country') return isZipCodeLookup ? form.getCountries : undefined;
    if (key === 'street') return isUseGMapDeliveryMethod ? undefined : form.getStreets;
    if (key === 'city' && !isUseGMapDeliveryMethod) return form.getInternalCities;
    if (!isAddressVerificationEnabled) return undefined;
    if (key === 'city') return form.place.getCityAutoCompleteOptions;
    return key === 'address' ? form.place.getAddressAutoCompleteOptions : undefined;
  }

  protected get hasMap(): boolean {
    const { isGoogleMapDropPinAllow, isRetailersForm } = this.form.rules!;
    return isRetailersForm ? isGoogleMapDropPinAllow : this.form.streetIsRequire;
  }

  /** Whether the field has a button that enables it again after a pin on the map has filled it in. */
  protected hasEditButton(key: FieldKey): boolean {
    const { isShowEditAddress } = this.form.address;
    return this.isFilledByPin(key) || (key === 'address' && !this.form.rules!.isRetailersForm && !!isShowEditAddress);
  }

  protected enableAndFocus(key: FieldKey): void {
    const { address, place } = this.form;
    if (this.isFilledByPin(key)) place.droppinDisableFields[FIELDS[key].property as KnownField] = false;
    else address.isDisabledAddressField = false;
    setTimeout(() => document.getElementById(this.form.elementId(key))?.focus());
  }

  protected handleChange(key: FieldKey): void {
    const known = key === 'address' ? 'text1' : key;
    if (known === 'text1' || known === 'city' || known === 'zipCode') this.form.place.onChange(known);
  }

  /** Trims the zip code. In the USA, also cuts off the second part, as in "12345-6789". */
  protected trimZipCode(key: FieldKey): void {
    const { address, rules } = this.form;
    if (key === 'zipCode') address.zipCode = address.zipCode?.trim().slice(0, rules!.zipCodeLimitLength);
  }

  protected handleBlur(key: FieldKey): void {
    const { form } = this;
    this.seen.add(key);
    if (this.isFilledByPin(key)) return form.place.disablePinnedFields();
    if (key === 'city') form.place.addLookup(Promise.all([form.place.onCityBlur(), form.matchCityToList()]));
    if (key === 'address') form.place.addLookup(form.place.onAddressBlur());
    if (key === 'zipCode') form.place.addLookup(form.place.onZipCodeBlur());
    if (key === 'country') form.place.onCountryBlur();
    if (key === 'street') void form.matchStreetToList();
  }

  /**
   * Writes the text of the tapped suggestion into the field, and makes `waitForLookups()` wait until `handleChoice` has
   * filled in the other fields.
   */
  protected fillInTapped(key: FieldKey, name: string): void {
    const { address, place } = this.form;
    address[FIELDS[key].property] = name;
    // Don't wait for the first suggestion any more if the shopper taps a second one.
    this.report?.();
    place.addLookup(new Promise<void>(resolve => (this.report = resolve)));
  }

  protected handleChoice(key: FieldKey, choice?: AutocompleteChoice<Option, unknown>): void {
    const { place } = this.form;
    const option = choice?.option as Option | AddressSuggestion | undefined;
    if (option && !('component' in option)) this.handleBlur(key);
    else if (option) place.addLookup(key === 'city' ? place.onCityChosen(option) : place.onAddressChosen(option));
    this.report?.();
  }

  protected openMap(): void {
    const { isAccount, place } = this.form;
    void place.openGoogleMapDialog(isAccount ? 'app.account' : 'app.cart.checkout.process.address');
  }

  private isFilledByPin(key: FieldKey): boolean {
    const { place, rules } = this.form;
    return !!rules?.isRetailersForm && place.isDropPinAddress && FIELDS[key].property in place.droppinDisableFields;
  }

  /**
   * Ignores typed characters that aren't digits, except for the minus of a floor below the ground. Converts Arabic
   * digits, because browsers ignore them in the field.
   */
  protected preventNonDigits(event: Event, key: FieldKey): void {
    const { data } = event as InputEvent;
    const { validity, value } = event.target as HTMLInputElement;
    // If the field contains only a minus, its value is empty, too, but `badInput` is true.
    const isAtStart = !validity.badInput && (!value || getSelection()?.toString() === value);
    if (isAtStart && this.form.canBeNegative(key) && /^-\d*$/.test(data ?? '')) return;
    // While a phone's keyboard composes a text, the event can't be cancelled. Inserting the digits would repeat them.
    if (!event.cancelable || !data || !/\D/.test(data)) return;
    event.preventDefault();
    const digits = normalizeText(data);
    // Unlike a change of the field's value, this inserts the digits at the caret, and emits the usual events.
    if (/^\d+$/.test(digits)) document.execCommand('insertText', false, digits);
  }
}
