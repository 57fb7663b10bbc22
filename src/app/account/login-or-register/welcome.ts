import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Config } from '../../frame/config/config';
import type { RetailerSettings } from '../../frame/config/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { LOYALTY_CLUB_DRIVERS } from '../../loyalty/enums';
import { Loyalty } from '../../loyalty/loyalty';
import { LoyaltyIFrameDialog } from '../../loyalty/loyalty-iframe-dialog';
import type { LeadsTo } from '../after-login';
import { User } from '../user';
import { UserVerificationDialog } from '../user-verification/user-verification-dialog';

/** Asks new shoppers to verify their phone number and to join the loyalty club, if the retailer wants that. */
@Injectable({ providedIn: 'root' })
export class Welcome {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly loyalty = inject(Loyalty);
  private readonly loyaltyFrame = inject(LoyaltyIFrameDialog);
  private readonly state = inject(StateService);
  private readonly user = inject(User);
  private readonly verification = inject(UserVerificationDialog);

  /**
   * Greets a shopper who has just registered. If there is a loyalty club to offer, returns a function that offers it.
   * Call that function when the login dialog has closed.
   */
  async verifyAndGreetNewShopper(
    retailer: RetailerSettings,
    { state }: LeadsTo,
  ): Promise<(() => Promise<void>) | undefined> {
    const shopper = await this.user.getUserSettings(true);
    const isVerified = this.user.isVerified();
    if (!isVerified) await quietly(this.verification.show(true));

    if (await this.loyaltyFrame.showIfMustJoin(shopper)) return undefined;
    const { isActive, clientConfig, loyaltyClubDriverId, isLookupOnly } = retailer.loyaltyClubDriver ?? {};
    const isOffered =
      isActive &&
      (!state || state === 'app.loyaltyClub') &&
      !clientConfig?.isRegisterToClubObligation &&
      loyaltyClubDriverId !== LOYALTY_CLUB_DRIVERS.LOOPBACK;
    if (isOffered) return () => this.offerClub(isLookupOnly);
    if (isVerified) await this.design.alert('Sign up completed');
    return undefined;
  }

  private async offerClub(isLookupOnly = false): Promise<void> {
    const thanks = translate('Thank you for signing up to {0} app').replace(
      '{0}',
      () => this.config.retailerName ?? '',
    );
    const offer = isLookupOnly
      ? translate('Connect to our loyalty club to benefit from exclusive promotions')
      : translate('Join our loyalty club to benefit from exclusive promotions');
    const accepts = await this.design.confirm({
      content: `${thanks}. ${offer}.`,
      ok: isLookupOnly ? 'Connect' : 'Join membership',
      cancel: 'Cancel',
    });
    if (accepts)
      void this.state.go(this.loyalty.clubPage, { showRegistrationForm: true }, { reload: this.loyalty.clubPage });
  }
}
