import { Component, DestroyRef, Injector, OnInit, inject, input } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { toDateFieldValue } from '../../account/birth-date';
import { Captcha } from '../../account/captcha/captcha';
import { QvCaptcha } from '../../account/captcha/qv-captcha';
import { restoreAndKeepDraft, getChangedFields } from '../../account/draft';
import { GENDER_OPTIONS } from '../../account/enums';
import { requiredField, isMobilePhone } from '../../account/field-checks';
import { FirstLogin } from '../../account/first-login';
import { getPreferredPhone } from '../../account/mobile-phone';
import { NewPassword } from '../../account/new-password/new-password';
import { OwnWindow } from '../../account/own-window';
import { PersonField } from '../../account/person-field';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { Api } from '../../frame/api/api';
import { alertFailure } from '../../frame/api/tell-failure';
import { formatMoment } from '../../frame/filters/dates';
import type { RetailerSettings } from '../../frame/config/types';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { quietly } from '../../frame/quietly';
import { Reload } from '../../frame/reload';
import { Root } from '../../frame/root';
import { task } from '../../frame/task';
import { QvAutocomplete } from '../../frame/widgets/autocomplete/autocomplete';
import { QvAutocompleteInput } from '../../frame/widgets/autocomplete/autocomplete-input';
import { FORM } from '../../frame/widgets/checked';
import { focusHeading } from '../../frame/widgets/focus-heading';
import { Loyalty } from '../loyalty';
import { LoyaltySpecialsListCtrl } from '../loyalty-specials-list/loyalty-specials-list';
import type { LoyaltyClientConfig } from '../types';

const LEVELS = { LOYALTY: 1, WEBSITE: 2, REGISTER: 3, REGISTER_SUCCESS: 4, REGISTERED: 5 } as const;
type Level = (typeof LEVELS)[keyof typeof LEVELS];

/** The data from the club's form and, for guests, from the second form, which creates their account for the shop. */
interface Registration {
  firstName: string;
  lastName: string;
  personalId: string;
  gender?: number;
  /** A date without a time, so that it is the same day in every time zone. */
  birthDate?: string;
  phoneNum: string;
  city: string;
  street?: string;
  houseNum?: string;
  allowSendPromotions: boolean;
  bylaws: boolean;
  email?: string;
  password?: string;
  confirmPassword?: string;
  terms?: boolean;
}

const NOBODY: Registration = {
  firstName: '',
  lastName: '',
  personalId: '',
  phoneNum: '',
  city: '',
  allowSendPromotions: false,
  bylaws: false,
};

/**
 * The screen on which shoppers join the club. Guests also create an account for the shop. Members see their card
 * instead.
 */
@Component({
  selector: 'qv-extended-loyalty-club',
  imports: [
    Captcha,
    FILTERS,
    FORM,
    LoyaltySpecialsListCtrl,
    NewPassword,
    OwnWindow,
    PersonField,
    QvAutocomplete,
    QvAutocompleteInput,
  ],
  templateUrl: './extended-loyalty-club.html',
  styleUrl: './extended-loyalty-club.scss',
})
export class ExtendedLoyaltyClubCtrl implements OnInit {
  private readonly api = inject(Api);
  private readonly captcha = inject(QvCaptcha);
  private readonly destroyRef = inject(DestroyRef);
  private readonly events = inject(Events);
  private readonly firstLogin = inject(FirstLogin);
  private readonly injector = inject(Injector);
  private readonly loyalty = inject(Loyalty);
  private readonly reloader = inject(Reload);
  private readonly root = inject(Root);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly user = inject(User);
  readonly retailerSettings = input.required<RetailerSettings>();

  protected readonly registrationLevels = LEVELS;
  protected registrationLevel: Level = LEVELS.LOYALTY;
  protected readonly genders = GENDER_OPTIONS;
  /** The values that were filled in from the shopper's account. */
  private known = NOBODY;
  protected registerData: Registration = {
    ...NOBODY,
    ...restoreAndKeepDraft('extendedClub', () =>
      this.isMember ? {} : getChangedFields(this.known, this.registerData),
    ),
  };
  protected readonly userData = this.user.settings;
  protected loggedIn = !!this.session.getUserLoginData();
  /** Whether the shopper creates an account for the shop together with the membership. */
  protected isNewShopper = false;
  /** Whether the account is loading. Meanwhile, the form is hidden, because the shopper may already be a member. */
  protected isReading = false;
  private reloadLater?: () => void;

  protected readonly isFirstName = requiredField('First name');
  protected readonly isLastName = requiredField('Last name');
  protected readonly isMobilePhone = isMobilePhone;
  protected readonly mobilePhone = getPreferredPhone;
  protected readonly isCity = requiredField('City');

  ngOnInit(): void {
    const { root } = this;
    // "Back" returns from the second form to the first.
    const backToFirstForm = () => {
      if (this.showsClubForm || this.isMember) return false;
      if (!this.register.isRunning) this.registrationLevel = LEVELS.LOYALTY;
      return true;
    };
    root.preventHistoryBack = backToFirstForm;
    this.destroyRef.onDestroy(() => {
      if (root.preventHistoryBack === backToFirstForm) root.preventHistoryBack = false;
      // Allows the reload that the new card causes. It was held back, so that the shopper could see the card first.
      this.reloadLater?.();
    });
    // Starts again after a login, because a guest who logs in on this screen may already be a member.
    const restartAfterLogin = () => {
      if (this.register.isRunning) return;
      this.loggedIn = true;
      this.registrationLevel = LEVELS.LOYALTY;
      void this.loadShopper();
    };
    this.events.on('login', restartAfterLogin, this.destroyRef);
    void this.loadShopper();
  }

  private async loadShopper(): Promise<void> {
    this.isReading = this.loggedIn;
    await quietly(this.prefillOrShowCard());
    this.isReading = false;
  }

  protected get clientConfig(): LoyaltyClientConfig {
    return this.retailerSettings().loyaltyClubDriver?.clientConfig ?? {};
  }

  /** Whether the shopper is a member, also if they have just joined. */
  protected get isMember(): boolean {
    return this.registrationLevel >= LEVELS.REGISTER_SUCCESS;
  }

  protected get showsClubForm(): boolean {
    const { LOYALTY, REGISTER } = LEVELS;
    return this.registrationLevel === LOYALTY || (this.loggedIn && this.registrationLevel === REGISTER);
  }

  protected get expiration(): string {
    return formatMoment(this.userData.loyaltyClubExpiration, 'date');
  }

  protected readonly getCityAutoCompleteOptions = async (): Promise<string[] | undefined> => {
    const { city: term } = this.registerData;
    if (!term) return undefined;
    return this.api
      .request<{ cities: { name: string }[] }>(
        { url: '/v2/addresses/cities', params: { term, size: 5 } },
        { fireAndForgot: true },
      )
      .then(
        ({ cities }) => cities.map(({ name }) => name),
        // If the cities can't be loaded, accepts the one that the shopper has entered.
        () => [term],
      );
  };

  protected async next(level: Level): Promise<void> {
    if (level !== LEVELS.REGISTER) return this.showLevel(level);
    this.registrationLevel = level;
    await this.register();
    if (this.register.hasFailed) this.captcha.resetCaptchas();
  }

  /**
   * Shows the next form or the card. Scrolls up, because the shopper has tapped the button at the end of the last form.
   */
  private showLevel(level: Level): void {
    this.registrationLevel = level;
    if (this.destroyRef.destroyed) return;
    document.getElementById('main')?.scrollTo(0, 0);
    focusHeading(this.injector, 'qv-extended-loyalty-club');
  }

  protected readonly register = task(async () => {
    this.isNewShopper = !this.loggedIn;
    // Until the shopper leaves this screen, holds back the reload that the new card causes.
    this.reloadLater ??= this.session.holdBackReload();
    const isPremium = this.loyalty.isLoyaltyPremiumPackageEnabled();
    const showSuccess = () => {
      if (!isPremium && this.registrationLevel !== LEVELS.REGISTER_SUCCESS) this.showLevel(LEVELS.REGISTER_SUCCESS);
    };
    const joinAndShowSuccess = () => this.sendRegistration().then(showSuccess);
    if (this.isNewShopper) this.isNewShopper = await this.joinAndLogIn(joinAndShowSuccess);
    if (!this.isNewShopper) await this.joinAsShopper(joinAndShowSuccess);
    showSuccess();
    await this.prefillOrShowCard(true);
    if (!isPremium || this.destroyRef.destroyed) return;
    const [driver] = this.retailerSettings().loyaltyClubDrivers ?? [];
    this.reloadLater = undefined;
    const params = { loyaltyClubDriverId: driver?.loyaltyClubDriverId };
    await quietly(this.state.go('app.premiumLoyaltyClub', params));
    // The new card requires a reload, which was held back until the next screen is open.
    this.reloader.reload();
  });

  private sendRegistration(): Promise<unknown> {
    const { birthDate, ...rest } = this.registerData;
    const ofUser = this.loggedIn ? 'users/:uid/' : '';
    const url = `retailers/:rid/${ofUser}loyalty/_extended-registration`;
    const recaptchaHash = this.captcha.getLastCaptchaVerifyHash();
    const data = { ...rest, ...(birthDate && { birthDate }), recaptchaHash };
    return this.api.request({ method: 'POST', url, data }, { hideError: true });
  }

  /**
   * Creates an account together with the membership, and logs the shopper in. If an earlier attempt had already created
   * the account, the shopper may be logged in without having joined. Returns whether they are a member now.
   */
  private async joinAndLogIn(join: () => Promise<void>): Promise<boolean> {
    const { email = '', password = '' } = this.registerData;
    let hasJoined = false;
    const joinAndRemember = () => join().then(() => void (hasJoined = true));
    try {
      await this.firstLogin.runAndLogIn(joinAndRemember, { email, password });
      this.loggedIn = true;
    } catch (failure) {
      // If only the login has failed, the shopper is a member all the same.
      if (!hasJoined) throw failure;
    }
    for (const ofAccount of ['password', 'confirmPassword', 'terms'] as const) delete this.registerData[ofAccount];
    return hasJoined || this.reloadAndCheckCard();
  }

  private async joinAsShopper(join: () => Promise<void>): Promise<void> {
    try {
      await join();
    } catch (failure) {
      // This or an earlier attempt may have worked, although it got no response.
      if (await this.reloadAndCheckCard()) return;
      alertFailure(this.events, failure);
      throw failure;
    }
  }

  private async reloadAndCheckCard(): Promise<boolean> {
    return !!(await this.user.getUserSettings(true, { hideError: true })).loyaltyClubCardId;
  }

  private async prefillOrShowCard(isForced = false): Promise<void> {
    if (!this.loggedIn) return;
    const {
      loyaltyClubCardId,
      firstName = '',
      lastName = '',
      email,
      ...rest
    } = await this.user.getUserSettings(isForced);
    if (this.isMember) return;
    if (loyaltyClubCardId) {
      this.registrationLevel = LEVELS.REGISTERED;
      return;
    }
    const { phones, addresses, dateOfBirth } = rest;
    const known = {
      firstName,
      lastName,
      email,
      phoneNum: getPreferredPhone(phones),
      birthDate: toDateFieldValue(dateOfBirth),
      city: addresses?.[0]?.city ?? '',
    };
    // Keeps what the shopper has entered, except the email address, even if they have logged in since.
    const typed = getChangedFields(this.known, this.registerData);
    this.known = { ...NOBODY, ...known };
    Object.assign(this.registerData, known, typed, { email });
  }
}
