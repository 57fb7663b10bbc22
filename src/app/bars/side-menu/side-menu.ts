import { AfterViewChecked, Component, ElementRef, ErrorHandler, Injector, inject, viewChild } from '@angular/core';
import { AnchorUISref, StateService, UISref } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { ORGANIZATION_TYPES } from '../../account/enums';
import { fullName } from '../../account/full-name';
import { LoginDialog } from '../../account/login-dialog';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { UserVerificationDialog } from '../../account/user-verification/user-verification-dialog';
import { CHOOSE_AREA_EVENT, DELIVERY_TYPES } from '../../areas/enums';
import { Loyalty } from '../../loyalty/loyalty';
import type { LoyaltyMenu } from '../../loyalty/types';
import type { Language } from '../../translations/languages';
import { Loading } from '../../frame/api/loading';
import { Config } from '../../frame/config/config';
import { ignoreQuickTaps } from '../../frame/dialogs/second-tap';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { translate } from '../../frame/filters/translate';
import { Navigation } from '../../frame/navigation';
import { QvIcon } from '../../frame/icons/icon';
import { loadWithRetries } from '../../frame/later';
import { quietly } from '../../frame/quietly';
import { wait } from '../../frame/wait';
import { IconButton } from '../../frame/widgets/icon-button';
import { cashbackClub } from './loyalty-banner';
import { menuLinks } from '../../catalog/links/retailer-links';

/** The longest time to wait for the shopper's account before the entries appear. */
const LONGEST_MS = 2000;

interface Entry {
  label: string;
  icon: string;
  state?: string;
  params?: Record<string, unknown>;
  /** Called instead of opening a screen. */
  action?: () => unknown;
  count?: number;
  spoken?: string;
}

/**
 * A menu that slides over the screen. Its entries lead to the shopper's account, lists and orders, and to information
 * about the shop.
 */
@Component({
  selector: 'side-menu',
  imports: [AnchorUISref, FILTERS, IconButton, QvIcon, UISref],
  templateUrl: './side-menu.html',
  styleUrl: './side-menu.scss',
  host: { '(window:popstate)': 'close()' },
})
export class SideMenu implements AfterViewChecked {
  private readonly chosen = inject(ChosenArea);
  protected readonly config = inject(Config);
  private readonly errors = inject(ErrorHandler);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly loading = inject(Loading);
  private readonly loginDialog = inject(LoginDialog);
  protected readonly loyalty = inject(Loyalty);
  protected readonly navigation = inject(Navigation);
  protected readonly session = inject(Session);
  private readonly state = inject(StateService);
  protected readonly user = inject(User);
  private readonly verification = inject(UserVerificationDialog);
  private readonly dialog = viewChild.required<ElementRef<HTMLDialogElement>>('dialog');

  private readonly title = viewChild.required<ElementRef<HTMLElement>>('title');
  protected showsLanguages = false;
  protected clientConfigMenu?: LoyaltyMenu;
  /** Undefined if the points aren't known. */
  protected userPoints?: number;
  protected links = menuLinks(undefined, this.state);
  /**
   * Whether to show the entries. They depend on the retailer and on the shopper's account. If they appeared before both
   * are loaded, they would move while the shopper taps them.
   */
  protected isSettled = false;

  constructor() {
    // The menu may open before the configuration is loaded.
    void this.config.waitForInit().then(async () => {
      this.links = menuLinks(this.config.retailer, this.state);
      await Promise.race([this.loadCashbackClub(), wait(LONGEST_MS)]);
      this.isSettled = true;
    });
    // Closes the menu when a dialog opens, because the menu would cover the dialog.
    this.events.on('mDesign.shown', () => this.close());
    this.events.on('session.ended', () => (this.userPoints = undefined));
    this.events.on('login', () => this.loadCashbackClub());
    this.events.on('loyaltyLoginActionsFinished', () => this.loadCashbackClub());
  }

  ngAfterViewChecked(): void {
    const dialog = this.dialog().nativeElement;
    const { sideNavIsOpen } = this.navigation;
    if (sideNavIsOpen === dialog.open) return;
    if (!sideNavIsOpen) {
      ignoreQuickTaps();
      return dialog.close();
    }
    dialog.showModal();
    const { user } = this;
    // The shopper's credit or points may have changed, or their account may have failed to load before, so load them
    // again. A failure shows no alert, because an alert would close the menu.
    if (user.isCreditCustomer) void this.loadCashbackClub(user.getUserSettings(true, { fireAndForgot: true }));
    else if (this.isLoggedIn) void this.loadCashbackClub(user.settings.id ? undefined : user.getKnownUserSettings());
  }

  protected close(): void {
    this.navigation.sideNavIsOpen = false;
    this.showsLanguages = false;
  }

  /**
   * Switches between the list of languages and the other entries. The tapped button is gone then, so this focuses the
   * title.
   */
  protected toggleLanguages(areShown: boolean): void {
    this.showsLanguages = areShown;
    setTimeout(() => this.title().nativeElement.focus());
  }

  /**
   * Closes the menu when the shopper taps beside its panel. The target of the click event is then the dialog itself.
   */
  protected closeIfOutside(event: Event): void {
    if (event.target === this.dialog().nativeElement) this.close();
  }

  protected get isLoggedIn(): boolean {
    return !!this.session.getUserLoginData();
  }

  protected get name(): string {
    return fullName(this.user.settings);
  }

  /** The entries, in groups that are separated by lines. */
  protected get entries(): Entry[][] {
    const { branchAreaName, chooseAreaEvent } = this.chosen;
    const { retailer } = this.config;
    const settings = retailer?.settings;
    const { isLoggedIn } = this;
    const isObligo = this.user.settings.organization?.organizationType === ORGANIZATION_TYPES.OBLIGO;
    const hasClub = !!retailer?.loyaltyClubDrivers?.length && !isObligo;
    const hasDiscount = isLoggedIn && settings?.discountClubActive && !isObligo;
    const hasCoupons = isLoggedIn && !!settings?.enablePersonalizedCoupons;
    const hasSmartList = isLoggedIn && !!retailer?.isSmartListDisplayEnabled;
    const all: (Entry | false | undefined)[][] = [
      [
        hasClub && { label: 'Loyalty Club', icon: 'ms-loyalty', ...this.loyalty.landingPage },
        hasDiscount && { label: 'Employee Discount', icon: 'ms-badge', state: 'app.specialDiscount' },
        hasCoupons && {
          label: 'My Coupons',
          icon: 'qv-icons-coupon-indication',
          state: 'app.myCoupons',
          count: this.navigation.numberOfCoupons,
        },
        hasSmartList && { label: 'Products I usually purchase', icon: 'ms-history', state: 'app.smartList' },
        isLoggedIn && { label: 'My Shopping Lists', icon: 'ms-list-alt', state: 'app.myShoppingLists' },
        isLoggedIn && { label: 'Previous orders', icon: 'qv-icons-order-status-received', state: 'app.ordersHistory' },
      ],
      [
        !!branchAreaName &&
          chooseAreaEvent !== CHOOSE_AREA_EVENT.NONE && {
            label: this.areaLabel,
            spoken: `${this.areaLabel}${translate(',')} ${translate('Change Area')}`,
            icon: this.isPickup ? 'qv-icons-pickup' : 'qv-icons-delivery-small',
            action: this.chooseArea,
          },
        {
          label: (retailer?.branches.length ?? 0) > 1 ? 'menu_stores_info' : 'menu_store_info',
          icon: 'qv-icons-retailer-details',
          state: 'app.retailer.information',
        },
      ],
      [
        !!this.config.retailerLanguages.length && {
          label: 'Change language',
          icon: 'qv-change-language',
          action: () => this.toggleLanguages(true),
        },
        this.links.showMoreLinks && { label: 'More links', icon: 'ms-link', state: 'app.toolbar' },
        !settings?.isHiddenCrmActive && {
          label: 'Contact Us',
          icon: 'qv-icons-membership-phone',
          state: 'app.retailer.contactUs',
        },
        { label: 'Accessibility statement', icon: 'ms-accessibility-new', state: 'app.accessibilityStatement' },
        isLoggedIn && { label: 'Logout', icon: 'qv-icons-exit', action: this.logout },
        { label: 'Sitemap', icon: 'qv-icons-sitemap', state: 'app.retailer.sitemap' },
      ],
    ];
    return all.map(group => group.filter(entry => !!entry)).filter(group => group.length);
  }

  protected openLogin(): void {
    this.close();
    quietly(this.loginDialog.goToLoginDialog());
  }

  protected openVerification(): void {
    this.close();
    quietly(this.verification.show());
  }

  protected setLanguage(language: Language): void {
    // The texts are part of the app's code. If they can't be loaded, the error handler shows an alert or reloads the
    // page.
    this.config
      .setLanguage(language, true)
      .catch(error => this.errors.handleError(error))
      .finally(this.loading.showLoading(null));
    this.close();
  }

  /** Replaces the placeholders in a text of the club, such as {first name}. */
  protected fillPlaceholders(text: string | undefined): string {
    const { firstName = '' } = this.user.settings;
    const values: Record<string, string> = {
      'full name': this.name,
      'first name': firstName,
      'points amount': String(this.userPoints ?? 0),
    };
    return (text ?? '').replace(/\{([a-z ]+)\}/g, (all, name: string) => values[name] ?? all);
  }

  private get isPickup(): boolean {
    return this.chosen.getBranchArea()?.deliveryTypeId === DELIVERY_TYPES.PICKUP;
  }

  private get areaLabel(): string {
    const { branch, branchAreaId } = this.chosen;
    const { retailer } = this.config;
    if (retailer?.settings.isHiddenBranchName) {
      return translate(this.isPickup ? 'Change store' : 'Change delivery area');
    }
    const names =
      branchAreaId && (retailer?.branches.length ?? 0) > 1 ? `${translate('Branch', ':')} ${branch?.name} - ` : '';
    return names + translate(`delivery_type_${this.chosen.getBranchArea()?.deliveryTypeId}`);
  }

  private readonly chooseArea = async () => {
    this.close();
    const { ChooseAreaDialog } = await loadWithRetries(() => import('../../areas/choose-area-dialog'));
    await quietly(this.injector.get(ChooseAreaDialog).show({ allowClosing: true }));
  };

  private readonly logout = () => {
    this.close();
    return this.session.logout();
  };

  private async loadCashbackClub(reading = this.user.getUserSettings()): Promise<void> {
    const settings = await quietly(reading);
    const club = settings && cashbackClub(settings, this.config.retailer);
    this.clientConfigMenu = club?.menu;
    if (club) void this.loadPoints(club.membership.id);
  }

  private async loadPoints(membershipId: number): Promise<void> {
    const answer = await quietly(this.loyalty.getUserCashbackPoints(membershipId, 0, { fireAndForgot: true }));
    // The shopper may have logged out during the request.
    if (!this.user.settings.loyaltyClubs?.some(({ id }) => id === membershipId)) return;
    this.userPoints = answer && Number(answer.points ?? 0);
  }
}
