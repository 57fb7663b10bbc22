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
import { useHash, webAddress } from '../../../frame/routing/address';
import type { Order } from '../../../orders/types';
import { wait } from '../../../frame/wait';

const SETTLED_AFTER = 200;

/** Makes sure that the shopper who pays for an approved change is the one whose order it is. */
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

  /** Answers the shopper's record; nothing when the app is being left or loaded anew. */
  async of({ userId }: Order): Promise<UserSettings | undefined> {
    for (;;) {
      const login = this.session.getUserLoginData();
      if (login?.uid === userId) return this.user.getKnownUserSettings();
      if (login) return this.startAfresh();
      if (!(await this.mayAsk())) return this.leave();
      await this.loginDialog.goToLoginDialog({ userConfirmationLogin: true });
      await this.loginDialog.leadingOn;
      // Nobody tells when the retailer's own login is done.
      const isOwn = this.config.retailer?.externalLoginSettings?.isActive;
      if (isOwn && !this.session.getUserLoginData()) await this.events.next('login');
    }
  }

  private async mayAsk(): Promise<boolean> {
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

  /** Somebody else is logged in on this device: nothing of theirs is shown, or charged. */
  private async startAfresh(): Promise<undefined> {
    this.showLeaving();
    do {
      await quietly(this.router.globals.transition?.promise);
      await wait(SETTLED_AFTER);
    } while (this.router.globals.transition);
    this.reload.clearLocalStorage();
    this.reload.reload();
  }

  /** To the page outside the app on which the changes were approved. */
  private leave(): undefined {
    const { order, userConfirmationToken } = this.router.globals.params;
    const page = `/collection-confirmation?${new URLSearchParams({ orderId: order, userConfirmationToken })}`;
    const url = webAddress(page, this.config.retailer?.domain);
    if (useHash) {
      window.open(url, '_system');
      return void this.router.stateService.go(STATE_NAMES.HOME);
    }
    this.showLeaving();
    location.assign(url);
  }

  /** Until the page is gone; the browser may keep it for "back". */
  private showLeaving(): void {
    addEventListener('pagehide', this.loading.raise(null), { once: true });
  }
}
