import { Location } from '@angular/common';
import { ErrorHandler, Injectable, Injector, inject } from '@angular/core';
import type { LanguageId } from '../../translations/enums';
import { EnLanguage, Language, languages, loadTexts } from '../../translations/languages';
import type { ContactUsPageDesign } from './contact-us-design';
import { RETAILER_STATUSES } from '../enums';
import { Events } from '../events';
import { useDisplay } from '../filters/display';
import { hook } from '../hook';
import { tryParseJson } from '../json';
import { type DeviceKey, onDevice } from '../kept';
import { insist } from '../later';
import type { MobileData } from '../mobile-data';
import { CHOSEN_LANGUAGE } from '../reload';
import { Destination } from '../routing/destination';
import { AdvancedAreaSettings, advancedAreaSettings } from './advanced-area';
import { Retailer } from './retailer';
import type { ByLanguage } from './settings';
import { LoginAsData, queryOf, withParams } from './start-address';
import type { RetailerSettings } from './types';

declare module '../events' {
  interface AppEvents {
    'config.language.set': Language;
    'config.initiated': void;
  }
}

/** What other subsystems keep on `Config`; each merges its own in with `declare module`. */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface ConfigRecords {}

/** Sets the branch and area to start with, once the retailer's configuration is there. */
export const RESTORE_AREA = hook<() => Promise<void>>('restoring the area of Config');

const PageData = class {
  constructor() {
    Object.assign(this, qv.mobileData);
  }
} as new () => MobileData & ConfigRecords;

/** What the app is configured with at any moment. Its fields that come from the back end are there after `waitForInit`. */
@Injectable({ providedIn: 'root' })
export class Config extends PageData {
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly location = inject(Location);

  readonly languages = languages;
  language: Language = languages[0];
  /** The build's own language. */
  retailerLanguage: Language = languages[0];
  /** Those that the shopper may choose. */
  retailerLanguages: Language[] = [];
  defaultWeightUnitNames: ByLanguage = {};

  /** What the address that opened the app said of who is logged in, and where. */
  loginAsData: LoginAsData = inject(Destination).start.loginAsData;
  /** The page is being rendered for a search engine. */
  isPrerender = false;
  /** Start-up dialogs are left out at this start. */
  preventDialogsOnLoad = false;
  /** The shopper has chosen an area in another branch, for which the app has loaded anew. */
  readonly hasChosenBranch: boolean;

  /** The retailer has texts and pictures of its own for the choose-area dialog. */
  advancedAreaAvailabilityEnabled = false;
  advancedAreaAvailabilitySettings: ByLanguage<AdvancedAreaSettings> = {};
  contactUsPageDesign: { isUseContactPage: boolean; content?: ContactUsPageDesign } = { isUseContactPage: false };

  /** Settles when the texts of the first language are there. */
  readonly texts: Promise<void>;

  private wantedLanguage?: Language;
  private initiated = false;

  constructor() {
    super();
    useDisplay(this);
    const url = this.location.path();
    this.isPrerender = navigator.userAgent.includes('QVPrerenderService;');
    const moved = takeItem('preventDialogsOnLoad');
    this.hasChosenBranch = moved === 'chosen';
    this.preventDialogsOnLoad = !!moved || queryOf(url).has('userConfirmationToken') || this.isPrerender;
    const zipCode = takeItem('zentaroZipCode');
    if (zipCode) onDevice.setItem('zentaroArea', zipCode);

    const language = (id: number) => languages.find(each => each.id === id);
    this.retailerLanguage = language(this.retailerLanguageId) ?? languages[0];
    this.applyLanguage(language(Number(onDevice.getItem(CHOSEN_LANGUAGE))) ?? this.retailerLanguage);
    const first = this.language;
    const errors = inject(ErrorHandler);
    this.texts = this.loadTexts(first).catch(error => {
      // Readable at least; the next start tries the chosen language again.
      if (this.language === first && !Object.keys(first.translations).length) this.language = EnLanguage;
      errors.handleError(error);
    });
    // As soon as whoever is making this service has it: all products wait for the configuration.
    queueMicrotask(() => void this.start());
  }

  /** A configuration that doesn't say is that of a shop being worked on. */
  get status(): number {
    return this.retailer?.status ?? RETAILER_STATUSES.IN_MAINTENANCE;
  }

  /** Nobody may shop here now. */
  get isClosed(): boolean {
    return this.status === RETAILER_STATUSES.IN_MAINTENANCE || this.status === RETAILER_STATUSES.DISABLED;
  }

  /** What the screens call the retailer. */
  get retailerName(): string | undefined {
    const { retailer } = this;
    return retailer?.settings.appName || retailer?.title || retailer?.name;
  }

  get retailerLogo(): string | undefined {
    return this.retailer?.mobileLogoUrl || this.retailer?.logoUrl;
  }

  /** What a screen reader says for the logo. */
  get logoAccessibilityText(): string {
    return this.retailer?.settings.mobileLogoAccessibilityText ?? '';
  }

  /** Some retailers want all pictures of a strip at once, also those that are out of sight. */
  get pictureLoading(): 'eager' | 'lazy' {
    return this.retailer?.disableLazyLoading ? 'eager' : 'lazy';
  }

  /** Dates are written the American way. */
  get isUs(): boolean {
    return this.currencySymbol === '$';
  }

  /** Settles once branch and area are settled as far as they can be without the shopper. */
  async waitForInit(): Promise<true> {
    if (!this.initiated) await this.events.next('config.initiated');
    return true;
  }

  /**
   * Changes the language once its texts are there, and fails without them. Emits "config.language.set".
   * `dropFromAddress` takes the language out of the address, where it would win at the next start.
   */
  async setLanguage(language: Language, dropFromAddress = false): Promise<void> {
    this.wantedLanguage = language;
    await this.loadTexts(language);
    // Another may have been chosen meanwhile.
    if (language === this.wantedLanguage) this.applyLanguage(language);
    const url = this.location.path();
    if (dropFromAddress && queryOf(url).has('lang')) this.location.replaceState(withParams(url, { lang: null }));
  }

  private applyLanguage(language: Language): void {
    this.language = language;
    onDevice.setItem(CHOSEN_LANGUAGE, String(language.id));
    this.events.emit('config.language.set', language);
  }

  /** Also those of the build's language, which stands in for missing ones. Without them texts show in English. */
  private async loadTexts(language: Language): Promise<void> {
    const needed = language === EnLanguage ? [] : [language, this.retailerLanguage];
    await insist(() => Promise.all(needed.map(loadTexts)));
  }

  /** Whatever fails on the way, the app gets to know that it may begin. */
  private async start(): Promise<void> {
    try {
      this.takeRetailer(await this.injector.get(Retailer).getRetailerSettings());
      await this.injector.get(RESTORE_AREA)();
    } catch (error) {
      console.error(error);
    }
    this.initiated = true;
    this.events.emit('config.initiated');
  }

  private takeRetailer(retailer: RetailerSettings): void {
    const { settings } = retailer;
    this.retailer = retailer;
    this.defaultWeightUnitNames = retailer.defaultWeightUnitNames ?? {};
    this.multiRetailers.retailers ??= [retailer];
    this.contactUsPageDesign = {
      isUseContactPage: !!settings.isUseContactPage,
      content: retailer.contactUsPageDesign,
    };
    const offered = (retailer.languages ?? []).map(({ languageId }) => languageId);
    const active = tryParseJson<LanguageId[] | null>(settings.activeLanguages, null);
    this.retailerLanguages = active
      ? active.flatMap(id => languages.find(each => each.id === id) ?? [])
      : languages.filter(({ id }) => offered.includes(id));
    this.advancedAreaAvailabilityEnabled = !!settings.advancedAreaAvailabilityEnabled;
    if (this.advancedAreaAvailabilityEnabled) this.advancedAreaAvailabilitySettings = advancedAreaSettings(retailer);
  }
}

function takeItem(key: DeviceKey): string | null {
  const value = onDevice.getItem(key);
  onDevice.removeItem(key);
  return value;
}
