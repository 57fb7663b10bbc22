import { Injectable, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { POLICY_ENFORCEMENT_MODES } from '../enums';
import type { PolicyApproval } from './policy-approval';

/** Asks shoppers for consent to the privacy policy. */
@Injectable({ providedIn: 'root' })
export class PolicyConsent {
  private readonly config = inject(Config);
  private readonly mDesign = inject(MDesign);
  private asking?: Promise<void>;

  /** Only if the retailer asks for it this way. One question at a time is enough. */
  ask(userId: number, mode: number): void {
    if (this.config.retailer?.policyEnforcementModeId !== mode) return;
    const allowClosing = mode === POLICY_ENFORCEMENT_MODES.SHOW;
    this.asking ??= this.mDesign
      .dialog<PolicyApproval, void>({
        load: () => import('./policy-approval').then(m => m.PolicyApproval),
        inputs: { userId, allowClosing },
        clickOutsideToClose: false,
        escapeToClose: allowClosing,
        multiple: false,
      })
      .catch(() => undefined)
      .finally(() => (this.asking = undefined));
  }
}
