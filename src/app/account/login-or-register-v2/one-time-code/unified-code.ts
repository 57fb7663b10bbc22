import { Component, computed, inject, input, output } from '@angular/core';
import { requestErrorText } from '../../../frame/api/failure-text';
import type { RequestError } from '../../../frame/api/types';
import { MDesign } from '../../../frame/dialogs/m-design';
import { leftToRight } from '../../../frame/filters/left-to-right';
import { TranslatePipe, translate } from '../../../frame/filters/translate';
import { withinSentence } from '../../../frame/filters/words';
import { FORM } from '../../../frame/widgets/checked';
import { TypedAs } from '../../../frame/widgets/typed-as';
import { Captcha } from '../../captcha/captcha';
import { QvCaptcha } from '../../captcha/qv-captcha';
import { CodeBoxes } from '../../code-boxes/code-boxes';
import { LOGIN_OR_REGISTER_SCREENS, LOGIN_WITH_OTP_OPTIONS, USER_TYPE_FOR_COMPLETION_FORM } from '../../enums';
import { allOf, requiredField, isPhoneForCode } from '../../field-checks';
import { masked } from '../../masked';
import { CodeLogin, isSuspended } from '../../one-time-code/code-login';
import { PhoneOrEmail } from '../../one-time-code/phone-or-email';
import type { UserSettings } from '../../types';
import { User } from '../../user';
import type { Incomplete, LoyaltyData } from '../completion';
import { UnifiedAuth, Wording, ownText, getWording } from '../unified-auth';

/** The back end's response if it refuses a login with a code. */
interface Refusal {
  error?: string;
  /** The e-mail addresses of all accounts with this phone number, or what the club knows about the shopper. */
  errObj?: string[] | { loyaltyData?: LoyaltyData };
  verifiedPhoneCredential?: string;
}

const { ENTER_OTP_PHONE_OR_EMAIL, CHOOSE_UNIQUE_EMAIL, ENTER_FACEBOOK_REGISTRATION_FORM } = LOGIN_OR_REGISTER_SCREENS;
const { NEW_USER, SITE_USER_BUT_NOT_LOYALTY_MEMBER, LOYALTY_MEMBER_BUT_NOT_SITE_MEMBER } =
  USER_TYPE_FOR_COMPLETION_FORM;

/** Either a phone number or an e-mail address. */
const CREDENTIAL = /^\+?(\d{10,14}|[\w.%+-]+@[a-z\d.-]+\.[a-z]{2,})$/i;

/**
 * Logs shoppers in with a code that is sent to their phone or e-mail address, and finds out who is new to the shop or
 * its loyalty club.
 */
@Component({
  selector: 'qv-unified-code',
  imports: [Captcha, CodeBoxes, FORM, PhoneOrEmail, TranslatePipe, TypedAs],
  templateUrl: './unified-code.html',
  styleUrl: './unified-code.scss',
  host: { class: 'stack' },
})
export class UnifiedCode extends CodeLogin {
  private readonly captcha = inject(QvCaptcha);
  private readonly design = inject(MDesign);
  private readonly user = inject(User);
  readonly auth = input.required<UnifiedAuth>();
  /** Emitted if the shop or its club needs more details from the shopper. */
  readonly incomplete = output<Incomplete>();

  protected readonly otp = computed(() => this.auth().loginAndRegistrationWithOTP ?? {});
  private readonly otpForm = computed(() => getWording(this.auth(), 'otpForm'));
  private readonly facebookForm = computed(() => getWording(this.auth(), 'facebookRegistrationForm'));

  protected duplicatedEmails: string[] = [];
  protected selectedUniqueEmail?: string;
  /**
   * Proves that the phone number was verified. It is sent in place of a code when the shopper has chosen one of several
   * accounts.
   */
  private verifiedPhoneCredential?: string;
  private provenPhone?: string;

  protected readonly isPhone = allOf(requiredField('phone number'), isPhoneForCode);
  protected readonly credentialProblem = (value: string) =>
    value
      ? CREDENTIAL.test(value)
        ? undefined
        : translate('Please enter a valid phone number or email')
      : translate('Please enter phone number or email');

  protected override get canLogIn(): boolean {
    return !!this.verifiedPhoneCredential || super.canLogIn;
  }

  protected get isFacebookForm(): boolean {
    return this.views().current === ENTER_FACEBOOK_REGISTRATION_FORM;
  }

  /** The texts of the form that asks where to send a code. Undefined while the form isn't visible. */
  protected get entryTexts(): Wording | undefined {
    if (this.isFacebookForm) return this.facebookForm();
    return this.views().current === ENTER_OTP_PHONE_OR_EMAIL ? this.otpForm() : undefined;
  }

  protected get emailChoiceTexts(): { title?: string; subtitle?: string } {
    return ownText(this.retailerData().customSingleEmailAddressesSelectionData) ?? {};
  }

  protected get heading(): string {
    const what = translate(this.isByPhone ? 'Phone Number' : 'Email Address');
    return `${translate('Verify')} ${withinSentence(what)}`;
  }

  /** The sentence that says where the code was sent, in parts. The important parts are shown in bold. */
  protected get sentToParts(): { text: string; isStrong: boolean }[] {
    const values: Record<string, string> = {
      '{number of digits}': String(this.numberOfDigits),
      '{otp credential}': masked(this.views().otpPhoneOrEmail),
      '{type of otp}': withinSentence(translate(this.isByPhone ? 'SMS' : 'Email')),
    };
    return translate('Please enter the {number of digits} digit code sent to {otp credential} through {type of otp}')
      .split(/(\{[^}]*\})/)
      .map(part => ({ text: values[part] ?? part, isStrong: part in values }));
  }

  /**
   * Sends a code by text message or by e-mail, depending on whether `credential` is a phone number or an e-mail
   * address.
   */
  protected override async requestCode(credential: string): Promise<void> {
    // `verifiedPhoneCredential` is valid only for the phone number that was verified.
    if (credential !== this.provenPhone) this.verifiedPhoneCredential = this.selectedUniqueEmail = undefined;
    const type = this.session.getTypeOfOTPFromCredentials(credential);
    this.views().otpOptionSelected = type;
    try {
      await this.session.generateOtpCode(credential, type, this.captcha.getLastCaptchaVerifyHash());
    } catch (failure) {
      this.captcha.resetCaptchas();
      throw failure;
    }
  }

  protected override showSendingFailure(failure: RequestError): void {
    if (isSuspended(failure.response?.error)) this.showSuspension();
    else this.problem = requestErrorText(failure);
  }

  protected override async logInWithCode(): Promise<() => void> {
    const { otpPhoneOrEmail, otpOptionSelected } = this.views();
    const { verifiedPhoneCredential: proof, session } = this;
    const settings = await session.runWithoutReload(async () => {
      await session.loginWithToken({
        token: proof ?? this.code,
        otpCredentials: otpPhoneOrEmail,
        otpType: proof ? LOGIN_WITH_OTP_OPTIONS.VERIFIED_PHONE_CREDENTIAL : otpOptionSelected,
        recaptchaHash: null,
        email: this.selectedUniqueEmail,
      });
      return session.runBeforeReload(() => this.user.getUserSettings().catch((): UserSettings => ({})));
    });
    if (!settings.isNeedJoinClub) return () => this.loggedIn.emit();
    return () => this.incomplete.emit({ type: SITE_USER_BUT_NOT_LOYALTY_MEMBER, settings });
  }

  /**
   * Shows the next step after a refused login. The code may have been right, for example if the shopper has no account
   * yet. If the reason isn't known here, the code counts as wrong.
   */
  protected override handleRefusal(refusal: unknown): void {
    const { error, errObj, verifiedPhoneCredential } = getRefusal(refusal);
    const { isSingleEmailSelection } = this.retailerData().settings;
    if (error === 'User not found') this.incomplete.emit({ type: NEW_USER });
    else if (error === 'userOnlyExistedFromLoyalty') {
      const loyaltyData = (!Array.isArray(errObj) && errObj?.loyaltyData) || {};
      this.incomplete.emit({ type: LOYALTY_MEMBER_BUT_NOT_SITE_MEMBER, loyaltyData });
    } else if (isSuspended(error)) this.showSuspension();
    else if (error === 'multipleUsersWithSamePhoneNumber') {
      if (!isSingleEmailSelection) return void this.showFailure();
      this.duplicatedEmails = Array.isArray(errObj) ? errObj : [];
      this.verifiedPhoneCredential = verifiedPhoneCredential;
      this.provenPhone = this.views().otpPhoneOrEmail;
      this.views().show(CHOOSE_UNIQUE_EMAIL);
    } else {
      this.code = '';
      this.countWrongCode(this.otp().maxOTPAttempts);
    }
  }

  private showSuspension(): void {
    this.showAccountSuspended = true;
    void this.showFailure();
  }

  private showFailure(): Promise<void> {
    const { contactPhone = '' } = this.retailerData();
    const { durationForMaxOTPAttemptsInMinutes: minutes } = this.otp();
    const [title, help] = this.showAccountSuspended
      ? [
          translate('Sorry, you have exceeded the number of attempts allowed for the current user.'),
          translate('Please try again later or contact customer service for assistance: XXX-XXXXXX'),
        ]
      : [
          this.isByPhone
            ? translate('Sorry, we cannot proceed using this phone number')
            : translate('Sorry, we cannot proceed using this email'),
          translate('Please try again or contact customer service for assistance: XXX-XXXXXX'),
        ];
    const content = help
      .replace('{otpUserBlockMinutes}', () => String(minutes ?? ''))
      .replace('XXX-XXXXXX', () => leftToRight(contactPhone));
    return this.design.alert({ title, content, buttonText: 'Try again' });
  }
}

const getRefusal = (failure: unknown): Refusal => ((failure as Partial<RequestError>).response ?? {}) as Refusal;
