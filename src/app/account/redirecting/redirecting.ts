import { Component, inject } from '@angular/core';
import { StateService, UIRouterGlobals } from '@uirouter/angular';
import { LoginDialog } from '../login-dialog';
import { wait } from '../../frame/wait';

/** The way into the login dialog from outside the shop: opens it over the home screen. */
@Component({ selector: 'redirecting', template: 'Redirecting...' })
export class Redirecting {
  private readonly dialog = inject(LoginDialog);
  private readonly state = inject(StateService);

  constructor() {
    void this.redirect(inject(UIRouterGlobals).params).catch(() => undefined);
  }

  private async redirect({ title, subTitle, retState, retStateParams }: Record<string, string>): Promise<void> {
    await wait(500);
    await this.state.go('app.home');
    await wait(500);
    await this.dialog.goToLoginDialog({ title, subTitle, retState, retStateParams });
  }
}
