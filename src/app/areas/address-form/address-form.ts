import { Injectable, inject } from '@angular/core';
import { alertFailure } from '../../frame/api/tell-failure';
import { Config } from '../../frame/config/config';
import { Retailer } from '../../frame/config/retailer';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { translate } from '../../frame/filters/translate';
import { retailerNameReplacement } from '../../frame/filters/words';
import { tryParseJson } from '../../frame/json';
import { loadWithRetries } from '../../frame/later';
import { quietly } from '../../frame/quietly';
import { AddressService, InternalCity } from '../address-service';
import { constructAdrsText1 } from '../address-parts';
import { checkAddressFields } from '../address-text';
import { CITY_TYPES, DELIVERY_AREA_METHODS } from '../enums';
import type { ChooseAddress } from '../choose-address/choose-address';
import { AddressPlace, KnownField, sharesLetter } from './address-place';
import { FIELDS, FieldKey, ORDERS, mergeAddressChanges, isSameAddress } from './fields';
import { AddressRules, addressRules, formSettingsOf } from './rules';
import type { FormAddress, Renaming } from './types';

declare module '../../frame/events' {
  interface AppEvents {
    /**
     * Emitted when the city of an address form has changed, and when it is found in the back end's list. The street
     * field then reloads its suggestions.
     */
    'checkout.city.change': void;
  }
}

/** The fields whose values are checked with the maps service. */
const KNOWN: Partial<Record<FieldKey, KnownField>> = { city: 'city', address: 'text1', zipCode: 'zipCode' };

const OF_HOUSE = ['zipCode', 'entry', 'floor', 'apartment', 'buildingCode'] as const;

/**
 * The default messages for a value that the maps service doesn't know. They mention the map, so they are only used if
 * the shopper can mark the address there.
 */
const NOT_FOUND: Record<KnownField, string> = {
  city: 'Sorry, Your city was not found. Please select an address from auto-complete suggestions or pin your address using the google maps option.',
  text1:
    'Sorry, Your address was not found. Please select an address from auto-complete suggestions or pin your address using the google maps option.',
  zipCode:
    'Sorry, Your zip code was not found. Please select an address from auto-complete suggestions or pin your address using the Google Maps option.',
};

/**
 * An address that is being edited in the checkout or in the account. Knows which fields the retailer requires, their
 * order and their problems. `AddressFields` renders it.
 */
@Injectable()
export class AddressForm {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly retailer = inject(Retailer);
  private readonly service = inject(AddressService);
  readonly place = inject(AddressPlace);

  /** Undefined until the retailer's settings for addresses are loaded. */
  rules?: AddressRules;
  isAccount = false;
  /** Whether the app's standard form requires a street and house number, or an address line. */
  streetIsRequire = false;
  /** Whether to enable the fields that are disabled until the shopper has looked up an address by its zip code. */
  hasAddressDetails = false;
  /** Whether to show the problems of all fields, even of those that the shopper hasn't left yet. */
  showErrors = false;
  /** Whether the typed value isn't in the list from which it has to be chosen. */
  private readonly unlisted = { city: false, street: false, country: false };
  private isHouseNumberAsked = false;
  /**
   * The street at the time when `matchCityToList` last found a city. If the shopper then changes only the city, the
   * street still belongs to the previous one.
   */
  private streetOfTown?: string;
  /**
   * Whether this address has ever had a street. If the shopper clears the street field, the address line (`text1`) may
   * still contain that street.
   */
  private hadStreet = false;
  /**
   * The address before the shopper changed it. If the form updates a name from the back end's lists, it updates the
   * name here, too, so that this doesn't count as the shopper's change.
   */
  private begun: FormAddress = {};

  get address(): FormAddress {
    return this.place.address;
  }

  /**
   * Starts to edit `address`. The form writes into this object. `stored` is the address in the shopper's account. If
   * the shopper has changed `address` already, `begun` is the address without these changes.
   */
  async load(
    address: FormAddress,
    { stored, begun, isAccount = false }: { stored?: FormAddress; begun?: FormAddress; isAccount?: boolean } = {},
  ) {
    const { place } = this;
    Object.assign(place, { address, storedAddress: stored && { ...stored } });
    this.begun = begun ?? { ...address };
    this.isAccount = isAccount;
    this.showErrors = false;
    // In the account, this method is called after each save, but the form should ask for a missing house number only
    // once.
    if (!isAccount) this.isHouseNumberAsked = false;
    this.hadStreet = !!address.street?.trim();
    repeatRenamings(address, this.begun, place.storedAddress);
    const [{ isEnabled }, retailer] = await Promise.all([
      // Hide the error here, because the screen that contains the form shows it.
      this.service.isEnabledAddressSetting({ hideError: true }),
      this.retailer.getRetailerSettings(),
    ]);
    let form = formSettingsOf(retailer);
    let rules = addressRules(retailer, isEnabled, form);
    if (rules.isRetailersForm) {
      // A retailer's own form has no field for the country, so don't ask for one.
      delete retailer.settings.enableDefaultCountry;
      form ??= await this.service.getAddressFormSettings();
      rules = addressRules(retailer, isEnabled, form);
    }
    this.rules = place.rules = rules;
    this.streetIsRequire = !isAccount && rules.streetIsRequire;
    this.hasAddressDetails = checkAddressFields(address);
    place.saveBackup();
    await Promise.all([this.matchCityToList(true), place.checkZipCode()]);
  }

  /**
   * Whether the shopper has changed the address. Names that the form has updated from the back end's lists don't count.
   */
  get isChanged(): boolean {
    return !isSameAddress(this.address, this.begun);
  }

  /** Returns the latest address in the shopper's account, `now`, with the changes that were made in this form. */
  applyChangesTo(now?: FormAddress): FormAddress {
    return mergeAddressChanges(this.address, this.begun, now);
  }

  /** The visible fields, in their order on the screen. */
  get fields(): FieldKey[] {
    const { rules } = this;
    if (!rules) return [];
    const order = !rules.isRetailersForm ? 'fixed' : rules.isAddressFilteringZipCodeMode ? 'zipCodeFirst' : 'cityFirst';
    return ORDERS[order].filter(key => this.isShown(key, rules));
  }

  /**
   * Whether fields for the street and the house number replace the address line, because the address of the pin on the
   * map is incomplete.
   */
  get isShowStreetAndHouseNumberFields(): boolean {
    const { isDropPinAddress, isDropPinAddressNotDetected } = this.place;
    return !!this.rules?.isGoogleMapDropPinValidateHouseNumAndStreet && isDropPinAddress && isDropPinAddressNotDetected;
  }

  elementId(key: FieldKey): string {
    if (key === 'zipCode' && !this.isAccount && !this.rules?.isRetailersForm) return 'zipCode_input';
    return FIELDS[key].ids[this.isAccount ? 1 : 0];
  }

  label(key: FieldKey): string {
    const own = this.retailersField(key)?.label;
    return own ? translate(`address_form_field_label_${own}`) : retailerNameReplacement(translate(FIELDS[key].label));
  }

  isRequired(key: FieldKey): boolean {
    const { rules } = this;
    const isStreet = key === 'street' || key === 'houseNumber';
    if (rules?.isRetailersForm) return isStreet || !!this.retailersField(key)?.isMandatory;
    if (isStreet) return this.streetIsRequire;
    if (this.isAccount) return false;
    if (key === 'address') return this.streetIsRequire;
    return key === 'city' || (key === 'country' && !!rules?.enableDefaultCountry);
  }

  /** Returns an error message for the field, or an empty string if it is valid. */
  problem(key: FieldKey): string {
    const known = KNOWN[key];
    return this.valueError(key) || (known && this.place.formErrorCtrl[known] ? this.notFoundMessage(known) : '');
  }

  /**
   * Returns the first invalid field, if there is one. Call this before saving the address: it waits for pending
   * lookups, and updates the parts of the address that depend on others.
   */
  async completeAndValidate(): Promise<FieldKey | undefined> {
    await this.place.waitForLookups();
    this.place.clearOutdatedLocation();
    await this.matchCityToList();
    await this.matchStreetToList();
    await this.matchCountryToList();
    this.updatePartsWithoutField();
    const { fields } = this;
    // Report the address line first, because choosing a suggested address also fills in the city.
    const order = this.rules?.isRetailersForm ? fields : [...new Set<FieldKey>(['address', ...fields])];
    const problem = order.find(key => fields.includes(key) && this.valueError(key));
    if (!problem && this.isShowStreetAndHouseNumberFields) this.buildAddressLine();
    return problem;
  }

  /** Builds the address line from the fields for street and house number, which replace it on the screen. */
  private buildAddressLine(): void {
    const { address } = this;
    const { houseNumber, street, city } = address;
    address.text1 = constructAdrsText1(this.countryCode, String(houseNumber), street!, city ?? '').value;
  }

  /**
   * The country determines the order of street and house number. An address that was never looked up has no country, so
   * the retailer's is used.
   */
  private get countryCode(): string {
    return this.address.countryCode || this.config.retailer?.countryIso || '';
  }

  /**
   * Checks the address with the maps service. If a value is unknown, clears it, shows an alert and returns its field.
   * If the check fails, shows the failure and rejects.
   */
  async clearUnknownFieldAndAlert(): Promise<FieldKey | undefined> {
    this.place.clearOutdatedLocation();
    const unknown = await this.place.clearUnknownValue().catch((failure: unknown) => {
      alertFailure(this.events, failure);
      throw failure;
    });
    if (!unknown) return undefined;
    await this.design.alert({ content: this.notFoundMessage(unknown), buttonText: 'ok' });
    return (Object.keys(KNOWN) as FieldKey[]).find(key => KNOWN[key] === unknown);
  }

  /**
   * Asks for a missing house number, but only once. Returns true if the shopper taps "OK" to add it, false if they
   * close the dialog, and undefined if it wasn't shown.
   */
  async askForHouseNumber(): Promise<boolean | undefined> {
    const { text1 } = this.address;
    const isDue = this.isAccount ? !this.place.hasPlace : this.rules?.needsHouseNumber;
    if (this.isHouseNumberAsked || !isDue || !text1 || hasHouseNumber(text1)) return undefined;
    // The shopper adds the number to the address line, so the form must have one.
    if (!this.fields.includes('address')) return undefined;
    this.isHouseNumberAsked = true;
    return this.design.confirm({
      title: 'address_warning_enter_house_num',
      content: 'So we can assign you to the right branch',
      ok: 'ok',
      cancel: '',
    });
  }

  /** Whether the field accepts a floor below the ground, such as "-1". The standard form does so only in the account. */
  canBeNegative(key: FieldKey): boolean {
    return key === 'floor' && (this.isAccount || !!this.rules?.isRetailersForm);
  }

  isDisabled(key: FieldKey): boolean {
    const { address, hasAddressDetails, place, rules } = this;
    if (!rules) return true;
    if (rules.isRetailersForm) {
      if (place.isDropPinAddress) return !!place.droppinDisableFields[FIELDS[key].property as KnownField];
      return key === 'address' && this.isWaitingForFilter;
    }
    if (key === 'address' && address.isDisabledAddressField) return true;
    const isOfLookup = !['zipLookup', 'zipCode', 'comments'].includes(key);
    if (!rules.isZipCodeLookup || !isOfLookup) return false;
    // The lookup may have found no house number, or one that this form doesn't accept, such as "12A".
    const isNumberUnknown = key === 'houseNumber' && !Number(place.backupAddress.houseNumber);
    const isLocked = rules.isLockedAddress && !isNumberUnknown && !['entrance', 'floor', 'apartment'].includes(key);
    return isLocked || (!hasAddressDetails && !address[FIELDS[key].property]);
  }

  /** Whether the shopper has yet to enter the city or zip code that limits the suggested addresses. */
  get isWaitingForFilter(): boolean {
    const { isAddressVerificationEnabled, isAddressFilteringCityMode, isAddressFilteringZipCodeMode } = this.rules!;
    const { city, zipCode } = this.address;
    return (
      isAddressVerificationEnabled &&
      ((isAddressFilteringCityMode && !city) || (isAddressFilteringZipCodeMode && !zipCode))
    );
  }

  /** Returns cities from the back end's own list that match the typed text. */
  readonly getInternalCities = async (): Promise<InternalCity[]> => {
    const term = this.address.city?.trim();
    return term ? (await this.service.getInternalCities(term)).cities : [];
  };

  readonly getStreets = async (): Promise<{ name: string }[]> => {
    const term = this.address.street?.trim();
    const city = term && (await this.getInternalCities()).find(({ name }) => name === this.address.city);
    return city ? (await this.service.getStreets(term, city.id)).streets : [];
  };

  readonly getCountries = async (): Promise<{ name: string }[]> => {
    const { getCountryAutocompleteOptions } = await loadWithRetries(() => import('../countries'));
    const typed = this.address.country?.trim().toLowerCase();
    const names = getCountryAutocompleteOptions().filter(name => typed && name.toLowerCase().includes(typed));
    return names.map(name => ({ name }));
  };

  /**
   * Looks up the city in the back end's own list, which also tells whether the address needs a street. With `isStart`,
   * removes a stored city that is no longer in the list.
   */
  async matchCityToList(isStart = false): Promise<void> {
    const { address, rules, unlisted } = this;
    const { city, listedCity } = address;
    const isListed = !!rules && !rules.isUseGMapDeliveryMethod;
    if (listedCity && city !== listedCity.name) this.events.emit('checkout.city.change');
    // The stored city may be in another language. The back end finds it by that name, but returns the current one.
    const isTranslated = (names: InternalCity[]) =>
      isStart && names.length === 1 && !sharesLetter(names[0].name, city!);
    const isChosen = ({ id }: InternalCity, _: number, all: InternalCity[]) =>
      (listedCity?.name === city && listedCity?.id === id) || isTranslated(all);
    const known = await this.matchToList('city', isListed, this.getInternalCities, isChosen);
    // The shopper may have typed another city during the request.
    if (unlisted.city && isStart && this.address.city === city) {
      delete this.address.city;
      delete this.begun.city;
      unlisted.city = false;
    }
    // Without a known city, there are no streets to choose from, so don't require one.
    if (unlisted.city && this.isAccount) this.streetIsRequire = false;
    if (!known) return;
    const isLeft = !!address.listedCity && address.listedCity.id !== known.id;
    // A town with a single zip code needs no street, so remove the street of the previous city.
    const isStale = isLeft && known.type === CITY_TYPES.ONE_ZIP_CODE && address.street === this.streetOfTown;
    if (isStale) Object.assign(address, { street: '', houseNumber: '' });
    this.streetOfTown = address.street;
    address.listedCity = known;
    const isByStreet = this.isAccount || rules!.deliveryAreaMethod === DELIVERY_AREA_METHODS.ZIP_CODE;
    this.streetIsRequire = isByStreet && known.type === CITY_TYPES.MULTIPLE_ZIP_CODES;
    this.events.emit('checkout.city.change');
    if (!isSame(known.name, city!)) await this.updateStreetName(sharesLetter(known.name, city!));
  }

  /**
   * Called when the city's name has changed, because the shopper uses another language now. If the old street name
   * finds exactly one street, replaces it by that street's current name. If the new language has another script, keeps
   * a street that is in this script already, because the one that was found may only have a similar name.
   */
  private async updateStreetName(isSameScript: boolean): Promise<void> {
    const { address } = this;
    const { street } = address;
    const streets = await quietly(this.getStreets());
    const stands = address === this.address && address.street === street;
    if (streets?.length !== 1 || !stands) return;
    if (isSameScript || !sharesLetter(streets[0].name, street!)) this.renameValue('street', streets[0].name);
  }

  async matchStreetToList(): Promise<void> {
    const { address, rules, unlisted } = this;
    // The back end lists streets only for a known city.
    const isListed = !!rules && !rules.isUseGMapDeliveryMethod && !!address.city?.trim() && !unlisted.city;
    await this.matchToList('street', isListed, this.getStreets);
  }

  async matchCountryToList(): Promise<void> {
    await this.matchToList('country', this.fields.includes('country'), this.getCountries);
  }

  /**
   * Looks up a typed value in a list, and copies its spelling from there. `isChosen` finds an option that the shopper
   * has chosen before, but that has another name now. Returns undefined if the value isn't in the list, or if there is
   * no list or it can't be loaded.
   */
  private async matchToList<T extends { name: string }>(
    field: 'city' | 'street' | 'country',
    isListed: boolean,
    getOptions: () => Promise<T[]>,
    isChosen: (option: T, index: number, all: T[]) => boolean = () => false,
  ): Promise<T | undefined> {
    const { address, unlisted } = this;
    const typed = address[field];
    unlisted[field] = false;
    const options = isListed && typed?.trim() ? await quietly(getOptions()) : undefined;
    // In the meantime, the shopper may have changed the value, or the form may have loaded another address.
    if (!options || address !== this.address || address[field] !== typed) return undefined;
    const known = options.find(({ name }) => isSame(name, typed!)) ?? options.find(isChosen);
    if (known) this.renameValue(field, known.name);
    unlisted[field] = !known;
    return known;
  }

  /**
   * Replaces a value by its name in the back end's list. Also does so in the copies of the address, so that this
   * doesn't count as the shopper's change.
   */
  private renameValue(field: 'city' | 'street' | 'country', name: string): void {
    const { address, begun, place } = this;
    const renaming = { field, from: address[field]!, to: name };
    if (renaming.from === name) return;
    (address.renamed ??= []).push(renaming);
    rename([address, begun, place.storedAddress, place.backupAddress], renaming);
  }

  private get isStoredHouse(): boolean {
    const { address, storedAddress } = this.place;
    const parts: ('city' | 'text1' | 'street' | 'houseNumber')[] = this.rules?.isUseGMapDeliveryMethod
      ? ['city', 'text1']
      : ['city', 'street', 'houseNumber'];
    return parts.every(part => String(address[part] ?? '') === String(storedAddress?.[part] ?? ''));
  }

  /**
   * Updates the parts of the address that this form doesn't show, such as the zip code. If the house is the one in the
   * shopper's account, copies them from there. Otherwise, removes the account's values.
   */
  private updatePartsWithoutField(): void {
    const { address, isStoredHouse, place, rules } = this;
    const { houseNumber, street } = address;
    const isByMap = !!rules?.isUseGMapDeliveryMethod;
    // If the form has fields for street and house number, the address line has to match them.
    this.hadStreet ||= !!street?.trim();
    if (!isByMap && address.text1 && (street?.trim() || (this.hadStreet && !rules?.isZipCodeLookup))) {
      const number = String(houseNumber ?? '');
      const line = street?.trim() ? constructAdrsText1(this.countryCode, number, street, street).value : number;
      address.text1 = isStoredHouse ? place.storedAddress?.text1 : line;
    }
    const shown = this.fields.map(key => FIELDS[key].property);
    for (const part of OF_HOUSE) {
      const stored = place.storedAddress?.[part];
      // If the maps service knows the address, it has filled in the right zip code already. Keep that one.
      if (!stored || shown.includes(part) || (part === 'zipCode' && isByMap && place.hasPlace)) continue;
      if (isStoredHouse) Object.assign(address, { [part]: stored });
      else if (address[part] === stored) Object.assign(address, { [part]: part === 'floor' ? null : '' });
    }
  }

  /**
   * Lets the shopper choose from the addresses of the typed zip code. Enables the other fields when they have chosen
   * one, or if none could be found.
   */
  async openAutocompleteAddress(targetEvent: Event): Promise<void> {
    const addresses = this.service.getAddressByZipCode(this.address.zipCode!.trim());
    const isAny = addresses.then(
      ({ length }) => length > 0,
      () => false,
    );
    const chosen = await quietly(
      this.design.dialog<ChooseAddress, FormAddress | undefined>({
        load: () => import('../choose-address/choose-address').then(m => m.ChooseAddress),
        inputs: { found: addresses },
        targetEvent,
      }),
    );
    if (!chosen && (await isAny)) return;
    if (chosen) this.place.fillInChosen(chosen);
    this.hasAddressDetails = true;
  }

  /** In a form with a zip code lookup, a tap on a disabled field shows an alert that says why it can't be edited. */
  checkForAutocompleteAddress({ target }: Event): void {
    const field = (target as Element).closest('.field');
    if (!this.rules?.isZipCodeLookup || !field?.querySelector('input:disabled, select:disabled')) return;
    const locked = this.address.city ? 'not_editable_locked error' : 'not_editable_locked_empty error';
    void this.design.alert(this.rules.isLockedAddress ? locked : 'not editable error');
  }

  private isShown(key: FieldKey, rules: AddressRules): boolean {
    const { enableFloorApartment, isUseGMapDeliveryMethod: isMap, isZipCodeLookup } = rules;
    if (rules.isRetailersForm) {
      const isSplit = this.isShowStreetAndHouseNumberFields;
      if (key === 'street' || key === 'houseNumber') return isSplit;
      return !!this.retailersField(key)?.isEnabled && !(key === 'address' && isSplit);
    }
    switch (key) {
      case 'zipLookup':
        return isZipCodeLookup;
      case 'country':
        return this.isAccount ? isZipCodeLookup || this.config.isUs : isZipCodeLookup && rules.enableDefaultCountry;
      case 'zipCode':
        return !isZipCodeLookup && (isMap || this.isAccount);
      case 'address':
        return isMap;
      case 'street':
      case 'houseNumber':
        return !isMap;
      case 'entrance':
        return enableFloorApartment || !isMap;
      case 'floor':
      case 'apartment':
        return enableFloorApartment;
      default:
        return true;
    }
  }

  private valueError(key: FieldKey): string {
    const value = String(this.address[FIELDS[key].property] ?? '').trim();
    const { lat, lng } = this.address;
    // If the coordinates are known, the address line may be empty.
    if (key === 'address' && !this.rules?.isRetailersForm && !value && lat && lng) return '';
    if (key === 'houseNumber' && /\D/.test(value)) return translate('Only digits should be typed');
    const isWrongNumber = FIELDS[key].isNumber && !(this.canBeNegative(key) ? /^(-?\d+)?$/ : /^\d*$/).test(value);
    if (isWrongNumber || (this.isRequired(key) && (!value || (key === 'houseNumber' && !Number(value))))) {
      return translate(this.errorKey(key));
    }
    if (key === 'street' && this.unlisted.street && this.streetIsRequire) {
      return translate('Please choose a street from the list');
    }
    if (this.isAccount) return '';
    if (key === 'country' && this.unlisted.country) return translate('Please choose a country from the list');
    if (key === 'city' && this.unlisted.city) return translate('Please choose a city from the list');
    return '';
  }

  private retailersField(key: FieldKey) {
    return this.rules?.isRetailersForm ? this.rules.addressFormSettings[key] : undefined;
  }

  private errorKey(key: FieldKey): string {
    if (!this.rules?.isRetailersForm) return FIELDS[key].error;
    const labels: Partial<Record<FieldKey, string>> = { street: 'street', houseNumber: 'house_number' };
    return `address_form_field_error_${labels[key] ?? this.retailersField(key)?.label}`;
  }

  private notFoundMessage(field: KnownField): string {
    const { addressVerificationText, addressVerificationTextDroppinOff } = this.config.retailer?.settings ?? {};
    const kind = field === 'text1' ? 'address' : field;
    const isPinAllowed = this.rules?.isGoogleMapDropPinAllow;
    const own = tryParseJson<Record<string, Record<string, string> | undefined>>(
      isPinAllowed ? addressVerificationText : addressVerificationTextDroppinOff,
      {},
    );
    const keys = { city: 'city', text1: 'address', zipCode: 'zip_code' };
    const fallback = isPinAllowed ? NOT_FOUND[field] : `autocomplete_${keys[field]}_not_found_non_droppin`;
    return translate(own[kind]?.[this.config.language.culture] || fallback);
  }
}

/** Whether the text has several words, and one of them is a number. */
export function hasHouseNumber(text: string): boolean {
  const words = text.replaceAll(',', ' ').replace(/\s+/g, ' ').split(' ');
  return words.length > 1 && words.some(word => /^\d+$/.test(word));
}

/**
 * Replaces the same names in `copies` that the form has replaced in `address` when it was last open. Copies of the
 * address in the shopper's account still have the old names, and would seem to be another address.
 */
export function repeatRenamings({ renamed = [] }: FormAddress, ...copies: (FormAddress | undefined)[]): void {
  for (const renaming of renamed) rename(copies, renaming);
}

function rename(addresses: (FormAddress | undefined)[], { field, from, to }: Renaming): void {
  for (const each of addresses) {
    if (each?.[field] !== from) continue;
    each[field] = to;
    if (field === 'street') each.text1 = each.text1?.replace(from, () => to);
  }
}

const isSame = (a: string, b: string) => a.trim().toLowerCase() === b.trim().toLowerCase();
