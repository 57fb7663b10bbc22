import { Injectable, inject } from '@angular/core';
import { JUST_REGISTERED_KEY } from '../account/enums';
import { Session } from '../account/session';
import type { UserSettings } from '../account/types';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';

/** The data about the shopper that is sent to the loyalty club's own page. */
export interface LoyaltyFrameData {
  retailerId: number;
  sessionId?: string;
  firstName?: string;
  lastName?: string;
  email?: string;
  termsAgreement: boolean;
  promoAgreement: boolean;
  isUserConsentRequired: boolean;
}

/** Shows the loyalty club's own page in a frame. */
@Injectable({ providedIn: 'root' })
export class LoyaltyIFrameDialog {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly session = inject(Session);
  private readonly urlDialogs = inject(QvDialogUrlManager);

  private open?: Promise<unknown>;

  /**
   * Shows the club's own page if the retailer requires shoppers to join there, and this shopper hasn't joined yet.
   * Returns whether the page was shown, after it has closed. If two callers need the page at the same time, it opens
   * only once.
   */
  async showIfMustJoin(settings: UserSettings): Promise<boolean> {
    const { isExternalLoyaltyClubRegistrationEnabled: isDue, externalLoyaltyClubRegistrationUrl: url } =
      this.config.retailer!.settings;
    // Without an id, the account couldn't be loaded, and the shopper may already be a member. The page isn't shown to
    // them, because it only closes after joining.
    if (!isDue || !url || !settings.id || settings.foreignId) return false;
    await (this.open ??= quietly(this.showForShopper(url, settings)).finally(() => (this.open = undefined)));
    return true;
  }

  /**
   * Shows the club's page in a dialog. When the shopper has joined, the dialog is closed with `cancel`, so the promise
   * rejects although all is well.
   */
  show(url: string, data: LoyaltyFrameData): Promise<unknown> {
    return this.design.dialog({
      load: () => import('./provider-frame/loyalty-iframe').then(m => m.LoyaltyIFrameCtrl),
      inputs: { url, data },
      multiple: true,
      clickOutsideToClose: false,
      escapeToClose: false,
    });
  }

  hide(): void {
    this.design.cancel();
  }

  /**
   * Shows the club's page with the shopper's data. The page asks for consent, unless the shopper has just given it when
   * they registered.
   */
  private async showForShopper(url: string, settings: UserSettings): Promise<unknown> {
    const { firstName, lastName, email, allowSendPromotions = false } = settings;
    const isUserConsentRequired = (onDevice.getItem(JUST_REGISTERED_KEY) ?? 'false') === 'false';
    await this.urlDialogs.backClose();
    return this.show(url, {
      retailerId: this.config.retailerId,
      sessionId: this.session.getUserLoginData()?.token,
      firstName,
      lastName,
      email,
      termsAgreement: !isUserConsentRequired,
      promoAgreement: !isUserConsentRequired && allowSendPromotions,
      isUserConsentRequired,
    });
  }
}
