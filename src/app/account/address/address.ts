import { Component, DestroyRef, ElementRef, OnInit, inject, input, output, viewChild } from '@angular/core';
import { FormsModule, NgForm } from '@angular/forms';
import { AddressFields } from '../../areas/address-form/address-fields';
import { AddressForm } from '../../areas/address-form/address-form';
import { AddressPlace } from '../../areas/address-form/address-place';
import { FieldKey } from '../../areas/address-form/fields';
import { dropUncheckedPlace } from '../../areas/address-form/rules';
import type { FormAddress } from '../../areas/address-form/types';
import { cleanUserAddressObject } from '../../areas/address-text';
import { readPinned } from '../../areas/pinned-address';
import { forgetTypedTexts } from '../../areas/typed-place';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { TranslatePipe } from '../../frame/filters/translate';
import { staying } from '../../frame/staying';
import { task } from '../../frame/task';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { ChangeSettings } from '../change-settings';
import type { Address } from '../types';
import { getChangedFields } from '../draft';
import { restoreAndKeepOverMap } from '../over-map';
import { User } from '../user';

/**
 * The address section of the account. If the retailer has set up its own address form, this section saves the address
 * itself. Otherwise, the caller saves it together with the personal details:
 *
 *     <account-address #address [addressDetails]="..." (pinned)="open()" (save)="saveMembershipInfo()" />
 *
 * The form edits a copy of the address in `User.settings`.
 */
@Component({
  selector: 'account-address',
  imports: [AddressFields, FormsModule, LoadFailed, TranslatePipe],
  providers: [AddressForm, AddressPlace],
  templateUrl: './address.html',
})
export class AccountAddress implements OnInit {
  private readonly changes = inject(ChangeSettings);
  private readonly config = inject(Config);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly fields = viewChild(NgForm);
  protected readonly form = inject(AddressForm);
  private readonly staying = staying();
  private readonly user = inject(User);
  /** The stored address that was last loaded into the form, as JSON. */
  private loaded?: string;

  /** Whether the caller is saving. The form can't be edited in the meantime. */
  readonly isBusy = input(false);
  /** The address that the shopper has marked on the phone app's map, as JSON. */
  readonly addressDetails = input<string | null>();
  /** Emitted when the address from the map has been filled in. The caller then opens the section with this form. */
  readonly pinned = output();
  /** Emitted when the shopper submits an address that the caller has to save. */
  readonly save = output();

  /** What the shopper had typed before they opened the phone app's map. */
  private readonly typed = restoreAndKeepOverMap('address', () =>
    getChangedFields(this.user.settings.addresses?.[0] ?? {}, this.form.address),
  );

  constructor() {
    const hasStoredAddressChanged = () => JSON.stringify({ ...this.user.settings.addresses?.[0] }) !== this.loaded;
    const reloadIfUnchanged = () => void (this.isChanged || this.isBusy() || !hasStoredAddressChanged() || this.load());
    inject(Events).on('user.renewed', reloadIfUnchanged, inject(DestroyRef));
  }

  ngOnInit(): void {
    void this.load().then(() => {
      Object.assign(this.form.address, this.typed);
      return this.fillInPinnedAddress();
    });
  }

  /** Fills in the form from the shopper's account. Call this again when the address has been saved. */
  readonly load = task(async () => {
    const { addresses } = await this.user.getUserSettings();
    this.loaded = JSON.stringify({ ...addresses?.[0] });
    const address = this.withoutUnverifiedPlace(addresses?.[0]);
    // The stored address can be edited like any other, even if it came from a pin on the map.
    this.form.place.isDropPinAddress = this.form.place.isDropPinAddressNotDetected = false;
    this.fields()?.control.markAsPristine();
    await this.form.load(address, { stored: address, isAccount: true });
  });

  /** The address to save: the one in the shopper's account, with the changes made here. */
  get userAdress(): Address {
    const { addresses } = this.user.settings;
    const address = this.form.applyChangesTo(addresses?.length ? this.withoutUnverifiedPlace(addresses[0]) : undefined);
    const { isDropPinAddress } = this.form.place;
    if (isDropPinAddress && this.form.rules?.isRetailersForm) {
      Object.assign(address, { street: '', houseNumber: '' });
      delete address.externalPlaceId;
    }
    cleanUserAddressObject(address);
    return address;
  }

  private withoutUnverifiedPlace(stored?: Address): FormAddress {
    const address = { ...stored };
    dropUncheckedPlace(address, this.config.retailer!);
    return address;
  }

  get isChanged(): boolean {
    return this.form.isChanged;
  }

  /** Saves the address from the retailer's own form. If that fails, the form keeps what was typed. */
  protected readonly saveAddress = task(async () => {
    const { id } = this.user.settings;
    if (!this.isChanged || !(await this.validateAndRefresh()) || !(await this.checkWithMapsService())) return;
    const addresses = [this.userAdress];
    await this.changes.saveReloadAndAlert(id, { addresses }, { addresses });
    forgetTypedTexts();
    await this.load();
  });

  /**
   * Returns whether the address is filled in correctly. If not, shows the problems and focuses the first wrong field.
   */
  async validateAndRefresh(): Promise<boolean> {
    this.form.showErrors = true;
    const wrong = await this.form.completeAndValidate();
    if (wrong) this.focusField(wrong);
    // Reloads the account, because parts of the address that weren't changed here are taken from there.
    else await this.user.refresh();
    return !wrong;
  }

  /**
   * Returns false if the maps service doesn't know the address. Also returns false if the house number is missing and
   * the shopper was asked to add it. The form asks for it only once.
   */
  private async checkWithMapsService(): Promise<boolean> {
    const unknown = await this.form.clearUnknownFieldAndAlert();
    const isWanted = unknown ? undefined : await this.form.askForHouseNumber();
    const wrong = isWanted ? 'address' : unknown;
    if (wrong) this.focusField(wrong);
    return !unknown && isWanted === undefined;
  }

  private focusField(key: FieldKey): void {
    // Waits until the section is open, and until the form is no longer inert because of saving.
    setTimeout(() => {
      const field = document.getElementById(this.form.elementId(key));
      field?.scrollIntoView({ block: 'center' });
      field?.focus({ preventScroll: true });
    });
  }

  private async fillInPinnedAddress(): Promise<void> {
    const pinned = readPinned(this.addressDetails());
    if (!pinned || this.load.hasFailed) return;
    await this.staying(this.form.place.fillInPinned(pinned));
    this.pinned.emit();
    setTimeout(() => this.element.scrollIntoView({ behavior: 'smooth', block: 'start' }));
  }
}
