import { Component, DestroyRef, ElementRef, Injector, OnInit, inject, input } from '@angular/core';
import { FormsModule, NgForm } from '@angular/forms';
import { RawParams, StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { toDateFieldValue } from '../../account/birth-date';
import { restoreAndKeepDraft, getChangedFields } from '../../account/draft';
import { Captcha } from '../../account/captcha/captcha';
import { QvCaptcha } from '../../account/captcha/qv-captcha';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { DataLayer } from '../../analytics/data-layer';
import { Cart } from '../../cart/cart';
import { lineKey } from '../../cart/line';
import { Api } from '../../frame/api/api';
import { isOutage } from '../../frame/api/outage';
import type { RetailerSettings } from '../../frame/config/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { display } from '../../frame/filters/display';
import { FILTERS } from '../../frame/filters/filters';
import { translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { Root } from '../../frame/root';
import { Address } from '../../frame/routing/address';
import { BackButton } from '../../frame/routing/back-button';
import { focusHeading } from '../../frame/widgets/focus-heading';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { QvRadioOptions } from '../../frame/widgets/radio-options';
import { LOYALTY_CLUB_DRIVERS } from '../enums';
import { LoyaltySpecialsListCtrl } from '../loyalty-specials-list/loyalty-specials-list';
import { hasMembershipInCart } from '../joining';
import { MembershipExpiry } from '../membership-expiry';
import type { LoyaltyClientConfig, LoyaltyDriver } from '../types';
import { BannerMap } from './banner-map';
import { ClubCards } from './club-cards/club-cards';
import { ClubFields, LoyaltyField, LoyaltyValues } from './club-fields/club-fields';
import { ClubView, LOYALTY_MODES, LoyaltyMode, Membership, clubView } from './club-view';
import { MembershipConnection } from './membership-connection';

const { CLUB_365, ISRACARD, MAX } = LOYALTY_CLUB_DRIVERS;

interface LoyaltyFields {
  lookup?: LoyaltyField[];
  register?: LoyaltyField[];
}

/** The screen on which shoppers choose one of the retailer's clubs, join it, or connect an existing card. */
@Component({
  selector: 'qv-loyalty-club',
  imports: [
    BannerMap,
    Captcha,
    ClubCards,
    ClubFields,
    FILTERS,
    FormsModule,
    LoadFailed,
    LoyaltySpecialsListCtrl,
    QvRadioOptions,
  ],
  templateUrl: './loyalty-club.html',
  styleUrl: './loyalty-club.scss',
})
export class LoyaltyClubCtrl implements OnInit {
  private readonly address = inject(Address);
  private readonly api = inject(Api);
  private readonly back = inject(BackButton);
  private readonly captcha = inject(QvCaptcha);
  protected readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly connection = inject(MembershipConnection);
  private readonly dataLayer = inject(DataLayer);
  private readonly design = inject(MDesign);
  private readonly destroyed = inject(DestroyRef);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly events = inject(Events);
  private readonly expiry = inject(MembershipExpiry);
  private readonly injector = inject(Injector);
  private readonly root = inject(Root);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly user = inject(User);
  readonly retailerSettings = input.required<RetailerSettings>();

  protected readonly isAnyJoined = hasMembershipInCart;
  protected readonly userData = this.user.settings;
  /** The shopper's memberships. The keys are the types of the clubs' providers (`loyaltyClubDriverId`). */
  protected userClubsByDriversObject: Partial<Record<number, Membership>> = {};
  protected loyaltyClubDriver?: LoyaltyDriver;
  protected lookupFields: LoyaltyField[] = [];
  protected registerFields: LoyaltyField[] = [];
  protected lookupData: LoyaltyValues = {};
  protected registerData: LoyaltyValues = {};
  /** The values that were filled in from the shopper's account. */
  private known: LoyaltyValues = {};
  /**
   * What the shopper had entered in a club's registration form when they last left this screen. The key is the `id` of
   * the club's `LoyaltyDriver`.
   */
  private draft: Partial<Record<number, LoyaltyValues>> = restoreAndKeepDraft('club', () => {
    const { loyaltyClubDriver: club } = this;
    return club ? { [club.id]: getChangedFields(this.known, this.registerData) } : this.draft;
  });
  protected readonly modes = [LOYALTY_MODES.REGISTER, LOYALTY_MODES.LOOKUP].map(mode => ({
    id: `loyalty_mode_${mode}`,
    mode,
  }));
  protected readonly modeLabel = ({ id }: { id: string }) => translate(`${id}_label`);
  protected loyaltyMode: LoyaltyMode = LOYALTY_MODES.REGISTER;
  protected joinClubActive = false;
  protected connectClubActive = false;
  /**
   * How much members would save on this cart. Only set if the cart costs more than the retailer's limit for this hint.
   */
  protected alertRegisterIfCartAboveValue?: number;
  protected isIdentificationFormShown = false;
  /**
   * Whether the shopper is changing the data of a membership that they are buying. It is already in the cart, as a
   * product.
   */
  protected isEditing = false;
  protected captchaIsInvalid = false;
  protected inProgress = false;
  /** Whether the memberships have been loaded. Before that, the screen doesn't say whether the shopper is a member. */
  protected areMembershipsKnown = false;
  /**
   * Whether the shopper's account couldn't be loaded. If the retailer has only one club, also true if the club's form
   * couldn't be loaded.
   */
  protected hasFailed = false;
  /** The club whose form is open or loading. Responses for other clubs are ignored. */
  private wanted?: LoyaltyDriver;
  /** The parameter `club` of the URL: the `id` of the open club's `LoyaltyDriver`. */
  private clubId?: number;

  ngOnInit(): void {
    const { destroyed, events, root } = this;
    this.clubId = this.state.params['club'] ?? undefined;
    events.on('login', () => void this.open(), destroyed);
    events.on('loyaltyLoginActionsFinished', () => this.updateMembershipsAndPrefillLookup(), destroyed);
    // Shows a new member their card, which is at the top of the screen.
    events.on('loyaltyLogin', scrollToTop, destroyed);
    // From an open club, "back" first returns to the list of clubs.
    const backToClubs = () => {
      if (!this.isMultiLoyalty || !this.wanted) return false;
      void this.openClubList();
      return true;
    };
    root.preventHistoryBack = backToClubs;
    destroyed.onDestroy(() => {
      if (root.preventHistoryBack === backToClubs) root.preventHistoryBack = false;
    });
    void this.open();
    // Reloads the account, because the shopper may have become a member since it was loaded: through an order, on
    // another device or at the club itself.
    if (!this.loggedIn) return;
    quietly(
      this.user.getUserSettings(true, { fireAndForgot: true }).then(() => this.updateMembershipsAndPrefillLookup()),
    );
  }

  /** Called when the URL's parameters have changed, for example by a link to the list of clubs. */
  uiOnParamsChanged(changed: RawParams): void {
    const club = changed['club'] ?? undefined;
    if (!('club' in changed) || club === this.clubId) return;
    this.clubId = club;
    void this.open();
  }

  protected get loggedIn(): boolean {
    return !!this.session.getUserLoginData();
  }

  protected get drivers(): LoyaltyDriver[] {
    return this.retailerSettings().loyaltyClubDrivers ?? [];
  }

  /** Whether the shopper has the card of any club. */
  protected get isMemberOfAnyClub(): boolean {
    return Object.values(this.userClubsByDriversObject).some(membership => membership?.loyaltyCardId);
  }

  /**
   * Whether the shopper has put this membership into the cart, because the club sells it as a product. False while they
   * are changing its data.
   */
  protected get isMembershipInCart(): boolean {
    const id = this.clientConfig.product?.registerRetailerProductId;
    return !this.isEditing && !!id && !!this.cart.lines[lineKey(id)];
  }

  protected get isMultiLoyalty(): boolean {
    return this.drivers.length > 1;
  }

  protected get clientConfig(): LoyaltyClientConfig {
    return this.loyaltyClubDriver?.clientConfig ?? {};
  }

  protected get userLoyaltyClub(): Membership | undefined {
    return this.userClubsByDriversObject[this.loyaltyClubDriver?.loyaltyClubDriverId ?? 0];
  }

  protected get view(): ClubView {
    const { joinClubActive, connectClubActive, isIdentificationFormShown, loyaltyMode: mode } = this;
    const [driver, membership] = [this.loyaltyClubDriver!, this.userLoyaltyClub];
    return clubView({ driver, membership, mode, joinClubActive, connectClubActive, isIdentificationFormShown });
  }

  protected get clubName(): string {
    return this.loyaltyClubDriver?.name || translate('membership_club');
  }

  protected insertClubName(text: string, slot = '{clubname}'): string {
    return translate(text).replace(slot, () => this.clubName);
  }

  protected get title(): string {
    const { isRegisterToClubObligation } = this.clientConfig;
    const { isLookupOnly } = this.loyaltyClubDriver!;
    const isJoining = !isLookupOnly && this.userLoyaltyClub?.loyaltyVerificationStatus == null;
    if (this.isMultiLoyalty) {
      const text = isLookupOnly ? 'membership_title_identify' : 'Join our membership club';
      return this.loyaltyClubDriver!.name || translate(text);
    }
    return isRegisterToClubObligation
      ? this.insertClubName('To complete your purchase, join/connect to {clubname} membership account')
      : translate(isJoining ? 'membership_title_register' : 'membership_title_identify');
  }

  protected get submitLabel(): string {
    const { joinClub, connectClub } = this.clientConfig;
    const { id } = display.language;
    if (this.isIsracard) return 'Continue';
    return this.view.joins ? joinClub?.[id] || 'Join our members club' : connectClub?.[id] || 'Connect to club';
  }

  protected get isIsracard(): boolean {
    return this.loyaltyClubDriver?.loyaltyClubDriverId === ISRACARD;
  }

  protected get retailerPhoneNumber(): string | undefined {
    return this.retailerSettings().contactPhone || this.chosen.branch?.phone;
  }

  protected historyBack(): void {
    this.back.goBackOrHome();
  }

  private openClubList(): Promise<void> {
    void this.writeClubToUrl();
    scrollToTop();
    return this.open();
  }

  /**
   * Writes the open club into the URL, so that a reload opens it again. If the shopper chose it from the list of clubs,
   * "back" returns to the list. Without `club`, removes the club from the URL.
   */
  private async writeClubToUrl(club?: LoyaltyDriver): Promise<void> {
    if (!this.isMultiLoyalty || this.clubId === club?.id) return;
    const isChosen = !this.clubId;
    this.clubId = club?.id;
    // Waits for other transitions, because this one would cancel them.
    while (this.state.transition) await quietly(this.state.transition.promise);
    if (this.destroyed.destroyed || this.clubId !== club?.id) return;
    await this.state.go('.', { club: club?.id ?? null }, { location: isChosen || 'replace' });
    if (!club) this.address.skipRepeatedEntry();
  }

  /** Opens the club in the URL, or the only club. Otherwise, shows the list of clubs. */
  protected async open(): Promise<void> {
    this.wanted = this.loyaltyClubDriver = this.alertRegisterIfCartAboveValue = undefined;
    this.isIdentificationFormShown = !!this.state.params['showLookupForm'];
    if (!this.loggedIn) return;
    this.hasFailed = false;
    if (!(await quietly(this.user.getKnownUserSettings()))) {
      this.hasFailed = true;
      return;
    }
    this.updateMemberships();
    const club = this.isMultiLoyalty ? this.drivers.find(({ id }) => id === this.clubId) : this.drivers[0];
    const membership = this.userClubsByDriversObject[club?.loyaltyClubDriverId ?? 0];
    // A shopper with a valid card needs no form. The list of clubs shows the card.
    if (club && !(this.isMultiLoyalty && membership?.loyaltyCardId && !membership.isExpired))
      await this.initDriver(club);
    else {
      void this.writeClubToUrl();
      quietly(this.confirm());
    }
    this.areMembershipsKnown = true;
  }

  protected async openChosenClub(driver: LoyaltyDriver): Promise<void> {
    await this.initDriver(driver);
    // The shopper may be typing in the search field by now.
    const isTyping = document.activeElement?.matches('input');
    if (this.loyaltyClubDriver === driver && !isTyping) this.focusForm();
  }

  protected editMembership(): void {
    this.isEditing = true;
    this.focusForm();
  }

  private focusForm(): void {
    focusHeading(this.injector, 'qv-loyalty-club form');
  }

  private async initDriver(driver: LoyaltyDriver): Promise<void> {
    this.wanted = driver;
    this.hasFailed = false;
    void this.writeClubToUrl(driver);
    const params = { retailerLoyaltyClubDriverId: driver.id };
    const answer = await quietly(this.api.request<LoyaltyFields>({ url: 'retailers/:rid/loyalty/fields', params }));
    if (this.wanted !== driver) return;
    if (!answer) {
      this.wanted = this.loyaltyClubDriver;
      void this.writeClubToUrl(this.wanted);
      this.hasFailed = !this.isMultiLoyalty;
      return;
    }
    this.loyaltyClubDriver = driver;
    this.lookupFields = answer.lookup ?? [];
    this.registerFields = answer.register ?? [];
    this.lookupData = {};
    this.registerData = {};
    this.loyaltyMode = LOYALTY_MODES.REGISTER;
    this.captchaIsInvalid = this.isEditing = false;
    const { alertRegisterIfCartAbove: least, joinClubActive, connectClubActive } = this.clientConfig;
    const { priceForView, simulateClubsGiftsForView } = this.cart.total;
    this.alertRegisterIfCartAboveValue = (least && least < priceForView && simulateClubsGiftsForView) || undefined;
    this.joinClubActive = !!joinClubActive;
    this.connectClubActive = !!connectClubActive;
    quietly(this.confirm());
    this.updateMembershipsAndPrefillLookup();
    this.prefillRegistration();
    this.known = { ...this.registerData };
    Object.assign(this.registerData, this.draft[driver.id]);
    this.draft = {};
    if (this.isIdentificationFormShown) this.showIdentificationForm();
    // Scrolls to the form, because the list of clubs may still be above it.
    if (this.isMultiLoyalty) setTimeout(() => this.element.querySelector('form')?.scrollIntoView());
  }

  /** Shows the fields in which the shopper enters the number of an existing card. */
  protected showIdentificationForm(): void {
    this.isIdentificationFormShown = true;
    if (this.view.modeSwitch) this.loyaltyMode = LOYALTY_MODES.LOOKUP;
  }

  protected get isRenewalInCart(): boolean {
    return this.expiry.isRenewalInCart(this.loyaltyClubDriver!);
  }

  protected async addRenewalToCart(): Promise<void> {
    this.inProgress = true;
    // Ignores errors, because the shopper has already been told of them.
    await quietly(this.expiry.addRenewalToCart(this.userLoyaltyClub!, this.loyaltyClubDriver!));
    this.inProgress = false;
  }

  protected async connectMembership({ valid, controls }: NgForm): Promise<void> {
    const driver = this.loyaltyClubDriver!;
    this.inProgress = true;
    try {
      // If the shopper has joined on another device in the meantime, shows their card, so that they don't join twice.
      if (!this.view.looksUp && (await this.connection.reloadAndCheckMember(driver))) await this.openClubList();
      else if (driver.loyaltyClubDriverId === MAX) await this.connection.addClubCreditCard(driver);
      else {
        const showsClubs = this.view.looksUp
          ? await this.checkAndConnectCard(driver, !!valid, !qv.captcha || !!controls['captcha']?.valid)
          : await this.connection.register(driver, this.registerData, !!valid);
        // The shopper may have opened another club in the meantime.
        if (showsClubs && this.wanted === driver) await this.openClubList();
      }
    } catch (failure) {
      // The shopper has already been told of the failure. Without a response, they may be a member all the same, so the
      // account is reloaded.
      if (isOutage(failure)) await quietly(this.user.getUserSettings(true, { fireAndForgot: true }));
    }
    this.updateMembershipsAndPrefillLookup();
    this.inProgress = false;
  }

  private async checkAndConnectCard(driver: LoyaltyDriver, isValid: boolean, isPerson: boolean): Promise<boolean> {
    // `connectClubActive` makes the form show the captcha. It isn't set here for other clubs, because it would also
    // hide their switch between joining and connecting a card. Clubs with `isLookupOnly` have no such switch.
    if (driver.isLookupOnly) this.connectClubActive = true;
    this.captchaIsInvalid = !isPerson;
    if (!isPerson) return false;
    this.dataLayer.recordButtonClick('Lookup club membership');
    if (!isValid) {
      await this.design.alert('Please fill in membership number');
      return false;
    }
    try {
      return await this.connection.connectCardAndWelcome(
        driver,
        this.lookupData,
        this.captcha.getLastCaptchaVerifyHash(),
      );
    } catch (failure) {
      this.captcha.resetCaptchas();
      throw failure;
    }
  }

  /**
   * Confirms a membership for which the shopper has registered on the provider's page, if it isn't confirmed yet. Shows
   * no failures, because the shopper hasn't asked for this.
   */
  private async confirm(): Promise<void> {
    const driver = this.drivers.find(({ loyaltyClubDriverId }) => loyaltyClubDriverId === CLUB_365);
    const membership = this.userClubsByDriversObject[CLUB_365];
    const isWaiting = membership && !membership.loyaltyVerificationStatus;
    if (!driver?.clientConfig?.url?.registrationUrl || !isWaiting) return;
    await this.connection.confirmAndReloadUser(CLUB_365, { fireAndForgot: true });
    this.updateMembershipsAndPrefillLookup();
  }

  private updateMemberships(): void {
    this.userClubsByDriversObject = Object.fromEntries(
      (this.userData.loyaltyClubs ?? []).map(club => {
        const { loyaltyClubDriverId, loyaltyClubExpiration: end } = club;
        return [loyaltyClubDriverId, { ...club, isExpired: !!end && Date.parse(end) < Date.now() }];
      }),
    );
  }

  private updateMembershipsAndPrefillLookup(): void {
    if (!this.loggedIn) return;
    this.updateMemberships();
    const card = this.userLoyaltyClub?.loyaltyCardId;
    if (!card) return;
    const key = this.lookupFields.length === 1 ? this.lookupFields[0].key : 'customerId';
    this.lookupData[key] ||= card;
  }

  /**
   * Fills in the registration form from the shopper's account. If the URL asks for this form, also reports that to
   * analytics.
   */
  private prefillRegistration(): void {
    if (this.state.params['showRegistrationForm']) this.dataLayer.recordButtonClick('Show loyalty club');
    const { id, email, firstName, lastName, addresses, dateOfBirth, gender } = this.userData;
    if (!id) return;
    const known: LoyaltyValues = {
      Email: email,
      FirstName: firstName,
      LastName: lastName,
      City: addresses?.[0]?.city,
      BirthDate: toDateFieldValue(dateOfBirth),
      Gender: gender ? (gender === 1 ? 'male' : 'female') : undefined,
    };
    for (const { key } of this.registerFields) if (known[key]) this.registerData[key] = known[key];
  }
}

const scrollToTop = () => document.getElementById('main')?.scrollTo(0, 0);
