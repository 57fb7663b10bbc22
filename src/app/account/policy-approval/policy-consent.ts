import { Injectable, inject } from '@angular/core';
import { StateService, TransitionService } from '@uirouter/angular';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { inTab } from '../../frame/kept';
import { quietly } from '../../frame/quietly';
import { POLICY_ENFORCEMENT_MODES } from '../enums';
import type { PolicyApproval } from './policy-approval';

/**
 * Screens that the dialog doesn't cover: the texts to which the shopper has to agree, and the unnamed state while the
 * app is starting.
 */
const NOT_OVER: (string | undefined)[] = ['app.terms-and-conditions', 'app.policies', ''];

/** Storage key in the tab for the id of a shopper who hasn't closed the dialog yet. */
const UNANSWERED_KEY = 'unansweredConsent';

/** Asks shoppers for consent to the terms and the privacy policy. */
@Injectable({ providedIn: 'root' })
export class PolicyConsent {
  private readonly config = inject(Config);
  private readonly mDesign = inject(MDesign);
  private readonly state = inject(StateService);
  private asking?: Promise<void>;
  private askLater?: () => void;

  constructor() {
    inject(Events).on('session.ended', () => (this.askLater = undefined));
    inject(TransitionService).onSuccess({}, () => this.askLater?.());
  }

  /**
   * Opens the dialog if the retailer has chosen this `mode`, or if the page was reloaded while the dialog was open. On
   * a screen in `NOT_OVER`, waits until the shopper leaves it. Does nothing if the dialog is already open.
   */
  askIfDue(userId: number, mode: number): void {
    const wanted = this.config.retailer?.policyEnforcementModeId;
    const allowClosing = wanted === POLICY_ENFORCEMENT_MODES.SHOW;
    const isLeft = allowClosing && inTab.getItem(UNANSWERED_KEY) === String(userId);
    if (wanted !== mode && !isLeft) return;
    if (allowClosing) inTab.setItem(UNANSWERED_KEY, String(userId));
    const { transition, current } = this.state;
    const isTooEarly = NOT_OVER.includes((transition?.to() ?? current).name);
    this.askLater = isTooEarly ? () => this.askIfDue(userId, mode) : undefined;
    if (isTooEarly) return;
    this.asking ??= quietly(
      this.mDesign.dialog<PolicyApproval, void>({
        load: () => import('./policy-approval').then(m => m.PolicyApproval),
        inputs: { userId, allowClosing },
        clickOutsideToClose: false,
        escapeToClose: allowClosing,
        multiple: false,
      }),
    ).finally(() => {
      this.asking = undefined;
      inTab.removeItem(UNANSWERED_KEY);
    });
  }
}
