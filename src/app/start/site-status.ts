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
import { webUrl } from '../frame/routing/address';
import { Destination } from '../frame/routing/destination';
import { isInternalUrl } from '../frame/routing/links';
import { PAGE_ACCESS } from '../frame/routing/page-access';
import { StateData } from '../frame/routing/screen';
import { NativeShellService } from '../frame/shell/native-shell-service';
import { wait } from '../frame/wait';

const { ACTIVE, DISABLED, IN_MAINTENANCE, LP_ONLY, ORGANIZATION_ONLY, REGISTERED_ONLY } = RETAILER_STATUSES;

/** Path of the landing page, which lies outside the app. Some shops (`LP_ONLY`) consist of this page only. */
const LANDING_PAGE = '/lp/loyalty';

/** URL parameters of links that open a dialog or screen for the shopper. The login dialog would be in the way there. */
const BRINGS_A_SHOPPER = ['invitedUser', 'emailVerification', 'userConfirmationToken'];

const PASSWORD_RESET = 'app.forgottenPassword';

/**
 * Screens that guests may always open: shoppers agree to these texts when they register, and the login dialog links to
 * them.
 */
const TERMS = ['app.terms-and-conditions', 'app.policies', 'app.loyaltyTerms'];

/** Keeps shoppers out of a shop that is closed to them, and shows the retailer's notice at the start. */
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

  /**
   * Shows the retailer's notices, and asks guests to log in if the shop is closed to them. Returns whether further
   * dialogs may open at the start of the app. Never settles while the shop is closed to everybody.
   */
  async enforceAndShowNotices(): Promise<boolean> {
    const { status } = this.config;
    const { closedSiteText } = this.config.retailer!.settings;
    if (status === IN_MAINTENANCE) {
      const own = closedSiteText?.trim() && closedSiteText;
      await this.keepShowingClosed('closed-site-container', own, 'The site is undergoing maintenance');
    }
    if (status === DISABLED) {
      const text = 'We are sorry but this service is no longer available';
      await this.keepShowingClosed('disabled-site-container', closedSiteText, text);
    }
    if (status === LP_ONLY && location.pathname !== LANDING_PAGE) {
      const query = this.location.path().split('?')[1];
      const page = query ? `${LANDING_PAGE}?${query}` : LANDING_PAGE;
      location.replace(webUrl(page, this.config.retailer?.domain));
    }
    const isForShoppers = status === REGISTERED_ONLY || status === ORGANIZATION_ONLY;
    if (isForShoppers) {
      // Needed even if a shopper is logged in, because they may log out later.
      this.closeToGuests();
      // Waits if a link is just logging the shopper in.
      await this.session.signingOn;
    }
    if (isForShoppers && !this.session.getUserLoginData()) {
      if (TERMS.some(screen => this.destination.isAtOrGoingTo(screen))) return true;
      if (this.mayAskLogin()) {
        // The login dialog doesn't wait by itself until other dialogs have closed.
        if (this.design.activeDialog && !this.design.isCurrentUrlADialog) await this.events.next('mDesign.closed');
        await this.loginDialog.goToLoginDialog();
        // A shopper who has declined to log in sees no further dialogs at the start of the app.
        if (!this.session.getUserLoginData()) return false;
        if (status === ORGANIZATION_ONLY) return true;
      }
    }
    if (status === ACTIVE || isForShoppers) await this.showRetailerMessage();
    return true;
  }

  private mayAskLogin(): boolean {
    const query = queryOf(this.location.path());
    return !this.destination.isAtOrGoingTo(PASSWORD_RESET) && !BRINGS_A_SHOPPER.some(name => query.get(name));
  }

  /** Shows that the shop is closed, and never settles. If the notice is closed or can't be loaded, it opens again. */
  private async keepShowingClosed(kind: string, html: string | undefined, text: string): Promise<never> {
    for (;;) {
      await quietly(this.openNotice({ kind, html, text }, false));
      await wait(3000);
    }
  }

  /**
   * Makes every screen that was open to everybody require a login, except for the terms and the screens on which
   * shoppers confirm changes of an order. This lasts until the app reloads.
   */
  private closeToGuests(): void {
    const before = this.states
      .get()
      .map(state => ({ state, access: (state.data as StateData | undefined)?.stateAccess }));
    // Screens may inherit the access from their parent state, so set it for each one.
    for (const { state, access } of before) {
      const isOpen = !access && !state.name!.includes('app.user-confirmation') && !TERMS.includes(state.name!);
      const data: StateData = (state.data ??= {});
      data.stateAccess = isOpen ? PAGE_ACCESS.LOGGED_IN : access;
    }
  }

  private async showRetailerMessage(): Promise<void> {
    const { preventDialogsOnLoad, retailer } = this.config;
    const { onOpenSiteAlertText } = retailer!.settings;
    if (!onOpenSiteAlertText) return;
    const { body } = new DOMParser().parseFromString(onOpenSiteAlertText, 'text/html');
    if (!body.textContent?.trim() || preventDialogsOnLoad || this.destination.isAtOrGoingTo(PASSWORD_RESET)) return;
    if (queryOf(this.location.path()).get('invitedUser')) return;
    const html = this.shell?.platform === 'android' ? withDocumentViewer(body) : onOpenSiteAlertText;
    await quietly(this.openNotice({ kind: 'on-open-site-alert-container', html, ok: true }, true));
  }

  private openNotice(inputs: { kind: string; html?: string; text?: string; ok?: boolean }, canClose: boolean) {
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

/**
 * Makes links to PDF files open in an online viewer, because Android phones can't show these files by themselves.
 * `Links` does the same with links that contain only a path, but first adds the web shop's domain.
 */
function withDocumentViewer(body: HTMLElement): string {
  for (const link of body.querySelectorAll<HTMLAnchorElement>('a[href$=".pdf"]')) {
    if (qv.documentViewer && !isInternalUrl(link.href)) {
      link.href = `${qv.documentViewer}/gview?embedded=true&url=${encodeURIComponent(link.href)}`;
    }
  }
  return body.innerHTML;
}
