import { Injectable, Injector, inject, runInInjectionContext } from '@angular/core';
import { HookResult, StateDeclaration, Transition, UIRouter } from '@uirouter/angular';
import { ORGANIZATIONS_ROLES, ORGANIZATION_TYPES } from '../account/enums';
import { LoginDialog } from '../account/login-dialog';
import { Session } from '../account/session';
import { User } from '../account/user';
import { UserVerificationDialog } from '../account/user-verification/user-verification-dialog';
import { Cart } from '../cart/cart';
import { waitUntilSyncedOrLate } from '../cart/sync/settled';
import { ObligatoryClub } from '../loyalty/obligatory-club';
import { Config } from '../frame/config/config';
import { STATE_NAMES } from '../frame/enums';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { quietly } from '../frame/quietly';
import { Address } from '../frame/routing/address';
import { Destination, Opening } from '../frame/routing/destination';
import { PAGE_ACCESS, PageAccess, requiresLogin, belongsToOneShopper } from '../frame/routing/page-access';
import { StateData } from '../frame/routing/screen';
import { wait } from '../frame/wait';

/**
 * How long “back” waits at most for the check of the screen to which it leads. The cart may have to be loaded for that.
 */
const BACK_WITHIN_MS = 10_000;

/**
 * Asks the shopper for something that a screen needs, such as a login. Returns the screen to open after that, if any.
 */
type Ask = (opening: Opening) => Promise<Opening | void>;

const dataOf = (state: StateDeclaration): StateData => (state.data as StateData | undefined) ?? {};
const accessOf = (state: StateDeclaration): PageAccess | undefined => dataOf(state).stateAccess;

/**
 * Whether the transition opens a screen that the shopper wants. Returns false if only dynamic parameters change, and
 * for a redirect to another screen, such as to the home screen instead of a refused one.
 */
const isWantedScreen = (transition: Transition): boolean =>
  !transition.dynamic() && (transition.redirectedFrom()?.to() ?? transition.to()) === transition.to();

/**
 * Lets shoppers open only the screens that they are allowed to see. If a screen needs something first, such as a login,
 * asks for it.
 */
@Injectable({ providedIn: 'root' })
export class Access {
  private readonly address = inject(Address);
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly injector = inject(Injector);
  private readonly loginDialog = inject(LoginDialog);
  private readonly router = inject(UIRouter);
  private readonly session = inject(Session);
  private readonly user = inject(User);
  private readonly verification = inject(UserVerificationDialog);

  constructor() {
    const { transitionService } = this.router;
    // The high priority makes this run before the screen's code is loaded.
    transitionService.onStart({}, transition => this.noteDestination(transition), { priority: 1002 });
    transitionService.onStart({}, transition => this.allowOrRefuse(transition), { priority: 10 });
    this.events.on('logout', () => {
      const { current, params } = this.router.globals;
      // If the app is about to reload, for example because a club's member has logged out, the next start checks the
      // access.
      if (this.session.isReloading || !requiresLogin(current)) return;
      const shown: Opening = [current.name!, { ...params }];
      const isOfOne = belongsToOneShopper(current, this.destination.urlOf(shown));
      const opening: Opening = isOfOne ? [STATE_NAMES.HOME] : shown;
      void this.destination.openAfter(opening, async () => {
        await this.waitForSignOnAndDialog();
        return this.askLogin(opening);
      });
    });
  }

  private noteDestination(transition: Transition): void {
    if (!isWantedScreen(transition)) return;
    const { location, source } = transition.options();
    const isStep = source !== 'url' && location === true;
    this.destination.noteScreenBeingOpened(
      [transition.to().name!, transition.params()],
      isStep ? transition.promise : undefined,
    );
  }

  private allowOrRefuse(transition: Transition, isKnown = false): HookResult {
    if (!isWantedScreen(transition)) return;
    const [target, login] = [transition.to(), this.session.getUserLoginData()];
    const opening: Opening = [target.name!, transition.params()];
    const lead = (ask: Ask) => () => this.askAfterOpening(opening, ask);
    const access = accessOf(target);
    if (requiresLogin(target) ? !login : login && access === PAGE_ACCESS.NOT_LOGGED_IN) {
      return this.refuse(transition, login ? undefined : lead(this.askLogin));
    }
    if (access === PAGE_ACCESS.USER_VERIFIED) {
      // Only the first screen after the start waits for the shopper's account, because the page's placeholder is
      // visible meanwhile.
      if (!isKnown && !transition.from().name && !this.canCheckAccess()) return this.checkOnceShopperKnown(transition);
      if (!this.canCheckAccess() || !this.user.isVerified()) {
        return this.refuse(transition, lead(this.askVerification));
      }
      if (this.injector.get(ObligatoryClub).pageToJoin) {
        return this.refuse(transition, lead(this.findClubPage));
      }
    }
    const isBarred =
      (access === PAGE_ACCESS.ORGANIZATION_ADMIN && login!.organizationRoleId !== ORGANIZATIONS_ROLES.ADMIN) ||
      (access === PAGE_ACCESS.NOT_ORGANIZATION_MEMBER && login!.organizationTypeId === ORGANIZATION_TYPES.OBLIGO);
    if (isBarred) return this.refuse(transition);
    return this.runScreenCheck(transition);
  }

  /**
   * Checks the first screen again when the configuration and the shopper's account are loaded. If the account can't be
   * loaded, the screen is refused, and `askVerification` tries to load the account once more.
   */
  private async checkOnceShopperKnown(transition: Transition): Promise<Awaited<HookResult>> {
    await this.config.waitForInit();
    await quietly(this.user.getUserSettings());
    return this.router.globals.transition === transition ? this.allowOrRefuse(transition, true) : false;
  }

  /**
   * Refuses to open a screen. The shopper stays on the current screen, or sees the home screen if there is none yet.
   * Calls `lead`, which asks them for what the refused screen needs, such as a login. But if the shopper gets to the
   * screen with “back”, skips it without asking, once it is certain that they may not open it.
   */
  private refuse(transition: Transition, lead?: () => unknown): HookResult {
    // As long as the account of a logged-in shopper isn't loaded, the screen may turn out to be allowed. So “back”
    // doesn't skip it yet.
    const isSure = !this.session.getUserLoginData() || this.canCheckAccess();
    const isPassed = isSure && this.address.isStepBack(transition);
    if (!isPassed) lead?.();
    // The home screen itself is never refused.
    if (transition.to().name === STATE_NAMES.HOME) return;
    const isFirst = isPassed ? !this.address.entry.position : !transition.from().name;
    if (isFirst) {
      // Guests still want the refused screen when they tap “Log in”, so it isn't forgotten for them.
      if (this.session.getUserLoginData()) this.forgetDestinationOnTap();
      return this.router.stateService.target(STATE_NAMES.HOME, transition.params());
    }
    if (isPassed) this.address.skipOnUndo(transition);
    return false;
  }

  /**
   * Call this when the home screen opens instead of the screen that the shopper wanted. If they tap a link or a button
   * on it, they no longer want the other screen. Taps that show another banner or close a notice don't count.
   */
  private forgetDestinationOnTap(): void {
    const handleClick = ({ target }: Event) => {
      if (!(target as Element).closest('app-root :is(a, button):not(.dots *, .close)')) return;
      document.removeEventListener('click', handleClick, { capture: true });
      if (this.router.globals.current.name === STATE_NAMES.HOME) this.destination.forgetWantedScreen();
    };
    document.addEventListener('click', handleClick, { capture: true });
  }

  /**
   * Calls `ask` when the dialogs at the start of the app are done, unless the shopper has opened another screen by
   * then. `opening` is the screen that they want.
   */
  private askAfterOpening(opening: Opening, ask: Ask): Promise<void> {
    return this.destination.openAfter(opening, async isWanted => {
      await this.waitForSignOnAndDialog();
      if (isWanted()) return ask.call(this, opening);
    });
  }

  /**
   * Waits until the dialogs at the start of the app are done, a login by a link has succeeded or failed, and the screen
   * has had time to appear.
   */
  private async waitForSignOnAndDialog(): Promise<void> {
    await this.design.waitForInitDialog();
    await this.session.signingOn;
    await wait(200);
  }

  private async askLogin(opening: Opening): Promise<Opening | void> {
    if (this.session.getUserLoginData()) return opening;
    const [retState, { loginDialogRetState: _state, loginDialogRetStateParams: _params, ...rest } = {}] = opening;
    const given = Object.entries(rest).filter(([name, value]) => value != null && name !== '#');
    const retStateParams = JSON.stringify(Object.fromEntries(given));
    // Opens no second login if one is in progress, for example on the retailer's own login page.
    if (!this.loginDialog.leadingOn) {
      await quietly(this.loginDialog.goToLoginDialog({ retState, retStateParams }));
    }
    await this.loginDialog.leadingOn;
  }

  private async askVerification(opening: Opening): Promise<Opening | void> {
    await this.config.waitForInit();
    if (!this.canCheckAccess()) await quietly(this.user.getUserSettings(true));
    // The account can't be loaded. Opening the screen would only start this check again, in an endless loop.
    if (!this.canCheckAccess()) return;
    if (!this.user.isVerified()) await quietly(this.verification.show());
    if (this.user.isVerified()) return opening;
  }

  /**
   * Returns the screen on which the shopper has to join the club, or `opening` if they needn't join. Waits for the
   * cart, because it may already contain the membership.
   */
  private async findClubPage(opening: Opening): Promise<Opening> {
    await waitUntilSyncedOrLate(this.injector.get(Cart), this.events);
    const { pageToJoin } = this.injector.get(ObligatoryClub);
    return pageToJoin ? [pageToJoin] : opening;
  }

  private canCheckAccess(): boolean {
    const { retailer } = this.config;
    return !!retailer && (!retailer.settings.isUserVerificationActive || !!this.user.settings.id);
  }

  /**
   * Runs the screen's own check, if it has one. Usually, the screen opens at once. If the check then returns another
   * screen, that one replaces it.
   *
   * “Back” waits for the check, and skips the screen if the check refuses it. Otherwise, “back” from an empty cart
   * would open the checkout, which would send the shopper to the cart again.
   */
  private runScreenCheck(transition: Transition): HookResult {
    const { validation } = dataOf(transition.to());
    if (!validation) return;
    const check = () => runInInjectionContext(this.injector, () => quietly(validation(transition.params())));
    // The steps of the checkout share their check, so “back” from one step to another needn't wait for it.
    const isBegun = dataOf(transition.from()).validation === validation;
    if (isBegun || !this.address.isStepBack(transition)) {
      setTimeout(() => void this.replaceIfRefused(transition, check()));
      return;
    }
    const checking = check();
    return Promise.race([checking, wait(BACK_WITHIN_MS)]).then(instead => {
      if (instead) return this.refuse(transition);
      void this.replaceIfRefused(transition, checking);
      return undefined;
    });
  }

  private async replaceIfRefused(transition: Transition, checking: Promise<string | void>): Promise<void> {
    const instead = await checking;
    if (!instead) return;
    await this.design.waitUntilNoneBlocks();
    const { globals, stateService } = this.router;
    const wanted = globals.transition?.$to() ?? globals.$current;
    if (wanted.includes[transition.to().name!]) void stateService.go(instead);
  }
}
