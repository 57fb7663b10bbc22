import { Injectable, inject } from '@angular/core';
import { RawParams, StateService } from '@uirouter/angular';
import { Cart } from '../cart/cart';
import { waitUntilSyncedOrLate } from '../cart/sync/settled';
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

/** The screen that opens after a login. Without a `state`, it is usually the screen behind the dialog. */
export interface LeadsTo {
  state?: string;
  params?: RawParams;
}

/** The URL parameters of a login dialog. */
export type LoginParams = Partial<
  Record<'loginOrRegister' | (typeof URL_DIALOG_DATA_QUERY_PARAMS.LOGIN)[number], string>
>;

/** The longest time for which the dialog waits for the cart before it closes, in milliseconds. */
const CART_MS = 3000;

const NO_DIALOG = Object.fromEntries(
  ['loginOrRegister', ...URL_DIALOG_DATA_QUERY_PARAMS.LOGIN].map(name => [name, null]),
);

/** Closes the login dialog and opens the screen that the shopper wanted to see. */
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

  /** Returns the screen that should open after the login, according to the URL parameters of the login dialog. */
  getNextScreen({ loginDialogRetState: state, loginDialogRetStateParams: params }: LoginParams): LeadsTo {
    // A link may name a screen that doesn't exist.
    return { state: (state && this.state.get(state)?.name) || undefined, params: tryParseJson<RawParams>(params, {}) };
  }

  /**
   * Closes the login dialog, asks the shopper to verify their mobile phone number if necessary, and opens the screen
   * `leadsTo`. A shopper who still has to join the retailer's loyalty club gets to the club's screen instead.
   */
  closeAndOpenNext(leadsTo: LeadsTo): Promise<void> {
    const { dialog } = this;
    return (dialog.leadingOn = this.closeThenVerifyAndContinue(leadsTo).finally(() => (dialog.leadingOn = undefined)));
  }

  /** Closes the login dialog, unless the app is about to reload. */
  async closeLoginDialog(): Promise<void> {
    if (this.session.isReloading) return;
    // Loading the account may bring a new loyalty card, which reloads the app. The dialog has to be closed before, or
    // it would open again after the reload.
    const reload = this.session.holdBackReload();
    await this.closeOnceCartSettled().finally(reload);
  }

  private async closeOnceCartSettled(): Promise<void> {
    // A dialog above the login dialog may ask whether to merge this cart with another one in the shopper's account.
    // Waits until the shopper has answered.
    await waitUntilSyncedOrLate(this.cart, this.events, CART_MS);
    while (this.design.activeDialog && !this.urlDialogs.isUrlDialogOnTop) await this.events.next('mDesign.closed');
    await this.urlDialogs.backClose();
    // Going back may take longer on a busy phone. Waits for it, so that the next screen doesn't interrupt it.
    await quietly(this.state.transition?.promise);
  }

  /**
   * Opens the screen for a new password. It replaces the login dialog in the history, so that "back" doesn't open the
   * dialog again.
   */
  openForgottenPassword(email?: string): void {
    const params = { email: email || undefined, domain: this.state.params['domain'] };
    void this.state.go('app.forgottenPassword', params, { inherit: false, location: 'replace' });
  }

  private async closeThenVerifyAndContinue(leadsTo: LeadsTo): Promise<void> {
    const onHold = onDevice.getItem(STATE_ON_HOLD_KEY);
    if (onHold && !leadsTo.state) leadsTo = this.getNextScreen({ loginDialogRetState: onHold });
    await this.closeLoginDialog();
    if (!this.session.isReloading) {
      const settings = await quietly(this.user.getUserSettings());
      // `settings` is undefined if the shopper is no longer logged in.
      if (settings && !this.session.isReloading && !this.user.isVerified()) await quietly(this.verification.show());
      const { pageToJoin } = this.club;
      if (pageToJoin) leadsTo = { state: pageToJoin, params: { showRegistrationForm: true } };
    }
    await this.openNextScreen(leadsTo);
  }

  /**
   * Opens the screen `state`, or by default stays on the current one. If the app is about to reload, the screen opens
   * after the reload, and the returned promise never settles.
   */
  async openNextScreen({ state, params = {} }: LeadsTo): Promise<void> {
    const { destination } = this;
    // Whether `Destination` opens a screen that the shopper wanted to see before the login.
    const isLed = !state && !!destination.wantedScreen;
    if (this.session.isReloading) {
      onDevice.removeItem(STATE_ON_HOLD_KEY);
      if (!isLed) destination.setWantedScreen([state ?? this.state.current.name!, { ...params, ...NO_DIALOG }]);
      return new Promise(() => undefined);
    }
    if (isLed) return;
    // Waits until other dialogs are closed, such as the one about the terms, because they would block the next screen.
    await this.design.waitUntilNoneBlocks();
    await quietly(this.state.go(state ?? '.', { ...params, ...NO_DIALOG }));
  }
}
