import { Component, DestroyRef, ElementRef, OnInit, inject, input, output, viewChild } from '@angular/core';
import { FormsModule, NgForm } from '@angular/forms';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { Events } from '../../../frame/events';
import { TranslatePipe, translate } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { Checked, ProblemOf, focusFirstProblem } from '../../../frame/widgets/checked';
import { TypedAs } from '../../../frame/widgets/typed-as';
import { toStoredBirthDate, toDateFieldValue } from '../../birth-date';
import { GENDER_OPTIONS, PHONE_TYPES, PhoneType } from '../../enums';
import { getChangedFields } from '../../draft';
import { allOf, newPasswordCheck } from '../../field-checks';
import { restoreAndKeepOverMap } from '../../over-map';
import { PersonField } from '../../person-field';
import { PhoneCodes } from '../../phone-codes';
import { isPhone } from '../../phone-parts';
import { SeniorCitizenVerificationDialog } from '../../senior-citizen-verification/senior-citizen-verification-dialog';
import type { Phone } from '../../types';
import { User } from '../../user';
import { ProfilePhones } from './profile-phones';

/** The shopper's details in the format that the back end expects. */
export interface Profile {
  firstName: string;
  lastName: string;
  birthDate: string | null;
  gender: number | null;
  allowSendPromotions: boolean;
  phones: Record<PhoneType, Phone>;
  password?: string;
  isSeniorCitizen?: false;
}

/**
 * The form for the shopper's name, phones, password and preferences. It edits a copy of the data in `User.settings`.
 */
@Component({
  selector: 'personal-details',
  imports: [Checked, FormsModule, PersonField, PhoneCodes, ProblemOf, QvIcon, TranslatePipe, TypedAs],
  templateUrl: './personal-details.html',
  styleUrl: './personal-details.scss',
})
export class PersonalDetails implements OnInit {
  protected readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly seniorCitizen = inject(SeniorCitizenVerificationDialog);
  private readonly user = inject(User);
  readonly points = input<number>();
  readonly isSaving = input(false);
  readonly save = output();
  private readonly form = viewChild.required(NgForm);

  protected readonly genders = GENDER_OPTIONS;
  protected readonly phoneFields = [
    { type: PHONE_TYPES.MOBILE, label: 'Cell phone', autocomplete: 'tel' },
    { type: PHONE_TYPES.HOME, label: 'Home phone', autocomplete: 'home tel' },
    { type: PHONE_TYPES.WORK, label: 'Work phone', autocomplete: 'work tel' },
  ];
  protected userSettings!: {
    firstName: string;
    lastName: string;
    dateOfBirth: string;
    gender: number | null;
    allowSendPromotions: boolean;
    password: string;
    confirmPassword: string;
  };
  protected phones!: ProfilePhones;
  protected isSeniorCitizen = false;
  private known!: typeof this.userSettings;
  /** The form's values when it was last filled in, to find out what the shopper has changed since. */
  private before!: Profile;
  private storedBirthDate: string | null = null;
  protected phoneValidationSubmitted = false;

  protected readonly isOptional = allOf();
  /** An empty field is valid, and keeps the current password. */
  protected readonly newPasswordProblem = (value: string) => (value ? newPasswordCheck(Infinity)(value) : undefined);
  protected readonly phoneProblem = (value: string) => optionalPhoneProblem(value);
  protected readonly localNumberProblem = (value: string) => optionalPhoneProblem(value, 1);

  /** What the shopper had typed before they opened the phone app's map, which replaces this screen. */
  private readonly typed = restoreAndKeepOverMap('details', () => ({
    settings: getChangedFields(this.known, this.userSettings),
    phones: this.phones.entries,
  }));

  constructor() {
    const isChanged = () => this.form().dirty || JSON.stringify(this.profile()) !== JSON.stringify(this.before);
    const refillIfUnchanged = () => void (this.isSaving() || isChanged() || this.fillInForm());
    inject(Events).on('user.renewed', refillIfUnchanged, inject(DestroyRef));
  }

  ngOnInit(): void {
    this.fillInForm();
    Object.assign(this.userSettings, this.typed.settings);
    Object.assign(this.phones.entries, this.typed.phones);
  }

  private fillInForm(): void {
    const { firstName = '', lastName = '', dateOfBirth, gender, allowSendPromotions, phones } = this.user.settings;
    this.userSettings = {
      firstName,
      lastName,
      dateOfBirth: toDateFieldValue(dateOfBirth),
      gender: gender || null,
      allowSendPromotions: !!allowSendPromotions,
      password: '',
      confirmPassword: '',
    };
    this.known = { ...this.userSettings };
    this.storedBirthDate = dateOfBirth ?? null;
    this.isSeniorCitizen = !!this.user.settings.isSeniorCitizen;
    this.phones = new ProfilePhones(phones, this.config.retailer?.customPhoneValidation);
    this.before = this.profile();
  }

  get isInvalid(): boolean {
    return !!this.form().invalid;
  }

  protected get hasExternalLogin(): boolean {
    return !!this.config.retailer?.externalLoginSettings?.isActive;
  }

  protected get showsPromotionsBox(): boolean {
    const { hidePromotionCheckboxOnUserDetails: isHidden } = this.config.retailer!.settings;
    return !(isHidden ?? this.hasExternalLogin);
  }

  protected phoneEditMode(type: PhoneType, on: boolean): void {
    if (!this.phones.rules) return;
    this.phones.phoneEditMode(type, on);
    if (on) setTimeout(() => document.getElementById(`phone-input-${type}`)?.focus());
  }

  protected get phoneHint(): string {
    const { min, max } = this.phones.rules?.phoneNumberRange ?? {};
    if (!min && !max) return '';
    const kind = min === max ? 'exact' : min && max ? 'range' : min ? 'min' : 'max';
    return translate(`custom-phone-validation-${kind}`).replace('{min}', `${min}`).replace('{max}', `${max}`);
  }

  /** Asks for proof of age when the shopper ticks "I am a senior citizen". Without proof, unticks the box again. */
  protected async isSeniorCitizenChange(): Promise<void> {
    if (!this.isSeniorCitizen || this.user.settings.isSeniorCitizen) return;
    await this.seniorCitizen.show();
    this.isSeniorCitizen = !!this.user.settings.isSeniorCitizen;
  }

  /**
   * Returns only the fields that the shopper has changed, because the others may be out of date. If a value is invalid,
   * shows the problem and returns undefined.
   */
  async validateAndGetChanges(): Promise<Partial<Profile> | undefined> {
    const { password, confirmPassword } = this.userSettings;
    if (this.isInvalid) {
      this.form().control.markAllAsTouched();
      // The account screen may be opening the section with this form. Waits for that, because a hidden field can't get
      // the focus.
      setTimeout(() => focusFirstProblem(this.element.querySelector('form')!));
      return undefined;
    }
    this.phoneValidationSubmitted = true;
    if (password !== confirmPassword) {
      await this.design.alert('The passwords must match');
      // `isSaving` makes the form inert until this function has returned. Waits until then, because an inert field
      // can't get the focus.
      setTimeout(() => document.getElementById('confirm-password-input')?.focus());
      return undefined;
    }
    const isSame = (key: keyof Profile, value: unknown) => JSON.stringify(value) === JSON.stringify(this.before[key]);
    const values = Object.entries(this.profile()) as [keyof Profile, unknown][];
    const changes: Partial<Profile> = Object.fromEntries(values.filter(([key, value]) => !isSame(key, value)));
    return changes.phones ? { ...changes, phones: await this.mergeIntoCurrentPhones(changes.phones) } : changes;
  }

  /**
   * Returns all phones, because they are always sent together. Those that weren't changed here come from the reloaded
   * account, which may be newer than the form.
   */
  private async mergeIntoCurrentPhones(phones: Profile['phones']): Promise<Profile['phones']> {
    await this.user.refresh();
    const now = new ProfilePhones(this.user.settings.phones, this.phones.rules).getPhonesToSend();
    const isChanged = (type: PhoneType) => JSON.stringify(phones[type]) !== JSON.stringify(this.before.phones[type]);
    for (const type of Object.values(PHONE_TYPES)) if (isChanged(type)) now[type] = phones[type];
    return now;
  }

  /**
   * Fills in the form again and marks it as unchanged. Call this when the details have been saved and the account
   * reloaded.
   */
  resetAfterSaving(): void {
    this.phoneValidationSubmitted = false;
    this.fillInForm();
    // Waits until the fields have taken over the new values.
    setTimeout(() => {
      this.form().control.markAsPristine();
      this.form().control.markAsUntouched();
    });
  }

  /** Returns the form's values in the format that the back end expects. */
  private profile(): Profile {
    const { password, confirmPassword: _, dateOfBirth, ...rest } = this.userSettings;
    const isSameDay = dateOfBirth === toDateFieldValue(this.storedBirthDate);
    return {
      ...rest,
      birthDate: isSameDay ? this.storedBirthDate : toStoredBirthDate(dateOfBirth),
      phones: this.phones.getPhonesToSend(),
      ...(password && { password }),
      ...(!this.isSeniorCitizen && this.user.settings.isSeniorCitizen && { isSeniorCitizen: false }),
    };
  }
}

const optionalPhoneProblem = (value: string, least?: number) =>
  !value || isPhone(value, least) ? undefined : translate('Please enter a correct phone number');
