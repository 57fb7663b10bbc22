import { Component, inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { Captcha } from '../../account/captcha/captcha';
import { QvCaptcha } from '../../account/captcha/qv-captcha';
import { restoreAndKeepDraft, getChangedFields } from '../../account/draft';
import { required } from '../../account/field-checks';
import { fullName } from '../../account/full-name';
import { getPreferredPhone } from '../../account/mobile-phone';
import { PersonField } from '../../account/person-field';
import { Session } from '../../account/session';
import { Tickets } from '../../account/tickets';
import { User } from '../../account/user';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import { ChooseAreaDialog } from '../../areas/choose-area-dialog';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { image } from '../../frame/filters/image';
import { QvIcon } from '../../frame/icons/icon';
import { Root } from '../../frame/root';
import { BackButton } from '../../frame/routing/back-button';
import { staying } from '../../frame/staying';
import { FORM } from '../../frame/widgets/checked';
import { PageTitle } from '../../frame/widgets/page-title';
import { TypedAs } from '../../frame/widgets/typed-as';
import type { Culture } from '../../translations/languages';
import { CONTACT_US_ENUM, Channel, ContactUsPageDesign, Section } from '../../frame/config/contact-us-design';
import { quietly } from '../../frame/quietly';

declare module '../../frame/events' {
  interface AppEvents {
    /** The shopper has sent a message to the retailer. */
    contactUs: { email: string; fullName: string };
  }
}

const CAPTCHA_AFTER = 1000;
const NOTHING: Record<string, string> = { fullName: '', email: '', phone: '', message: '' };

/**
 * A screen on which the shopper writes to the retailer. It is a simple form, or a page that the retailer has designed.
 */
@Component({
  selector: 'qv-contact-us',
  imports: [Captcha, FILTERS, FORM, PageTitle, PersonField, QvIcon, TypedAs],
  templateUrl: './contact-us.html',
  styleUrl: './contact-us.scss',
})
export class ContactUsCtrl {
  private readonly back = inject(BackButton);
  private readonly captcha = inject(QvCaptcha);
  private readonly chooseArea = inject(ChooseAreaDialog);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly session = inject(Session);
  private readonly staying = staying();
  private readonly tickets = inject(Tickets);
  private readonly user = inject(User);

  protected readonly ENUM = CONTACT_US_ENUM;
  protected isSent = false;
  /** The shopper's details in their account. What differs from them in the form was typed by the shopper. */
  private known = NOTHING;
  protected readonly details: Record<string, string> = Object.assign(
    { ...NOTHING },
    restoreAndKeepDraft('contact', () => (this.isSent ? {} : getChangedFields(this.known, this.details))),
  );
  protected inProgress = false;
  protected showCaptcha = false;
  protected readonly isNamed = required('Please enter a name');
  protected readonly isWritten = required('Please enter a text');

  constructor() {
    inject(Root).title = 'Contact us';
    this.dataLayer.push(EVENTS.VIEW_CONTACT_US);
    quietly(this.fillInFromAccount());
    setTimeout(() => (this.showCaptcha = true), CAPTCHA_AFTER);
  }

  protected get isUseContactPage(): boolean {
    return this.config.contactUsPageDesign.isUseContactPage;
  }

  protected get content(): ContactUsPageDesign {
    return this.config.contactUsPageDesign.content ?? {};
  }

  protected get background(): string | null {
    const picture = this.content.background?.mobile?.image;
    return picture ? `url("${encodeURI(image(picture))}")` : null;
  }

  protected get layout(): Section[] {
    const shown = (this.content.layout ?? []).filter(({ able, type }) => able || type === CONTACT_US_ENUM.MAIN_TEXT);
    return shown.sort((a, b) => (a.sort ?? 0) - (b.sort ?? 0));
  }

  protected get mainTexts() {
    return this.inShoppersLanguage(this.content['main-text']);
  }

  protected get channels(): Channel[] {
    const { culture } = this.config.language;
    return (this.content['communications-types'] ?? []).flatMap(channel => {
      const own = channel[culture];
      return own?.logo ? own : [];
    });
  }

  protected get message() {
    return this.inShoppersLanguage(this.content['leave-a-message']);
  }

  protected get retailerPhoneNumber(): string | undefined {
    return this.config.retailer?.contactPhone || this.chosen.branch?.phone;
  }

  protected async sendData(): Promise<void> {
    if (!this.chosen.branch || !this.chosen.getBranchArea()) return this.chooseArea.askAndReopenScreen();
    this.inProgress = true;
    const { email, fullName, phone, message } = this.details;
    const data = {
      email,
      fullName,
      phone,
      message,
      branchId: this.chosen.branch?.id,
      recaptchaHash: this.captcha.getLastCaptchaVerifyHash(),
      userId: this.session.getUserLoginData()?.uid,
    };
    const send = () =>
      this.tickets.contactUs(data).catch(error => {
        this.captcha.resetCaptchas();
        this.dataLayer.push(EVENTS.ERROR_CONTACT_US, { data: { error } });
        throw error;
      });
    this.isSent = await this.tickets.sendAndConfirmArrival(send);
    this.inProgress = false;
    if (!this.isSent) return;
    this.events.emit('contactUs', { email, fullName });
    this.dataLayer.push(EVENTS.CONTACT_US);
    if (this.isUseContactPage) return;
    await this.staying(this.design.alert('Your message was sent successfully'));
    this.back.goBackOrHome();
  }

  /**
   * Returns the part of the retailer's page design for the shopper's language, or else for another language. Without
   * it, the form would have no fields.
   */
  private inShoppersLanguage<T>(texts: Partial<Record<Culture, T>> = {}): T | undefined {
    const { language, retailerLanguage } = this.config;
    return texts[language.culture] ?? texts[retailerLanguage.culture] ?? Object.values(texts)[0];
  }

  private async fillInFromAccount(): Promise<void> {
    const user = await this.user.getUserSettings();
    const { email = '', phones } = user;
    const known = { fullName: fullName(user), email, phone: getPreferredPhone(phones) };
    this.known = { ...NOTHING, ...known };
    // Doesn't replace what the shopper has typed in the meantime, nor fill in the focused field.
    const { name: own } = document.activeElement as HTMLInputElement;
    for (const [name, value] of Object.entries(known)) if (name !== own) this.details[name] ||= value;
  }
}
