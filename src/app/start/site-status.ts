import { Location } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { StateRegistry } from '@uirouter/angular';
import { LoginDialog } from '../account/login-dialog';
import { Session } from '../account/session';
import { Config } from '../frame/config/config';
import { queryOf } from '../frame/config/start-address';
import { MDesign } from '../frame/dialogs/m-design';
import { RETAILER_STATUSES } from '../frame/enums';
import { Events } from '../frame/events';
import { quietly } from '../frame/quietly';
import { webAddress } from '../frame/routing/address';
import { Destination } from '../frame/routing/destination';
import { PAGE_ACCESS } from '../frame/routing/page-access';
import { StateData } from '../frame/routing/screen';
import { NativeShellService } from '../frame/shell/native-shell-service';
import { wait } from '../frame/wait';

const { ACTIVE, DISABLED, IN_MAINTENANCE, LP_ONLY, ORGANIZATION_ONLY, REGISTERED_ONLY } = RETAILER_STATUSES;

/** The page to which a shop leads that is no more than that page. It lies outside the app. */
const LANDING_PAGE = '/lp/loyalty';

/** Links with these bring shoppers whom the login dialog would only stop. */
const BRINGS_A_SHOPPER = ['invitedUser', 'emailVerification', 'userConfirmationToken'];

const PASSWORD_RESET = 'app.forgottenPassword';

/** Whoever is to register agrees to these, and opens them from the login dialog. */
const TERMS = ['app.terms-and-conditions', 'app.policies', 'app.loyaltyTerms'];

/** Keeps shoppers out of a shop that isn't open to them, and says what the retailer has to say at the start. */
@Injectable({ providedIn: 'root' })
export class SiteStatus {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly events = inject(Events);
  private readonly location = inject(Location);
  private readonly loginDialog = inject(LoginDialog);
  private readonly shell = inject(NativeShellService).shell;
  private readonly session = inject(Session);
  private readonly states = inject(StateRegistry);

  /** Answers whether the opening goes on; never settles while the shop is closed. */
  async enforce(): Promise<boolean> {
    const { status } = this.config;
    const { closedSiteText } = this.config.retailer!.settings;
    if (status === IN_MAINTENANCE) {
      const own = closedSiteText?.trim() && closedSiteText;
      await this.close('closed-site-container', own, 'The site is undergoing maintenance');
    }
    if (status === DISABLED) {
      const text = 'We are sorry but this service is no longer available';
      await this.close('disabled-site-container', closedSiteText, text);
    }
    if (status === LP_ONLY && location.pathname !== LANDING_PAGE) {
      const query = this.location.path().split('?')[1];
      const page = query ? `${LANDING_PAGE}?${query}` : LANDING_PAGE;
      location.replace(webAddress(page, this.config.retailer?.domain));
    }
    const isForShoppers = status === REGISTERED_ONLY || status === ORGANIZATION_ONLY;
    if (isForShoppers) {
      // Also for who comes after a logout.
      this.closeToGuests();
      // A link may be logging the shopper in.
      await this.session.signingOn;
    }
    if (isForShoppers && !this.session.getUserLoginData()) {
      if (TERMS.some(screen => this.destination.isFor(screen))) return true;
      if (this.mayAskLogin()) {
        // This one doesn't wait by itself.
        if (this.design.activeDialog && !this.design.isCurrentUrlADialog) await this.events.next('mDesign.closed');
        await this.loginDialog.goToLoginDialog();
        // A shopper who declined has had enough dialogs.
        if (!this.session.getUserLoginData()) return false;
        if (status === ORGANIZATION_ONLY) return true;
      }
    }
    if (status === ACTIVE || isForShoppers) await this.greet();
    return true;
  }

  private mayAskLogin(): boolean {
    const query = queryOf(this.location.path());
    return !this.destination.isFor(PASSWORD_RESET) && !BRINGS_A_SHOPPER.some(name => query.get(name));
  }

  /** For good: should the notice be closed or its code be out of reach, it comes again. */
  private async close(kind: string, html: string | undefined, text: string): Promise<never> {
    for (;;) {
      await quietly(this.show({ kind, html, text }, false));
      await wait(3000);
    }
  }

  /** Every screen that was open to all needs a login from now on, until the app is loaded anew; but for the terms. */
  private closeToGuests(): void {
    const before = this.states
      .get()
      .map(state => ({ state, access: (state.data as StateData | undefined)?.stateAccess }));
    // A screen may have its access from the one around it, so each gets its own.
    for (const { state, access } of before) {
      const isOpen = !access && !state.name!.includes('app.user-confirmation') && !TERMS.includes(state.name!);
      const data: StateData = (state.data ??= {});
      data.stateAccess = isOpen ? PAGE_ACCESS.LOGGED_IN : access;
    }
  }

  private async greet(): Promise<void> {
    const { preventDialogsOnLoad, retailer } = this.config;
    const { onOpenSiteAlertText } = retailer!.settings;
    if (!onOpenSiteAlertText) return;
    const { body } = new DOMParser().parseFromString(onOpenSiteAlertText, 'text/html');
    if (!body.textContent?.trim() || preventDialogsOnLoad || this.destination.isFor(PASSWORD_RESET)) return;
    if (queryOf(this.location.path()).get('invitedUser')) return;
    const html = this.shell?.platform === 'android' ? withDocumentViewer(body) : onOpenSiteAlertText;
    await quietly(this.show({ kind: 'on-open-site-alert-container', html, ok: true }, true));
  }

  private show(inputs: { kind: string; html?: string; text?: string; ok?: boolean }, canClose: boolean) {
    return this.design.dialog({
      load: () => import('./site-notice/site-notice').then(m => m.SiteNotice),
      inputs,
      role: 'alertdialog',
      fullscreen: !canClose,
      comesAgain: canClose,
      clickOutsideToClose: canClose,
      escapeToClose: canClose,
    });
  }
}

/** Phones with Android show no PDF by themselves. */
function withDocumentViewer(body: HTMLElement): string {
  for (const link of body.querySelectorAll<HTMLAnchorElement>('a[href$=".pdf"]')) {
    if (qv.documentViewer) {
      link.href = `${qv.documentViewer}/gview?embedded=true&url=${encodeURIComponent(link.href)}`;
    }
  }
  return body.innerHTML;
}
