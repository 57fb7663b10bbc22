import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { openUnbuilt } from '../frame/unbuilt/unbuilt';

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
  private readonly design = inject(MDesign);

  show(url: string, _data: LoyaltyFrameData): Promise<unknown> {
    return openUnbuilt(this.design, 'Loyalty club', url);
  }
}
