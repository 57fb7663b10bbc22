import { Component, inject } from '@angular/core';
import { StateService, UIRouterGlobals } from '@uirouter/angular';
import { AfterLogin } from '../after-login';
import { LoginDialog } from '../login-dialog';
import { Session } from '../session';
import { MDesign } from '../../frame/dialogs/m-design';
import { quietly } from '../../frame/quietly';
import { Destination } from '../../frame/routing/destination';
import { wait } from '../../frame/wait';

/** Opens the login dialog above the home screen, for links from outside the shop. */
@Component({ selector: 'redirecting', template: 'Redirecting...' })
export class Redirecting {
  private readonly afterLogin = inject(AfterLogin);
  private readonly design = inject(MDesign);
  private readonly dialog = inject(LoginDialog);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);

  constructor() {
    const { title, subTitle, retState, retStateParams } = inject(UIRouterGlobals).params;
    const { state = 'app.home', params } = this.afterLogin.getNextScreen({
      loginDialogRetState: retState,
      loginDialogRetStateParams: retStateParams,
    });
    const asked = inject(Destination).openAfter([state, params], async () => {
      await wait(500);
      await this.design.waitUntilNoneBlocks();
      // The shopper may have logged in already, because some shops ask for a login at the start.
      if (this.session.getUserLoginData()) return [state, params];
      await this.state.go('app.home');
      await wait(500);
      return void (await this.dialog.goToLoginDialog({ title, subTitle, retState, retStateParams }));
    });
    quietly(asked);
  }
}
