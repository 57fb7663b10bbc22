import { Injectable, inject } from '@angular/core';
import { RawParams, StateService } from '@uirouter/angular';
import { Cart } from '../cart/cart';
import { cartSettledWithin } from '../cart/sync/settled';
import { MDesign } from '../frame/dialogs/m-design';
import { URL_DIALOG_DATA_QUERY_PARAMS } from '../frame/dialogs/params';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { Events } from '../frame/events';
import { tryParseJson } from '../frame/json';
import { onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import { ObligatoryClub } from '../loyalty/obligatory-club';
import { STATE_ON_HOLD_KEY } from './enums';
import { LoginDialog } from './login-dialog';
import { Session } from './session';
import { User } from './user';
import { UserVerificationDialog } from './user-verification/user-verification-dialog';

/** Where the shopper goes after a login. Without a state it is the screen under the dialog. */
export interface LeadsTo {
  state?: string;
  params?: RawParams;
}

/** What a login dialog is opened with, by the address. */
export type LoginParams = Partial<
  Record<'loginOrRegister' | (typeof URL_DIALOG_DATA_QUERY_PARAMS.LOGIN)[number], string>
>;

/** So long the dialog waits for the cart. */
const CART_MS = 3000;

const NO_DIALOG = Object.fromEntries(
  ['loginOrRegister', ...URL_DIALOG_DATA_QUERY_PARAMS.LOGIN].map(name => [name, null]),
);

/** Leads shoppers from the login dialog to where they wanted to go. */
@Injectable({ providedIn: 'root' })
export class AfterLogin {
  private readonly cart = inject(Cart);
  private readonly club = inject(ObligatoryClub);
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly dialog = inject(LoginDialog);
  private readonly events = inject(Events);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly urlDialogs = inject(QvDialogUrlManager);
  private readonly user = inject(User);
  private readonly verification = inject(UserVerificationDialog);

  /** To be read while the dialog is open: closing it takes all that out of the address. */
  leadsTo({ loginDialogRetState: state, loginDialogRetStateParams: params }: LoginParams): LeadsTo {
    // A link may name a screen that isn't there; without a name the router answers the root of them all.
    return { state: (state && this.state.get(state)?.name) || undefined, params: tryParseJson<RawParams>(params, {}) };
  }

  /** Closes the dialog and goes there, over what the retailer wants settled first: the phone number, the club. */
  settle(leadsTo: LeadsTo): Promise<void> {
    const { dialog } = this;
    return (dialog.leadingOn = this.lead(leadsTo).finally(() => (dialog.leadingOn = undefined)));
  }

  /** Closes the dialog, unless the app is about to start anew. */
  async close(): Promise<void> {
    if (this.session.isReloading) return;
    // The card may come only with the shopper's record: the dialog isn't to open again after that.
    const reload = this.session.putOffReload();
    await this.closeDialog().finally(reload);
  }

  private async closeDialog(): Promise<void> {
    // The shopper may have another cart, and is asked about it while the dialog still stands.
    await cartSettledWithin(this.cart, this.events, CART_MS);
    while (this.design.activeDialog && !this.urlDialogs.isOnTop) await this.events.next('mDesign.closed');
    await this.urlDialogs.backClose();
    // On a busy phone the step back may take longer, and must not be overtaken.
    await quietly(this.state.transition?.promise);
  }

  /** "Back" doesn't lead who has a new password to the login. */
  forgotPassword(email?: string): void {
    const params = { email: email || undefined, domain: this.state.params['domain'] };
    void this.state.go('app.forgottenPassword', params, { inherit: false, location: 'replace' });
  }

  private async lead(leadsTo: LeadsTo): Promise<void> {
    const onHold = onDevice.getItem(STATE_ON_HOLD_KEY);
    if (onHold && !leadsTo.state) leadsTo = this.leadsTo({ loginDialogRetState: onHold });
    await this.close();
    if (!this.session.isReloading) {
      const settings = await quietly(this.user.getUserSettings());
      // Of whom nothing can be read, nobody knows that the phone has yet to be proved.
      if (settings && !this.session.isReloading && !this.user.isVerified()) await quietly(this.verification.show());
      const { page } = this.club;
      if (page) leadsTo = { state: page, params: { showRegistrationForm: true } };
    }
    await this.goOn(leadsTo);
  }

  /**
   * Goes there; without a state, whoever had the shopper log in on the way to a screen leads them on. The login of a club
   * member or an organisation loads the app anew in a moment: then it starts there, and nobody goes on here.
   */
  async goOn({ state, params = {} }: LeadsTo): Promise<void> {
    const { destination } = this;
    const isLed = !state && !!destination.wanted;
    if (this.session.isReloading) {
      onDevice.removeItem(STATE_ON_HOLD_KEY);
      if (!isLed) destination.set([state ?? this.state.current.name!, { ...params, ...NO_DIALOG }]);
      return new Promise(() => undefined);
    }
    if (isLed) return;
    // What has to be read first, such as the terms, would hold the screen back.
    await this.design.allClosed();
    // A screen may refuse, and says why itself.
    await quietly(this.state.go(state ?? '.', { ...params, ...NO_DIALOG }));
  }
}
