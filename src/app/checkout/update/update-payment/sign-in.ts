import { Injectable, inject } from '@angular/core';
import { UIRouter } from '@uirouter/angular';
import { LoginDialog } from '../../../account/login-dialog';
import type { UserSettings } from '../../../account/types';
import { Session } from '../../../account/session';
import { User } from '../../../account/user';
import { Loading } from '../../../frame/api/loading';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { STATE_NAMES } from '../../../frame/enums';
import { Events } from '../../../frame/events';
import { quietly } from '../../../frame/quietly';
import { Reload } from '../../../frame/reload';
import { useHash, webUrl } from '../../../frame/routing/address';
import type { Order } from '../../../orders/types';
import { wait } from '../../../frame/wait';

const SETTLED_AFTER = 200;

/**
 * Before a shopper pays for changes that the store has made to an order, makes sure that they are logged in to the
 * account that placed the order.
 */
@Injectable({ providedIn: 'root' })
export class SignIn {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly loading = inject(Loading);
  private readonly loginDialog = inject(LoginDialog);
  private readonly reload = inject(Reload);
  private readonly router = inject(UIRouter);
  private readonly session = inject(Session);
  private readonly user = inject(User);

  /**
   * Asks for a login if necessary, and returns the data of the shopper's account. Returns undefined if the page is
   * about to reload, or if another page or screen is opening.
   */
  async signInAsOwner({ userId }: Order): Promise<UserSettings | undefined> {
    for (;;) {
      const login = this.session.getUserLoginData();
      if (login?.uid === userId) return this.user.getKnownUserSettings();
      if (login) return this.logOutAndReload();
      if (!(await this.confirmLogin())) return this.returnToApprovalPage();
      await this.loginDialog.goToLoginDialog({ userConfirmationLogin: true });
      await this.loginDialog.leadingOn;
      // If the shopper has closed the retailer's own login page without logging in, waits until they log in after all.
      const isOwn = this.config.retailer?.externalLoginSettings?.isActive;
      if (isOwn && !this.session.getUserLoginData()) await this.events.next('login');
    }
  }

  private async confirmLogin(): Promise<boolean> {
    if (this.router.globals.params['loginOrRegister'] != null) return true;
    return this.design.confirm({
      title: 'Sign-in & Pay',
      content: [
        'Some of the products you approved require additional payment',
        'Please sign-in to your account, to safely complete the payment process',
      ],
      ok: 'Proceed',
      cancel: 'Back to products list',
      clickOutsideToClose: false,
      escapeToClose: false,
    });
  }

  /**
   * Logs out another shopper who is logged in on this device, and reloads the page. Nothing of theirs must be shown or
   * charged.
   */
  private async logOutAndReload(): Promise<undefined> {
    this.showLoadingUntilLeft();
    do {
      await quietly(this.router.globals.transition?.promise);
      await wait(SETTLED_AFTER);
    } while (this.router.globals.transition);
    this.reload.clearLocalStorage();
    this.reload.reload();
  }

  /** Opens the page outside the app on which the shopper has approved the changes. */
  private returnToApprovalPage(): undefined {
    const { order, userConfirmationToken } = this.router.globals.params;
    const page = `/collection-confirmation?${new URLSearchParams({ orderId: order, userConfirmationToken })}`;
    const url = webUrl(page, this.config.retailer?.domain);
    if (useHash) {
      window.open(url, '_system');
      return void this.router.stateService.go(STATE_NAMES.HOME);
    }
    this.showLoadingUntilLeft();
    location.assign(url);
  }

  /**
   * Shows the loading indicator until the page closes. Removes it then, because the browser may restore the page for
   * "back".
   */
  private showLoadingUntilLeft(): void {
    addEventListener('pagehide', this.loading.showLoading(null), { once: true });
  }
}
