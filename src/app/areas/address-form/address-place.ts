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

/** What the maps service can know of an address. */
export type KnownField = 'city' | 'text1' | 'zipCode';
type LocationField = KnownField | 'country';

const LOCATION: readonly LocationField[] = ['city', 'text1', 'zipCode'];
/** Nobody waits longer, in milliseconds, for what the maps service has to say of an address. */
const PATIENCE = 8000;
const NOWHERE = { externalPlaceId: null, lat: null, lng: null, isSuggestedAddress: false };
/** An address line says both itself. */
const NO_HOUSE = { street: '', houseNumber: '' };
const TYPED = { hasHouseNumberAndRoute: true, isShowEditAddress: false, isDisabledAddressField: false };
const PINNED = { city: true, text1: true, zipCode: true, state: true };

/** Where an address is: what the maps service proposes for it, its coordinates and its pin. */
@Injectable()
export class AddressPlace {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly service = inject(AddressService);
  private readonly state = inject(StateService);

  rules!: AddressRules;
  address: FormAddress = {};
  /** The address as it was when a value was last accepted: tells which field has changed. */
  backupAddress: FormAddress = {};
  /** The one that the back end keeps: when the typed one comes to be the same, it gets its place. */
  storedAddress?: FormAddress;
  /** The latest proposals for each field. */
  readonly suggested: Record<KnownField, AddressSuggestion[]> = { city: [], text1: [], zipCode: [] };
  /** Fields with a value that the maps service doesn't know. */
  readonly formErrorCtrl: Record<KnownField, boolean> = { city: false, text1: false, zipCode: false };
  /** The fields of a pinned address that are closed. */
  droppinDisableFields = { ...PINNED };
  isDropPinAddress = false;
  /** The pin found no house number or no street. */
  isDropPinAddressNotDetected = false;
  /** A chosen address needs no proposals until it is edited. */
  private isRunAddressAutoComplete = true;
  private lookups: Promise<unknown> = Promise.resolve();
  private readonly asked: Record<KnownField, number> = { city: 0, text1: 0, zipCode: 0 };

  /** Takes the address as accepted. */
  backup(): void {
    this.backupAddress = { ...this.address };
  }

  /** Something that will change the address is being found out: `settled()` waits for it. */
  expect(lookup: Promise<unknown>): void {
    this.lookups = Promise.allSettled([this.lookups, lookup]);
  }

  /** The address is whole, as far as the maps service answers in time. */
  async settled(): Promise<void> {
    const late = wait(PATIENCE);
    for (let known; known !== this.lookups;) {
      known = this.lookups;
      await Promise.race([known, late]);
    }
    // What comes later is waited for only once.
    this.lookups = Promise.resolve();
  }

  /** Proposals for what is typed; none when they can't be had. */
  suggest(field: KnownField): Promise<AddressSuggestion[]> {
    return this.find(field).catch(() => []);
  }

  readonly getCityAutoCompleteOptions = () => this.suggest('city');

  readonly getAddressAutoCompleteOptions = async () => (this.isRunAddressAutoComplete ? this.suggest('text1') : []);

  /** Typing clears what was said of the earlier value. */
  onChange(field: KnownField): void {
    this.formErrorCtrl[field] = false;
    if (field === 'text1') this.isRunAddressAutoComplete = true;
  }

  async onCityBlur(): Promise<void> {
    const isOther = this.leave('city');
    if (!this.rules.isAddressVerificationEnabled) return;
    if (isOther && this.rules.isAddressFilteringCityMode) this.empty('text1', 'zipCode');
    await this.mark('city');
    this.address.placeId = this.match('city')?.placeId;
  }

  async onCityChosen({ component, placeId }: AddressSuggestion): Promise<void> {
    Object.assign(this.address, component, placeId && { placeId });
    await this.onCityBlur();
  }

  async onAddressBlur(): Promise<void> {
    const { address } = this;
    this.leave('text1');
    if (!address.text1?.trim() || !this.rules.isAddressVerificationEnabled) return;
    if (address.hasHouseNumberAndRoute === false) {
      address.isDisabledAddressField = true;
      return;
    }
    await this.mark('text1');
    const only = !address.city?.trim() && this.match('text1');
    if (only) await this.onAddressChosen(only);
  }

  /** Takes the address at once, and more of it when the maps service answers and it still stands. */
  async onAddressChosen({ component }: AddressSuggestion): Promise<void> {
    const { address, rules } = this;
    // What narrowed the proposals stays as it was typed.
    const kept = {
      ...(rules.isAddressFilteringCityMode && { city: address.city }),
      ...(rules.isAddressFilteringZipCodeMode && { zipCode: address.zipCode }),
    };
    this.isRunAddressAutoComplete = false;
    this.take({ ...component, ...kept });
    const query = { googlePlaceId: component.externalPlaceId, languageId: this.config.language.id };
    const [result] = (await this.service.geocodeByGgMapApi(query)).results;
    const stands = address.text1 === component.text1 && address.externalPlaceId === component.externalPlaceId;
    // Another address may be filled in by now.
    if (!result || !stands || address !== this.address) return;
    const { placeId: externalPlaceId, ...place } = toMapAddress(result);
    this.take({ ...place, externalPlaceId, ...kept });
  }

  /** Takes a chosen address. What it doesn't say of the place is unknown. */
  take(chosen: FormAddress): void {
    Object.assign(this.address, NOWHERE, NO_HOUSE, chosen, TYPED);
    this.formErrorCtrl.city = this.formErrorCtrl.text1 = false;
    this.isDropPinAddress = this.isDropPinAddressNotDetected = false;
    this.backup();
  }

  async onZipCodeBlur(): Promise<void> {
    if (!this.rules.isAddressFilteringZipCodeMode) return;
    const isOther = this.leave('zipCode');
    if (isOther && this.rules.isAddressVerificationEnabled) this.empty('text1', 'city');
    await this.checkZipCode();
  }

  async checkZipCode(): Promise<void> {
    const { isAddressFilteringZipCodeMode, isAddressVerificationEnabled } = this.rules;
    if (!isAddressFilteringZipCodeMode || !isAddressVerificationEnabled || !this.address.zipCode?.trim()) return;
    await this.suggest('zipCode');
    await this.mark('zipCode');
  }

  get isZipCodeValid(): boolean {
    return !!this.match('zipCode');
  }

  onCountryBlur(): void {
    this.leave('country');
  }

  /** What a browser filled in, or a tap on the form's button found open, was never left. */
  settle(): void {
    const { isRetailersForm, isAddressFilteringZipCodeMode } = this.rules;
    // A pin stays where it is, whatever its address is called.
    if (isRetailersForm && this.isDropPinAddress) return;
    this.leave('city');
    this.leave('text1');
    if (isAddressFilteringZipCodeMode) this.leave('zipCode');
  }

  /** Whether a value is among the proposals, or needn't be: an address whose place is known is right. */
  isExistedInSuggestions(field: KnownField): boolean {
    return !this.valueOf(field) || this.hasPlace || !!this.match(field);
  }

  /**
   * The first field, in order of importance, with a value that the maps service doesn't know; empties it. What was typed
   * last may not have been looked up yet, so this asks again, and fails when there is no answer.
   */
  async findUnknown(): Promise<KnownField | undefined> {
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
      await this.check(field);
      if (!this.formErrorCtrl[field]) continue;
      this.address[field] = '';
      return field;
    }
    return undefined;
  }

  /** Lets the shopper put a pin on the address; the phone app's map comes back to the screen `from` with it. */
  async openGoogleMapDialog(from: string): Promise<void> {
    const { isAddressFilteringZipCodeMode, isAddressFilteringCityMode } = this.rules;
    const { zipCode, city } = this.address;
    const defaultLocation =
      (isAddressFilteringZipCodeMode ? zipCode : isAddressFilteringCityMode ? city : undefined) || undefined;
    if (globalThis.nativeShell) {
      // The account, which knows of no method, borrows the checkout's map.
      const method = this.state.params['method'] ?? 'delivery';
      return void this.state.go('app.cart.checkout.process.map', { method, from, defaultLocation });
    }
    const pinned = await quietly(
      this.design.dialog({
        load: () => import('../google-map-dialog/google-map-dialog').then(m => m.GoogleMapDialogCtrl),
        inputs: { defaultLocation },
      }),
    );
    if (pinned) await this.pin(pinned as MapAddress);
  }

  /** Takes the address under a pin. */
  async pin({ placeId: _, ...place }: MapAddress): Promise<void> {
    const isIncomplete = !place.hasHouseNumberAndRoute;
    Object.assign(this.address, NO_HOUSE, place, {
      externalPlaceId: null,
      isShowEditAddress: isIncomplete,
      isDisabledAddressField: isIncomplete,
    });
    this.isDropPinAddress = true;
    this.isDropPinAddressNotDetected = isIncomplete;
    this.formErrorCtrl.city = this.formErrorCtrl.text1 = false;
    this.closePinned();
    this.backup();
    await this.checkZipCode();
    await this.forgetPinned();
  }

  /** Of the phone app's map: "back" into the form would put the pin over what is typed from now on. */
  private async forgetPinned(): Promise<void> {
    const { state } = this;
    // A step to another screen isn't held up by that.
    while (state.transition) await quietly(state.transition.promise);
    if (state.params['addressDetails']) await state.go('.', { addressDetails: null }, { location: 'replace' });
  }

  /** The shopper would rather type the address. */
  cancelPinnedAddress(): void {
    this.isDropPinAddress = this.isDropPinAddressNotDetected = false;
    const emptied = { zipCode: '', text1: '', city: '', street: '', houseNumber: '', state: '' };
    Object.assign(this.address, emptied, { hasHouseNumberAndRoute: true });
  }

  closePinned(): void {
    this.droppinDisableFields = { ...PINNED };
  }

  /**
   * A field of the location was left. Another value means another place, of which nothing is known, unless the whole has
   * come to be the stored address again. Answers whether the value is another.
   */
  private leave(field: LocationField): boolean {
    const { address, backupAddress: before, rules } = this;
    const isOther = !isSame(address[field], before[field]);
    if (isOther) {
      if (field === 'text1') this.isDropPinAddress = this.isDropPinAddressNotDetected = false;
      if (rules.isUseGMapDeliveryMethod && !isSame(address.text1, before.text1)) Object.assign(address, NO_HOUSE);
      Object.assign(address, NOWHERE, TYPED);
      if (field === 'city') this.followCity();
      this.backup();
    }
    this.recallStored();
    return isOther;
  }

  /** The stored zip code belongs to the stored city, unless the zip code comes first. */
  private followCity(): void {
    const { address, rules, storedAddress: stored } = this;
    if (!stored?.zipCode || rules.isAddressFilteringZipCodeMode || rules.isZipCodeLookup) return;
    if (isSame(address.city, stored.city)) address.zipCode ||= stored.zipCode;
    else if (isSame(address.zipCode, stored.zipCode)) address.zipCode = '';
  }

  /** The address is the stored one: then it is at the same place. */
  private recallStored(): void {
    const { address, rules, storedAddress: stored } = this;
    const compared = rules.enableDefaultCountry ? [...LOCATION, 'country' as const] : LOCATION;
    if (!stored || !compared.every(each => isSame(address[each], stored[each]))) return;
    const { externalPlaceId, lat, lng, street, houseNumber } = stored;
    if (rules.isUseGMapDeliveryMethod) Object.assign(address, { street, houseNumber });
    if (!this.hasPlace && rules.isAddressVerificationEnabled) Object.assign(address, { externalPlaceId, lat, lng });
  }

  /** The maps service knows the address, or a pin marks it. */
  get hasPlace(): boolean {
    const { lat, lng, externalPlaceId } = this.address;
    return !!(lat && lng) || !!externalPlaceId;
  }

  /** The same as `check` for who goes on without an answer. */
  private mark(field: KnownField): Promise<void> {
    return quietly(this.check(field));
  }

  /** Notes whether the maps service knows the value, unless it changes meanwhile. */
  private async check(field: KnownField): Promise<void> {
    const value = this.valueOf(field);
    if (!this.isExistedInSuggestions(field)) await this.find(field);
    if (value === this.valueOf(field)) this.formErrorCtrl[field] = !this.isExistedInSuggestions(field);
  }

  private match(field: KnownField): AddressSuggestion | undefined {
    const value = squeeze(this.valueOf(field));
    return this.suggested[field].find(({ mainValue }) => squeeze(mainValue) === value);
  }

  /** As proposals name it: an address with its city. */
  private valueOf(field: KnownField): string {
    const value = this.address[field]?.trim() ?? '';
    const city = field === 'text1' && this.address.city?.trim();
    return value && city ? `${value}, ${city}` : value;
  }

  /** An answer to an older question replaces no newer one. */
  private async find(field: KnownField): Promise<AddressSuggestion[]> {
    const text = this.address[field]?.trim();
    const asked = ++this.asked[field];
    const found = text ? await this.ask(field, text) : [];
    if (asked === this.asked[field]) this.suggested[field] = found;
    return found;
  }

  private ask(field: KnownField, text: string): Promise<AddressSuggestion[]> {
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

  private empty(...fields: KnownField[]): void {
    for (const field of fields) {
      this.address[field] = '';
      this.suggested[field] = [];
    }
  }
}

const isSame = (a?: string | null, b?: string | null) =>
  (a ?? '').trim().toLowerCase() === (b ?? '').trim().toLowerCase();

const squeeze = (text: string) => text.toLowerCase().replace(/\s/g, '');
