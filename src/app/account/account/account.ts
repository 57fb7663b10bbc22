import { CdkAccordion } from '@angular/cdk/accordion';
import { Component, Injector, OnInit, inject, input, viewChild } from '@angular/core';
import { AnchorUISref, UISref } from '@uirouter/angular';
import { AddressService } from '../../areas/address-service';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { loadWithRetries } from '../../frame/later';
import { quietly } from '../../frame/quietly';
import { Root } from '../../frame/root';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { PageTitle } from '../../frame/widgets/page-title';
import { Loyalty } from '../../loyalty/loyalty';
import { AccountAddress } from '../address/address';
import { PaymentMethods } from '../payment-methods/payment-methods';
import { ChangeSettings } from '../change-settings';
import type { UserSettings } from '../types';
import { User } from '../user';
import { AccountSection } from './account-section';
import { CustomerService } from './customer-service/customer-service';
import { PersonalDetails } from './personal-details/personal-details';

/** The account screen: personal details, address, payment methods and customer service. */
@Component({
  selector: 'qv-account',
  imports: [
    AccountAddress,
    AccountSection,
    AnchorUISref,
    CdkAccordion,
    CustomerService,
    LoadFailed,
    PageTitle,
    PaymentMethods,
    PersonalDetails,
    QvIcon,
    TranslatePipe,
    UISref,
  ],
  templateUrl: './account.html',
  styleUrl: './account.scss',
})
export class AccountCtrl implements OnInit {
  private readonly addresses = inject(AddressService);
  private readonly changes = inject(ChangeSettings);
  protected readonly config = inject(Config);
  private readonly injector = inject(Injector);
  private readonly loyalty = inject(Loyalty);
  private readonly user = inject(User);
  readonly userData = input.required<UserSettings>();
  /** The address that the shopper has marked on the phone app's map, as JSON. */
  readonly addressDetails = input<string | null>();

  private readonly address = viewChild(AccountAddress);
  private readonly details = viewChild.required(PersonalDetails);
  private readonly detailsSection = viewChild.required<AccountSection>('detailsSection');
  private readonly addressSection = viewChild<AccountSection>('addressSection');

  /** Whether the shopper's account couldn't be loaded. If so, the screen shows no forms, but offers to try again. */
  protected hasFailed = false;
  protected isSaving = false;
  private cashbackPoints = 0;

  constructor() {
    inject(Root).title = 'Account';
  }

  ngOnInit(): void {
    this.hasFailed = !this.userData().id;
    if (!this.hasFailed) quietly(this.loadCashbackPoints());
  }

  protected async reloadAccount(): Promise<void> {
    await this.user.getUserSettings(true);
    this.ngOnInit();
  }

  protected get points(): number {
    return (Number(this.userData().points) || 0) + this.cashbackPoints;
  }

  /** Saves the personal details. Also saves a changed address, unless the retailer has set up its own address form. */
  protected async saveDetails(): Promise<void> {
    const setting = await quietly(this.addresses.isEnabledAddressSetting());
    if (setting) await this.saveMembershipInfo(!setting.isEnabled);
  }

  protected async saveMembershipInfo(withAddress = true): Promise<void> {
    if (this.isSaving) return;
    const { id } = this.userData();
    // Opens the section, because shoppers can only correct fields that they see.
    if (this.details().isInvalid) this.detailsSection().open();
    this.isSaving = true;
    try {
      const profile = await this.details().validateAndGetChanges();
      if (!profile) return;
      const address = withAddress ? this.address() : undefined;
      if (address?.isChanged) {
        this.addressSection()?.open();
        if (!(await address.validateAndRefresh())) return;
      }
      // Leaves out an unchanged address, because another tab may have saved a newer one.
      const addresses = address?.isChanged ? [address.userAdress] : undefined;
      const { birthDate: dateOfBirth, password: _, phones, ...changes } = profile;
      await this.changes.saveReloadAndAlert(
        id,
        { ...profile, addresses },
        {
          ...changes,
          ...(dateOfBirth !== undefined && { dateOfBirth }),
          ...(phones && { phones: Object.values(phones) }),
          ...(addresses && { addresses }),
        },
      );
      this.details().resetAfterSaving();
      await address?.load();
    } catch {
      // The shopper has already been shown the failure. The forms keep what was typed, so that it can be sent again.
    } finally {
      this.isSaving = false;
    }
  }

  protected async initAccountDeletionProcess(): Promise<void> {
    const { AccountDeletionDialogSrv } = await loadWithRetries(
      () => import('./account-deletion/account-deletion-dialog'),
    );
    await quietly(this.injector.get(AccountDeletionDialogSrv).show());
  }

  private async loadCashbackPoints(): Promise<void> {
    const club = this.loyalty.findUserCashbackLoyaltyClub();
    if (club) this.cashbackPoints = Number((await this.loyalty.getUserCashbackPoints(club.id)).points) || 0;
  }
}
