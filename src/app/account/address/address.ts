import { Component, DestroyRef, ElementRef, OnInit, inject, input, output, viewChild } from '@angular/core';
import { FormsModule, NgForm } from '@angular/forms';
import { AddressFields } from '../../areas/address-form/address-fields';
import { AddressForm } from '../../areas/address-form/address-form';
import { AddressPlace } from '../../areas/address-form/address-place';
import { FieldKey } from '../../areas/address-form/fields';
import { dropUncheckedPlace } from '../../areas/address-form/rules';
import type { FormAddress } from '../../areas/address-form/types';
import { cleanUserAddressObject } from '../../areas/address-text';
import { forgetTypedTexts } from '../../areas/typed-place';
import type { MapAddress } from '../../areas/types';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { TranslatePipe } from '../../frame/filters/translate';
import { tryParseJson } from '../../frame/json';
import { staying } from '../../frame/staying';
import { task } from '../../frame/task';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { ChangeSettings } from '../change-settings';
import type { Address } from '../types';
import { typedOver } from '../draft';
import { keepOverMap } from '../over-map';
import { User } from '../user';

/**
 * The shopper's address in the account. The retailer's own form is saved here; the app's form is saved together with the
 * personal details:
 *
 *     <account-address #address [addressDetails]="..." (pinned)="open()" (save)="saveMembershipInfo()" />
 *
 * What is typed stays here until it is saved: nobody else sees it, and it goes when the screen is left.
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
  /** The address with which the form has begun, as the shopper's record had it. */
  private loaded?: string;

  /** The app's form is being saved. */
  readonly isBusy = input(false);
  /** What the phone app's map came back with, as JSON. */
  readonly addressDetails = input<string | null>();
  /** That has been filled in: the section should be open. */
  readonly pinned = output();
  /** The shopper saves the app's form. */
  readonly save = output();

  /** What else was typed before the shopper went to the phone app's map. */
  private readonly typed = keepOverMap('address', () =>
    typedOver(this.user.settings.addresses?.[0] ?? {}, this.form.address),
  );

  constructor() {
    const isNew = () => JSON.stringify({ ...this.user.settings.addresses?.[0] }) !== this.loaded;
    const renew = () => void (this.isChanged || this.isBusy() || !isNew() || this.load());
    inject(Events).on('user.renewed', renew, inject(DestroyRef));
  }

  ngOnInit(): void {
    void this.load().then(() => {
      Object.assign(this.form.address, this.typed);
      return this.takePin();
    });
  }

  /** Begins anew with the shopper's record; also to be called when the personal details were saved. */
  readonly load = task(async () => {
    const { addresses } = await this.user.getUserSettings();
    this.loaded = JSON.stringify({ ...addresses?.[0] });
    const address = this.withoutUnchecked(addresses?.[0]);
    // A saved pin has become an address like any other.
    this.form.place.isDropPinAddress = this.form.place.isDropPinAddressNotDetected = false;
    this.fields()?.control.markAsPristine();
    await this.form.load(address, { stored: address, isAccount: true });
  });

  /** What is to be saved. */
  get userAdress(): Address {
    const { addresses } = this.user.settings;
    const address = this.form.onTopOf(addresses?.length ? this.withoutUnchecked(addresses[0]) : undefined);
    const { isDropPinAddress } = this.form.place;
    if (isDropPinAddress && this.form.rules?.isRetailersForm) {
      Object.assign(address, { street: '', houseNumber: '' });
      delete address.externalPlaceId;
    }
    cleanUserAddressObject(address);
    return address;
  }

  private withoutUnchecked(stored?: Address): FormAddress {
    const address = { ...stored };
    dropUncheckedPlace(address, this.config.retailer!);
    return address;
  }

  /** Only then is it sent: a city that can't be chosen any more shows empty, but isn't lost by that. */
  get isChanged(): boolean {
    return this.form.isChanged;
  }

  /** What was typed stays after a failure, to be sent again. */
  protected readonly saveAddress = task(async () => {
    if (!this.isChanged || !(await this.isRight()) || !(await this.isFound())) return;
    const addresses = [this.userAdress];
    await this.changes.save({ addresses }, { addresses });
    forgetTypedTexts();
    await this.load();
  });

  /** It is filled in; else the shopper is led to what is wrong with it. */
  async isRight(): Promise<boolean> {
    this.form.showErrors = true;
    const wrong = await this.form.findProblem();
    if (wrong) this.focus(wrong);
    // What isn't changed here is sent as it is now.
    else await this.user.refresh();
    return !wrong;
  }

  /** Only the retailer's own form minds that: the maps service knows the address, which has a house number. */
  private async isFound(): Promise<boolean> {
    const unknown = await this.form.findUnknown();
    const isWanted = unknown ? undefined : await this.form.askForHouseNumber();
    const wrong = isWanted ? 'address' : unknown;
    if (wrong) this.focus(wrong);
    return !unknown && isWanted === undefined;
  }

  private focus(key: FieldKey): void {
    // Its section may have to open first, and the form takes nothing while it is being saved.
    setTimeout(() => {
      const field = document.getElementById(this.form.id(key));
      field?.scrollIntoView({ block: 'center' });
      field?.focus({ preventScroll: true });
    });
  }

  private async takePin(): Promise<void> {
    const pinned = tryParseJson<MapAddress | null>(this.addressDetails(), null);
    if (!pinned || this.load.hasFailed) return;
    await this.staying(this.form.place.pin(pinned));
    this.pinned.emit();
    setTimeout(() => this.element.scrollIntoView({ behavior: 'smooth', block: 'start' }));
  }
}
