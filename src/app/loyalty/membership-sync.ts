import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { User } from '../account/user';
import { Config } from '../frame/config/config';
import { Root } from '../frame/root';
import { Loyalty } from './loyalty';
import { LoyaltyIFrameDialog } from './loyalty-iframe-dialog';

/** Brings the shopper's memberships up to date after a login. */
@Injectable({ providedIn: 'root' })
export class MembershipSync {
  private readonly config = inject(Config);
  private readonly loyalty = inject(Loyalty);
  private readonly loyaltyFrame = inject(LoyaltyIFrameDialog);
  private readonly root = inject(Root);
  private readonly state = inject(StateService);
  private readonly user = inject(User);

  /** `force` also connects a shopper whom the provider has refused before. */
  async syncLoyaltyMembership(force?: boolean): Promise<void> {
    const { retailer } = this.config;
    if (!retailer || !this.user.getUserLoginData()) return;
    this.root.refreshObligo = true;
    const settings = await this.user.getUserSettings();
    const { isExternalLoyaltyClubRegistrationEnabled, externalLoyaltyClubRegistrationUrl = '' } = retailer.settings;
    if (isExternalLoyaltyClubRegistrationEnabled === 'true' && !settings.foreignId) {
      await this.loyaltyFrame.goToLoyaltyIFrameDialog(externalLoyaltyClubRegistrationUrl, settings);
      return;
    }
    const { isActive, clientConfig } = retailer.loyaltyClubDriver ?? {};
    if (!isActive) return;
    if (settings.loyaltyClubs?.length) {
      const { isExpired } = await this.loyalty.syncExpiredLoyaltyUser(settings);
      if (!isExpired) await this.loyalty.loyaltyClubAutoRenew(settings);
      return;
    }
    await this.loyalty.loyaltyClubAutoConnect({ force });
    if (clientConfig?.isRegisterToClubObligation) {
      this.state.go(this.loyalty.clubPage, { showRegistrationForm: true });
    }
  }
}
