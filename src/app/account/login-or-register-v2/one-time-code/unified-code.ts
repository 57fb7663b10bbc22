import { Component, DestroyRef, computed, inject, input, output, viewChild } from '@angular/core';
import { FormsModule, NgForm } from '@angular/forms';
import { textOfFailure } from '../../../frame/api/failure-text';
import { isOutage } from '../../../frame/api/outage';
import type { RequestError } from '../../../frame/api/types';
import type { RetailerSettings } from '../../../frame/config/types';
import { MDesign } from '../../../frame/dialogs/m-design';
import { TranslatePipe, translate } from '../../../frame/filters/translate';
import { Checked, ProblemOf, focusFirstProblem } from '../../../frame/widgets/checked';
import { Captcha } from '../../captcha/captcha';
import { QvCaptcha } from '../../captcha/qv-captcha';
import { CodeBoxes } from '../../code-boxes/code-boxes';
import {
  LOGIN_OR_REGISTER_SCREENS,
  LOGIN_WITH_OTP_OPTIONS,
  LoginWithOtpOption,
  USER_TYPE_FOR_COMPLETION_FORM,
} from '../../enums';
import { all, filled, isEmail, isPhoneForCode } from '../../field-checks';
import { masked } from '../../masked';
import { PhoneCharacters } from '../../phone-characters';
import { Session } from '../../session';
import type { UserSettings } from '../../types';
import { User } from '../../user';
import { WrongCodes } from '../../wrong-codes';
import type { Incomplete, LoyaltyData } from '../completion';
import { UnifiedAuth, Wording, ownText, wordingOf } from '../unified-auth';
import type { UnifiedViews } from '../unified-views';

/** Why a code wasn't taken. */
interface Refusal {
  error?: string;
  /** E-mail addresses, or what the club knows. */
  errObj?: string[] | { loyaltyData?: LoyaltyData };
  verifiedPhoneCredential?: string;
}

const { ENTER_OTP_PHONE_OR_EMAIL, ENTER_CODE_TO_VALIDATE, CHOOSE_UNIQUE_EMAIL, ENTER_FACEBOOK_REGISTRATION_FORM } =
  LOGIN_OR_REGISTER_SCREENS;
const { EMAIL, VERIFIED_PHONE_CREDENTIAL } = LOGIN_WITH_OTP_OPTIONS;
const { NEW_USER, SITE_USER_BUT_NOT_LOYALTY_MEMBER, LOYALTY_MEMBER_BUT_NOT_SITE_MEMBER } =
  USER_TYPE_FOR_COMPLETION_FORM;

const SUSPENDED = 'Account has been suspended';
/** Either a phone number or an e-mail address. */
const CREDENTIAL = /^\+?(\d{10,14}|[\w.%+-]+@[a-z\d.-]+\.[a-z]{2,})$/i;

/**
 * Lets shoppers in with a code that comes to the phone or by e-mail, and finds out who is new to the shop or its club.
 * It stays while the dialog shows other views: what it knows holds for the whole dialog.
 */
@Component({
  selector: 'qv-unified-code',
  imports: [Captcha, Checked, CodeBoxes, FormsModule, PhoneCharacters, ProblemOf, TranslatePipe],
  templateUrl: './unified-code.html',
  styleUrl: './unified-code.scss',
})
export class UnifiedCode {
  private readonly captcha = inject(QvCaptcha);
  private readonly design = inject(MDesign);
  private readonly destroyRef = inject(DestroyRef);
  private readonly session = inject(Session);
  private readonly user = inject(User);
  readonly views = input.required<UnifiedViews>();
  readonly auth = input.required<UnifiedAuth>();
  readonly retailerData = input.required<RetailerSettings>();
  readonly loggedIn = output();
  /** Details are missing. */
  readonly incomplete = output<Incomplete>();
  /** The dialog is to begin anew. */
  readonly tooManyWrong = output();

  protected readonly SCREENS = LOGIN_OR_REGISTER_SCREENS;
  protected readonly OPTIONS = LOGIN_WITH_OTP_OPTIONS;
  protected readonly otp = computed(() => this.auth().loginAndRegistrationWithOTP ?? {});
  private readonly otpForm = computed(() => wordingOf(this.auth(), 'otpForm'));
  private readonly facebookForm = computed(() => wordingOf(this.auth(), 'facebookRegistrationForm'));

  protected code = '';
  protected isSending = false;
  protected captchaIsInvalid = false;
  protected sendError = '';
  protected showInvalidOrExpiredText = false;
  protected duplicatedEmails: string[] = [];
  protected selectedUniqueEmail?: string;
  private readonly boxes = viewChild(CodeBoxes);
  private readonly wrongCodes = new WrongCodes();
  private showAccountSuspended = false;
  /** Proves the phone number from then on, in place of a code. */
  private verifiedPhoneCredential?: string;

  protected readonly isEmail = all(filled('email'), isEmail);
  protected readonly isPhone = all(filled('phone number'), isPhoneForCode);
  protected readonly isCredential = (value: string) =>
    value
      ? CREDENTIAL.test(value)
        ? undefined
        : translate('Please enter a valid phone number or email')
      : translate('Please enter phone number or email');

  protected get numberOfDigits(): number {
    return Number(this.retailerData().settings.numberOfDigitsForOTP) || 6;
  }

  protected get isFacebook(): boolean {
    return this.views().current === ENTER_FACEBOOK_REGISTRATION_FORM;
  }

  /** The words of the form that asks where to send a code, while it shows. */
  protected get entry(): Wording | undefined {
    if (this.isFacebook) return this.facebookForm();
    return this.views().current === ENTER_OTP_PHONE_OR_EMAIL ? this.otpForm() : undefined;
  }

  protected get isByEmail(): boolean {
    return this.views().otpOptionSelected === EMAIL;
  }

  protected get choice(): { title?: string; subtitle?: string } {
    return ownText(this.retailerData().customSingleEmailAddressesSelectionData) ?? {};
  }

  /** Where the code went; what matters stands out. */
  protected get sentTo(): { text: string; isStrong: boolean }[] {
    const values: Record<string, string> = {
      '{number of digits}': String(this.numberOfDigits),
      '{otp credential}': masked(this.views().otpPhoneOrEmail),
      '{type of otp}': translate(this.isByEmail ? 'Email' : 'SMS'),
    };
    return translate('Please enter the {number of digits} digit code sent to {otp credential} through {type of otp}')
      .split(/(\{[^}]*\})/)
      .map(part => ({ text: values[part] ?? part, isStrong: part in values }));
  }

  protected showEnterSmsOrMail(option: LoginWithOtpOption): void {
    const views = this.views();
    views.otpPhoneOrEmail = '';
    views.otpOptionSelected = option;
    views.show(ENTER_OTP_PHONE_OR_EMAIL);
  }

  protected send(form: NgForm, element: HTMLElement): void {
    this.captchaIsInvalid = !!form.controls['captcha']?.hasError('required');
    if (form.invalid) focusFirstProblem(element);
    else void this.sendOneTimeCode();
  }

  /** Whatever way the shopper came, the form of the text says where the code goes. */
  protected async sendOneTimeCode(): Promise<void> {
    const views = this.views();
    const { otpPhoneOrEmail, current } = views;
    if (!otpPhoneOrEmail || this.isSending) return;
    this.isSending = true;
    this.sendError = this.code = '';
    views.otpOptionSelected = this.session.getTypeOfOTPFromCredentials(otpPhoneOrEmail);
    try {
      const proof = this.captcha.getLastCaptchaVerifyHash();
      await this.session.generateOtpCode(otpPhoneOrEmail, views.otpOptionSelected, proof);
      this.showInvalidOrExpiredText = false;
      // The shopper may have gone elsewhere meanwhile.
      if (views.current === current) {
        views.show(ENTER_CODE_TO_VALIDATE);
        this.boxes()?.waitForMessage();
      }
    } catch (failure) {
      this.captcha.renew();
      const { error } = refusalOf(failure);
      if (error?.includes(SUSPENDED)) this.suspend();
      else this.sendError = error ?? textOfFailure(failure as RequestError);
    }
    this.isSending = false;
  }

  protected async validateOtpCode(): Promise<void> {
    const { otpPhoneOrEmail, otpOptionSelected } = this.views();
    const { verifiedPhoneCredential: proof } = this;
    if (this.isSending || (!proof && this.code.length < this.numberOfDigits)) return;
    this.isSending = true;
    this.showInvalidOrExpiredText = false;
    this.sendError = '';
    this.session.setIsTriggerMultiLoyalty(true);
    try {
      await this.session.loginWithToken(
        undefined,
        proof ?? this.code,
        otpPhoneOrEmail,
        proof ? VERIFIED_PHONE_CREDENTIAL : otpOptionSelected,
        null,
        this.selectedUniqueEmail,
      );
    } catch (failure) {
      this.session.setIsTriggerMultiLoyalty(false);
      this.isSending = false;
      if (this.destroyRef.destroyed) return;
      // That says nothing of the code.
      if (isOutage(failure)) this.sendError = textOfFailure(failure as RequestError);
      else this.explain(refusalOf(failure));
      return;
    }
    const settings = await this.user.getUserSettings().catch((): UserSettings => ({}));
    this.isSending = false;
    if (this.destroyRef.destroyed) return;
    if (settings.isNeedJoinClub) {
      this.session.setIsTriggerMultiLoyalty(false);
      this.incomplete.emit({ type: SITE_USER_BUT_NOT_LOYALTY_MEMBER, settings });
    } else {
      this.wrongCodes.forget();
      this.loggedIn.emit();
    }
  }

  /** Some refusals only say that the shopper is new here; just a wrong code counts as one. */
  private explain({ error, errObj, verifiedPhoneCredential }: Refusal): void {
    const { isSingleEmailSelection } = this.retailerData().settings;
    if (error === 'User not found') this.incomplete.emit({ type: NEW_USER });
    else if (error === 'userOnlyExistedFromLoyalty') {
      const loyaltyData = (!Array.isArray(errObj) && errObj?.loyaltyData) || {};
      this.incomplete.emit({ type: LOYALTY_MEMBER_BUT_NOT_SITE_MEMBER, loyaltyData });
    } else if (error?.includes(SUSPENDED)) this.suspend();
    else if (error === 'multipleUsersWithSamePhoneNumber') {
      if (isSingleEmailSelection !== 'true') return void this.showFailure();
      this.duplicatedEmails = Array.isArray(errObj) ? errObj : [];
      this.verifiedPhoneCredential = verifiedPhoneCredential;
      this.views().show(CHOOSE_UNIQUE_EMAIL);
    } else {
      this.showInvalidOrExpiredText = true;
      this.code = '';
      if (this.wrongCodes.add(this.otp().maxOTPAttempts)) this.tooManyWrong.emit();
    }
  }

  private suspend(): void {
    this.showAccountSuspended = true;
    void this.showFailure();
  }

  private showFailure(): Promise<void> {
    const { contactPhone = '' } = this.retailerData();
    const { durationForMaxOTPAttemptsInMinutes: minutes } = this.otp();
    const [title, help] = this.showAccountSuspended
      ? [
          translate('Sorry, You have exceeded the number of attempts allowed for the current user.'),
          translate('Please try again later or contact customer service for assistance: XXX-XXXXXX'),
        ]
      : [
          this.isByEmail
            ? translate('Sorry, we cannot proceed using this email')
            : translate('Sorry, we cannot proceed using this phone number'),
          translate('Please try again or contact customer service for assistance: XXX-XXXXXX'),
        ];
    const content = help
      .replace('{otpUserBlockMinutes}', () => String(minutes ?? ''))
      .replace('XXX-XXXXXX', () => contactPhone);
    return this.design.alert({ title, content, buttonText: 'Try again' });
  }
}

const refusalOf = (failure: unknown): Refusal => ((failure as Partial<RequestError>).response ?? {}) as Refusal;
