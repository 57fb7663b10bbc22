import { Location } from '@angular/common';
import { ErrorHandler, Injectable, Injector, inject } from '@angular/core';
import { EnLanguage, Language, languages, loadTexts } from '../../translations/languages';
import type { ContactUsPageDesign } from './contact-us-design';
import { RETAILER_STATUSES } from '../enums';
import { Events } from '../events';
import { setDisplay } from '../filters/display';
import { declareHook } from '../hook';
import { tryParseJson } from '../json';
import { type DeviceKey, onDevice } from '../kept';
import { loadWithRetries } from '../later';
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

/** Data that other folders store in `Config`. Each folder adds its own fields with `declare module`. */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface ConfigRecords {}

/** Sets the branch and area with which the app starts. Called when the retailer's configuration is loaded. */
export const RESTORE_AREA = declareHook<() => Promise<void>>('restoring the area of Config');

const PageData = class {
  constructor() {
    Object.assign(this, qv.mobileData);
  }
} as new () => MobileData & ConfigRecords;

/**
 * The current configuration of the app: its build, its retailer and the language. The fields from the back end are set
 * once `waitForInit` has resolved.
 */
@Injectable({ providedIn: 'root' })
export class Config extends PageData {
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly location = inject(Location);

  readonly languages = languages;
  language: Language = languages[0];
  /** The retailer's main language, which is set in the build. */
  retailerLanguage: Language = languages[0];
  /** The languages that the shopper can choose. */
  retailerLanguages: Language[] = [];
  defaultWeightUnitNames: ByLanguage = {};

  /**
   * The login, branch and organisation from the URL with which the app was opened. The branch is removed when the
   * shopper chooses an area.
   */
  loginAsData: LoginAsData = inject(Destination).start.loginAsData;
  /** Whether the page is being rendered for a search engine. */
  isPrerender = false;
  /** Whether some dialogs that usually open at the start of the app are left out this time. */
  preventDialogsOnLoad = false;
  /** Whether the app has reloaded because the shopper has chosen an area of another branch. */
  readonly hasChosenBranch: boolean;

  /** Whether the retailer has its own texts and pictures for the choose-area dialog. */
  advancedAreaAvailabilityEnabled = false;
  advancedAreaAvailabilitySettings: ByLanguage<AdvancedAreaSettings> = {};
  contactUsPageDesign: { isUseContactPage: boolean; content?: ContactUsPageDesign } = { isUseContactPage: false };

  /** Resolves when the texts of the language in which the app starts are loaded, or when loading them has failed. */
  readonly texts: Promise<void>;

  private wantedLanguage?: Language;
  private initiated = false;

  constructor() {
    super();
    setDisplay(this);
    const url = this.location.path();
    this.isPrerender = navigator.userAgent.includes('QVPrerenderService;');
    const moved = readAndRemoveItem('preventDialogsOnLoad');
    this.hasChosenBranch = moved === 'chosen';
    this.preventDialogsOnLoad = !!moved || queryOf(url).has('userConfirmationToken') || this.isPrerender;
    const zipCode = readAndRemoveItem('zentaroZipCode');
    if (zipCode) onDevice.setItem('zentaroArea', zipCode);

    const findLanguage = (id: number) => languages.find(each => each.id === id);
    this.retailerLanguage = findLanguage(this.retailerLanguageId) ?? languages[0];
    this.applyLanguage(findLanguage(Number(onDevice.getItem(CHOSEN_LANGUAGE))) ?? this.retailerLanguage);
    const first = this.language;
    const errors = inject(ErrorHandler);
    this.texts = this.loadTexts(first).catch(error => {
      // Shows the app in English, but doesn't store that. The next start tries to load the chosen language again.
      if (this.language === first && !Object.keys(first.translations).length) this.language = EnLanguage;
      errors.handleError(error);
    });
    // Loads the configuration early, because all products wait for it. But the request needs this service, so the
    // constructor has to end first.
    queueMicrotask(() => void this.start());
  }

  /** The shop's status. As long as it isn't known, the shop counts as being in maintenance. */
  get status(): number {
    return this.retailer?.status ?? RETAILER_STATUSES.IN_MAINTENANCE;
  }

  /** Whether the shop is in maintenance or disabled, and so closed to all shoppers. */
  get isClosed(): boolean {
    return this.status === RETAILER_STATUSES.IN_MAINTENANCE || this.status === RETAILER_STATUSES.DISABLED;
  }

  /** The retailer's name, as the screens show it. */
  get retailerName(): string | undefined {
    const { retailer } = this;
    return retailer?.settings.appName || retailer?.title || retailer?.name;
  }

  get retailerLogo(): string | undefined {
    return this.retailer?.mobileLogoUrl || this.retailer?.logoUrl;
  }

  /** The text that a screen reader reads for the logo. */
  get logoAccessibilityText(): string {
    return this.retailer?.settings.mobileLogoAccessibilityText ?? '';
  }

  /**
   * How the browser loads pictures. Some retailers want all of them to be loaded at once, including those that aren't
   * visible yet.
   */
  get pictureLoading(): 'eager' | 'lazy' {
    return this.retailer?.disableLazyLoading ? 'eager' : 'lazy';
  }

  /** Whether the shop is in the United States, which the app concludes from the currency. */
  get isUs(): boolean {
    return this.currencySymbol === '$';
  }

  /**
   * Resolves when the configuration is loaded, and the branch and area are restored. Also resolves if they couldn't be
   * restored, for example because the shopper still has to choose a branch.
   */
  async waitForInit(): Promise<true> {
    if (!this.initiated) await this.events.next('config.initiated');
    return true;
  }

  /**
   * Loads the texts of a language, and then switches to it. Emits "config.language.set". Rejects if the texts can't be
   * loaded. With `dropFromAddress`, also removes the language from the URL, because it would override the chosen one at
   * the next start.
   */
  async setLanguage(language: Language, dropFromAddress = false): Promise<void> {
    this.wantedLanguage = language;
    await this.loadTexts(language);
    // The shopper may have chosen yet another language meanwhile.
    if (language === this.wantedLanguage) this.applyLanguage(language);
    const url = this.location.path();
    if (dropFromAddress && queryOf(url).has('lang')) this.location.replaceState(withParams(url, { lang: null }));
  }

  private applyLanguage(language: Language): void {
    this.language = language;
    onDevice.setItem(CHOSEN_LANGUAGE, String(language.id));
    this.events.emit('config.language.set', language);
  }

  /**
   * Loads the texts of a language, and those of the retailer's main language, which replace missing texts. Does nothing
   * for English, because other code loads its texts.
   */
  private async loadTexts(language: Language): Promise<void> {
    const needed = language === EnLanguage ? [] : [language, this.retailerLanguage];
    await loadWithRetries(() => Promise.all(needed.map(loadTexts)));
  }

  /**
   * Loads the retailer's configuration, and restores the branch and area. Then emits "config.initiated", even if an
   * error was thrown.
   */
  private async start(): Promise<void> {
    try {
      this.applyRetailerSettings(await this.injector.get(Retailer).getRetailerSettings());
      await this.injector.get(RESTORE_AREA)();
    } catch (error) {
      console.error(error);
    }
    this.initiated = true;
    this.events.emit('config.initiated');
  }

  private applyRetailerSettings(retailer: RetailerSettings): void {
    const { settings } = retailer;
    this.retailer = retailer;
    this.defaultWeightUnitNames = retailer.defaultWeightUnitNames ?? {};
    this.multiRetailers.retailers ??= [retailer];
    this.contactUsPageDesign = {
      isUseContactPage: !!settings.isUseContactPage,
      content: retailer.contactUsPageDesign,
    };
    const offered = (retailer.languages ?? []).map(({ languageId }) => languageId);
    const active = tryParseJson<unknown>(settings.activeLanguages, undefined);
    this.retailerLanguages = Array.isArray(active)
      ? active.flatMap(id => languages.find(each => each.id === Number(id)) ?? [])
      : languages.filter(({ id }) => offered.includes(id));
    this.advancedAreaAvailabilityEnabled = !!settings.advancedAreaAvailabilityEnabled;
    if (this.advancedAreaAvailabilityEnabled) this.advancedAreaAvailabilitySettings = advancedAreaSettings(retailer);
  }
}

function readAndRemoveItem(key: DeviceKey): string | null {
  const value = onDevice.getItem(key);
  onDevice.removeItem(key);
  return value;
}
