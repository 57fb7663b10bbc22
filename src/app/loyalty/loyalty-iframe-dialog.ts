import { Injectable, inject } from '@angular/core';
import { JUST_REGISTERED_KEY } from '../account/enums';
import { Session } from '../account/session';
import type { UserSettings } from '../account/types';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';

/** What the loyalty club's own page gets to know of the shopper. */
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
   * Has the shopper join on the club's own page, where that is the way and the provider doesn't know them yet. Answers
   * whether it was, once the page has gone. Who has just registered may be led there twice at a time.
   */
  async joinIfDue(settings: UserSettings): Promise<boolean> {
    const { isExternalLoyaltyClubRegistrationEnabled: isDue, externalLoyaltyClubRegistrationUrl: url = '' } =
      this.config.retailer!.settings;
    // Whose record couldn't be read may well be a member, whom the page would never let go.
    if (!isDue || !settings.id || settings.foreignId) return false;
    await (this.open ??= quietly(this.lead(url, settings)).finally(() => (this.open = undefined)));
    return true;
  }

  /** Rejects once the shopper is a member. */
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

  /** The club's own page asks for consent, unless the shopper gave it in a registration just now. */
  private async lead(url: string, settings: UserSettings): Promise<unknown> {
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
