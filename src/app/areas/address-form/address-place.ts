import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { quietly } from '../../frame/quietly';
import { wait } from '../../frame/wait';
import { toMapAddress } from '../address-parts';
import { AddressService, AddressSuggestion } from '../address-service';
import type { MapAddress } from '../types';
import type { AddressRules } from './rules';
import type { FormAddress } from './types';

/** The parts of an address that the maps service can check. */
export type KnownField = 'city' | 'text1' | 'zipCode';
type LocationField = KnownField | 'country';

const LOCATION: readonly LocationField[] = ['city', 'text1', 'zipCode'];
/** The longest time that `waitForLookups()` waits, in milliseconds. */
const PATIENCE = 8000;
const NOWHERE = { externalPlaceId: null, lat: null, lng: null, isSuggestedAddress: false };
/** Clears the fields for street and house number, because the address line contains both. */
const NO_HOUSE = { street: '', houseNumber: '' };
const TYPED = { hasHouseNumberAndRoute: true, isShowEditAddress: false, isDisabledAddressField: false };
const PINNED = { city: true, text1: true, zipCode: true, state: true };

/** The location of an address: the maps service's suggestions, the coordinates, and the pin on the map. */
@Injectable()
export class AddressPlace {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly service = inject(AddressService);
  private readonly state = inject(StateService);

  rules!: AddressRules;
  address: FormAddress = {};
  /** A copy of the address from when the form last processed a change. It shows which fields have changed since. */
  backupAddress: FormAddress = {};
  /**
   * The address in the shopper's account. If the shopper types the same address again, it gets the stored coordinates.
   */
  storedAddress?: FormAddress;
  readonly suggested: Record<KnownField, AddressSuggestion[]> = { city: [], text1: [], zipCode: [] };
  /** Fields with a value that the maps service doesn't know. */
  readonly formErrorCtrl: Record<KnownField, boolean> = { city: false, text1: false, zipCode: false };
  /** Which fields are disabled while the address comes from a pin on the map. */
  droppinDisableFields = { ...PINNED };
  isDropPinAddress = false;
  /** Whether the address of the pin lacks the street or the house number. */
  isDropPinAddressNotDetected = false;
  /** Whether to suggest addresses. False after the shopper has chosen one, until they edit it. */
  private isRunAddressAutoComplete = true;
  private lookups: Promise<unknown> = Promise.resolve();
  private readonly asked: Record<KnownField, number> = { city: 0, text1: 0, zipCode: 0 };

  saveBackup(): void {
    this.backupAddress = { ...this.address };
  }

  /** Makes `waitForLookups()` wait for a lookup that may change the address. */
  addLookup(lookup: Promise<unknown>): void {
    this.lookups = Promise.allSettled([this.lookups, lookup]);
  }

  /** Resolves when all lookups have ended, or after eight seconds. */
  async waitForLookups(): Promise<void> {
    const late = wait(PATIENCE);
    for (let known; known !== this.lookups;) {
      known = this.lookups;
      await Promise.race([known, late]);
    }
    // If a lookup is still pending, the next call doesn't wait for it again.
    this.lookups = Promise.resolve();
  }

  /** Returns suggestions for the typed value, or an empty list if the request fails. */
  suggest(field: KnownField): Promise<AddressSuggestion[]> {
    return this.loadSuggestions(field).catch(() => []);
  }

  readonly getCityAutoCompleteOptions = () => this.suggest('city');

  readonly getAddressAutoCompleteOptions = async () => (this.isRunAddressAutoComplete ? this.suggest('text1') : []);

  /** Removes the field's error, because the shopper is changing the value. */
  onChange(field: KnownField): void {
    this.formErrorCtrl[field] = false;
    if (field === 'text1') this.isRunAddressAutoComplete = true;
  }

  async onCityBlur(): Promise<void> {
    const isOther = this.clearLocationIfChanged('city');
    if (!this.rules.isAddressVerificationEnabled) return;
    if (isOther && this.rules.isAddressFilteringCityMode) this.clearFields('text1', 'zipCode');
    await this.updateErrorQuietly('city');
    this.address.placeId = this.findSuggestion('city')?.placeId;
  }

  async onCityChosen({ component, placeId }: AddressSuggestion): Promise<void> {
    Object.assign(this.address, component, placeId && { placeId });
    await this.onCityBlur();
  }

  async onAddressBlur(): Promise<void> {
    const { address } = this;
    this.clearLocationIfChanged('text1');
    if (!address.text1?.trim() || !this.rules.isAddressVerificationEnabled) return;
    if (address.hasHouseNumberAndRoute === false) {
      address.isDisabledAddressField = true;
      return;
    }
    await this.updateErrorQuietly('text1');
    const only = !address.city?.trim() && this.findSuggestion('text1');
    if (only) await this.onAddressChosen(only);
  }

  /**
   * Fills in the chosen address at once. When the maps service has returned the details, adds them if the address is
   * still the same.
   */
  async onAddressChosen({ component }: AddressSuggestion): Promise<void> {
    const { address, rules } = this;
    // Keep the typed city or zip code that has limited the suggestions.
    const kept = {
      ...(rules.isAddressFilteringCityMode && { city: address.city }),
      ...(rules.isAddressFilteringZipCodeMode && { zipCode: address.zipCode }),
    };
    this.isRunAddressAutoComplete = false;
    this.fillInChosen({ ...component, ...kept });
    const query = { googlePlaceId: component.externalPlaceId, languageId: this.config.language.id };
    const [result] = (await this.service.geocodeByGgMapApi(query)).results;
    const stands = address.text1 === component.text1 && address.externalPlaceId === component.externalPlaceId;
    // The shopper may have entered another address during the request.
    if (!result || !stands || address !== this.address) return;
    const { placeId: externalPlaceId, ...place } = toMapAddress(result);
    this.fillInChosen({ ...place, externalPlaceId, ...kept });
  }

  /**
   * Fills in an address that the shopper has chosen from a list. Clears coordinates, street and house number if the
   * chosen address doesn't contain them.
   */
  fillInChosen(chosen: FormAddress): void {
    Object.assign(this.address, NOWHERE, NO_HOUSE, chosen, TYPED);
    this.formErrorCtrl.city = this.formErrorCtrl.text1 = false;
    this.isDropPinAddress = this.isDropPinAddressNotDetected = false;
    this.saveBackup();
  }

  async onZipCodeBlur(): Promise<void> {
    if (!this.rules.isAddressFilteringZipCodeMode) return;
    const isOther = this.clearLocationIfChanged('zipCode');
    if (isOther && this.rules.isAddressVerificationEnabled) this.clearFields('text1', 'city');
    await this.checkZipCode();
  }

  async checkZipCode(): Promise<void> {
    const { isAddressFilteringZipCodeMode, isAddressVerificationEnabled } = this.rules;
    if (!isAddressFilteringZipCodeMode || !isAddressVerificationEnabled || !this.address.zipCode?.trim()) return;
    await this.suggest('zipCode');
    await this.updateErrorQuietly('zipCode');
  }

  get isZipCodeValid(): boolean {
    return !!this.findSuggestion('zipCode');
  }

  onCountryBlur(): void {
    this.clearLocationIfChanged('country');
  }

  /**
   * Clears the coordinates if a field has changed without a blur event, because the browser has filled it in, or
   * because it still has the focus.
   */
  clearOutdatedLocation(): void {
    const { isRetailersForm, isAddressFilteringZipCodeMode } = this.rules;
    // In a retailer's own form, the location of a pin stays valid, even if the shopper edits the address.
    if (isRetailersForm && this.isDropPinAddress) return;
    this.clearLocationIfChanged('city');
    this.clearLocationIfChanged('text1');
    if (isAddressFilteringZipCodeMode) this.clearLocationIfChanged('zipCode');
  }

  /**
   * Whether the value is among the suggestions. Also returns true if the value is empty, or if the location of the
   * address is known.
   */
  isExistedInSuggestions(field: KnownField): boolean {
    return !this.valueAsSuggested(field) || this.hasPlace || !!this.findSuggestion(field);
  }

  /**
   * Finds the first value that the maps service doesn't know, clears it, and returns its field. Requests suggestions if
   * there are none for the value yet, and rejects if that fails.
   */
  async clearUnknownValue(): Promise<KnownField | undefined> {
    const { isAddressVerificationEnabled, isRetailersForm, addressFormSettings: own } = this.rules;
    if (!isAddressVerificationEnabled || (isRetailersForm && this.isDropPinAddress)) return undefined;
    const fields: (KnownField | false | undefined)[] = isRetailersForm
      ? [
          own['address']?.isEnabled && 'text1',
          own['city']?.isEnabled && 'city',
          this.rules.isAddressFilteringZipCodeMode && 'zipCode',
        ]
      : ['city', 'text1'];
    for (const field of fields) {
      if (!field) continue;
      await this.updateFieldError(field);
      if (!this.formErrorCtrl[field]) continue;
      if (field !== 'zipCode' && (await this.isKnownInOtherScript())) {
        this.formErrorCtrl[field] = false;
        continue;
      }
      this.address[field] = '';
      return field;
    }
    return undefined;
  }

  /**
   * Whether the maps service finds the address, but under names in another script. It suggests only names in the current
   * language, but the address may have been entered in another one.
   */
  private async isKnownInOtherScript(): Promise<boolean> {
    const address = this.valueAsSuggested('text1');
    const { results } = await this.service.geocodeByGgMapApi({ address, languageId: this.config.language.id });
    const [found] = results.map(toMapAddress);
    return results.length === 1 && found.hasHouseNumberAndRoute && !sharesLetter(found.text1 + found.city, address);
  }

  /**
   * Opens a map on which the shopper marks the address with a pin. In the phone app, the map is a separate screen,
   * which returns to the screen `from`.
   */
  async openGoogleMapDialog(from: string): Promise<void> {
    const { isAddressFilteringZipCodeMode, isAddressFilteringCityMode } = this.rules;
    const { zipCode, city } = this.address;
    const defaultLocation =
      (isAddressFilteringZipCodeMode ? zipCode : isAddressFilteringCityMode ? city : undefined) || undefined;
    if (globalThis.nativeShell) {
      // The map screen belongs to the checkout and needs a delivery method. The account has none.
      const method = this.state.params['method'] ?? 'delivery';
      return void this.state.go('app.cart.checkout.process.map', { method, from, defaultLocation });
    }
    const pinned = await quietly(
      this.design.dialog({
        load: () => import('../google-map-dialog/google-map-dialog').then(m => m.GoogleMapDialogCtrl),
        inputs: { defaultLocation },
      }),
    );
    if (pinned) await this.fillInPinned(pinned as MapAddress);
  }

  /** Fills in the address that the shopper has marked with a pin. */
  async fillInPinned({ placeId: _, ...place }: MapAddress): Promise<void> {
    const isIncomplete = !place.hasHouseNumberAndRoute;
    Object.assign(this.address, NO_HOUSE, place, {
      externalPlaceId: null,
      isShowEditAddress: isIncomplete,
      isDisabledAddressField: isIncomplete,
    });
    this.isDropPinAddress = true;
    this.isDropPinAddressNotDetected = isIncomplete;
    this.formErrorCtrl.city = this.formErrorCtrl.text1 = false;
    this.disablePinnedFields();
    this.saveBackup();
    await this.checkZipCode();
    await this.removePinnedFromUrl();
  }

  /**
   * Removes the address that the phone app's map has put into the URL. Otherwise, "back" to this form would overwrite
   * later changes with it.
   */
  private async removePinnedFromUrl(): Promise<void> {
    const { state } = this;
    // Wait until no change of screen is in progress, so as not to cancel it.
    while (state.transition) await quietly(state.transition.promise);
    if (state.params['addressDetails']) await state.go('.', { addressDetails: null }, { location: 'replace' });
  }

  /** Removes the pin and its address, so that the shopper can type an address. */
  cancelPinnedAddress(): void {
    this.isDropPinAddress = this.isDropPinAddressNotDetected = false;
    const emptied = { zipCode: '', text1: '', city: '', street: '', houseNumber: '', state: '' };
    Object.assign(this.address, emptied, { hasHouseNumberAndRoute: true });
  }

  disablePinnedFields(): void {
    this.droppinDisableFields = { ...PINNED };
  }

  /**
   * Clears the coordinates if the field's value has changed, because they belong to the old address. Returns whether
   * the value has changed.
   */
  private clearLocationIfChanged(field: LocationField): boolean {
    const { address, backupAddress: before, rules } = this;
    const isOther = !isSame(address[field], before[field]);
    if (isOther) {
      if (field === 'text1') this.isDropPinAddress = this.isDropPinAddressNotDetected = false;
      if (rules.isUseGMapDeliveryMethod && !isSame(address.text1, before.text1)) Object.assign(address, NO_HOUSE);
      Object.assign(address, NOWHERE, TYPED);
      if (field === 'city') {
        this.updateZipCodeForCity();
        this.updateHiddenState();
      }
      this.saveBackup();
    }
    this.restoreLocationIfUnchanged();
    return isOther;
  }

  /**
   * If the shopper enters another city than in their account, removes the account's zip code from the form. If they
   * return to the account's city, fills it in again. Does nothing in forms that begin with the zip code.
   */
  private updateZipCodeForCity(): void {
    const { address, rules, storedAddress: stored } = this;
    if (!stored?.zipCode || rules.isAddressFilteringZipCodeMode || rules.isZipCodeLookup) return;
    if (isSame(address.city, stored.city)) address.zipCode ||= stored.zipCode;
    else if (isSame(address.zipCode, stored.zipCode)) address.zipCode = '';
  }

  /**
   * Fills in the state from the shopper's account if the city is the one in the account, and clears it otherwise. Does
   * nothing if the form has a field for the state.
   */
  private updateHiddenState(): void {
    const { address, rules, storedAddress: stored } = this;
    if (rules.isRetailersForm && rules.addressFormSettings['state']?.isEnabled) return;
    const state = isSame(address.city, stored?.city) ? stored?.state : '';
    if (address.state || state) address.state = state;
  }

  /** If the address is the same as in the shopper's account, restores the coordinates, street and house number. */
  private restoreLocationIfUnchanged(): void {
    const { address, rules, storedAddress: stored } = this;
    const compared = rules.enableDefaultCountry ? [...LOCATION, 'country' as const] : LOCATION;
    if (!stored || !compared.every(each => isSame(address[each], stored[each]))) return;
    const { externalPlaceId, lat, lng, street, houseNumber } = stored;
    if (rules.isUseGMapDeliveryMethod) Object.assign(address, { street, houseNumber });
    if (!this.hasPlace && rules.isAddressVerificationEnabled) Object.assign(address, { externalPlaceId, lat, lng });
  }

  /** Whether the location of the address is known, from the maps service or from a pin. */
  get hasPlace(): boolean {
    const { lat, lng, externalPlaceId } = this.address;
    return !!(lat && lng) || !!externalPlaceId;
  }

  /** Like `updateFieldError`, but ignores failed requests. */
  private updateErrorQuietly(field: KnownField): Promise<void> {
    return quietly(this.updateFieldError(field));
  }

  /** Sets or clears the field's error. Does nothing if the value changes during the request. */
  private async updateFieldError(field: KnownField): Promise<void> {
    const value = this.valueAsSuggested(field);
    if (!this.isExistedInSuggestions(field)) await this.loadSuggestions(field);
    if (value === this.valueAsSuggested(field)) this.formErrorCtrl[field] = !this.isExistedInSuggestions(field);
  }

  private findSuggestion(field: KnownField): AddressSuggestion | undefined {
    const value = normalise(this.valueAsSuggested(field));
    return this.suggested[field].find(({ mainValue }) => normalise(mainValue) === value);
  }

  /** Returns the value in the same form as in the suggestions, where an address includes its city. */
  private valueAsSuggested(field: KnownField): string {
    const value = this.address[field]?.trim() ?? '';
    const city = field === 'text1' && this.address.city?.trim();
    return value && city ? `${value}, ${city}` : value;
  }

  /** Requests suggestions for the typed value. Saves them only if no newer request for the same field has been sent. */
  private async loadSuggestions(field: KnownField): Promise<AddressSuggestion[]> {
    const text = this.address[field]?.trim();
    const asked = ++this.asked[field];
    const found = text ? await this.requestSuggestions(field, text) : [];
    if (asked === this.asked[field]) this.suggested[field] = found;
    return found;
  }

  private requestSuggestions(field: KnownField, text: string): Promise<AddressSuggestion[]> {
    const { placeId, city, zipCode } = this.address;
    if (field === 'city') return this.service.getCitiesFromGoogleMapApi(text).then(({ cities }) => cities);
    if (field === 'zipCode') return this.service.getZipCodeFromGoogleMapApi(text).then(({ zipCodes }) => zipCodes);
    return this.service.getAddressAutoCompleteOptions(text, {
      addressFilteringMode: this.rules.addressFiltering,
      placeId,
      city,
      zipCode,
      languageId: this.config.language.id,
    });
  }

  private clearFields(...fields: KnownField[]): void {
    for (const field of fields) {
      this.address[field] = '';
      this.suggested[field] = [];
    }
  }
}

const isSame = (a?: string | null, b?: string | null) =>
  (a ?? '').trim().toLowerCase() === (b ?? '').trim().toLowerCase();

/** Whether the names have a letter in common. If not, they are in different scripts, such as "Haifa" and "חיפה". */
export const sharesLetter = (a: string, b: string) =>
  (a.toLowerCase().match(/\p{L}/gu) ?? []).some(letter => b.toLowerCase().includes(letter));

/** Ignores spaces, and apostrophes, because a phone may write "l’Église" where the maps service has "l'Église". */
const normalise = (text: string) => text.toLowerCase().replace(/[\s'‘’]/g, '');
