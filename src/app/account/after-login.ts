import { Location } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { RawParams, StateService } from '@uirouter/angular';
import { Cart } from '../cart/cart';
import { MDesign } from '../frame/dialogs/m-design';
import { URL_DIALOG_DATA_QUERY_PARAMS } from '../frame/dialogs/params';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { Events } from '../frame/events';
import { tryParseJson } from '../frame/json';
import { ObligatoryClub } from '../loyalty/obligatory-club';
import { STATE_ON_HOLD_KEY } from './enums';
import { LoginDialog } from './login-dialog';
import { Session } from './session';
import { User } from './user';
import { UserVerificationDialog } from './user-verification/user-verification-dialog';
import { wait } from '../frame/wait';

/** Where the shopper goes after a login. Without a state it is the screen under the dialog. */
export interface Destination {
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
  private readonly dialog = inject(LoginDialog);
  private readonly events = inject(Events);
  private readonly location = inject(Location);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly urlDialogs = inject(QvDialogUrlManager);
  private readonly user = inject(User);
  private readonly verification = inject(UserVerificationDialog);

  /** To be read while the dialog is open: closing it takes all that out of the address. */
  destination({ loginDialogRetState: state, loginDialogRetStateParams: params }: LoginParams): Destination {
    // A link may name a screen that isn't there; without a name the router answers the root of them all.
    return { state: (state && this.state.get(state)?.name) || undefined, params: tryParseJson<RawParams>(params, {}) };
  }

  /** Closes the dialog and goes there, over what the retailer wants settled first: the phone number, the club. */
  settle(destination: Destination): Promise<void> {
    const { dialog } = this;
    return (dialog.leadingOn = this.lead(destination).finally(() => (dialog.leadingOn = undefined)));
  }

  /** Closes the dialog, unless the app is about to start anew. */
  async close(): Promise<void> {
    if (this.session.isReloading) return;
    // The shopper may have another cart, and is asked about it while the dialog still stands.
    const inTime = wait(CART_MS);
    await Promise.race([this.cart.save().catch(() => undefined), inTime]);
    while (this.design.activeDialog && !this.urlDialogs.isOnTop) await this.events.next('mDesign.closed');
    await this.urlDialogs.backClose();
    // On a busy phone the step back may take longer, and must not be overtaken.
    await this.state.transition?.promise.catch(() => undefined);
  }

  private async lead(destination: Destination): Promise<void> {
    const onHold = localStorage.getItem(STATE_ON_HOLD_KEY);
    if (onHold && !destination.state) destination = this.destination({ loginDialogRetState: onHold });
    await this.close();
    if (!this.session.isReloading) {
      const settings = await this.user.getUserSettings().catch(() => undefined);
      // Of whom nothing can be read, nobody knows that the phone has yet to be proved.
      if (settings && !this.user.isVerified()) await this.verification.show().catch(() => undefined);
      const { page } = this.club;
      if (page) destination = { state: page, params: { showRegistrationForm: true } };
    }
    await this.goOn(destination);
  }

  /**
   * Goes there. The login of a club member or an organisation loads the app anew in a moment, which would open the
   * dialog once more if the address still named it: then only the address changes, and the app starts there.
   */
  async goOn({ state = '.', params = {} }: Destination): Promise<void> {
    if (this.session.isReloading) {
      localStorage.removeItem(STATE_ON_HOLD_KEY);
      const to = state === '.' ? this.state.current.name! : state;
      // The phone app's addresses come with their "#", which is added again.
      const address = this.state.href(to, { ...params, ...NO_DIALOG }) ?? '/';
      return this.location.replaceState(address.replace(/^#/, ''));
    }
    // What has to be read first, such as the terms, would hold the screen back.
    await this.design.allClosed();
    // A screen may refuse, and says why itself.
    await this.state.go(state, { ...params, ...NO_DIALOG }).catch(() => undefined);
  }
}
