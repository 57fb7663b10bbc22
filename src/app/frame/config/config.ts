import { Injectable, inject } from '@angular/core';
import { ChooseAreaEvent } from '../../areas/enums';
import { Language, languages } from '../../translations/languages';
import { Events } from '../events';
import { useSettings } from '../filters/settings';
import type { MobileData } from '../mobile-data';
import type { ByLanguage } from './settings';
import type { ApprovedCookies, Area, Branch, HeavyPackageLimit } from './types';

declare module '../events' {
  interface AppEvents {
    'config.language.set': Language;
    'config.branch.set': Branch;
    'config.branchAreaId.set': void;
    'config.initiated': void;
  }
}

/** What other subsystems keep on `Config`; each merges its own in with `declare module`. */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface ConfigRecords {}

/** What the address that opened the app said of who is logged in, and where. */
export interface LoginAsData {
  branchId?: number;
  token?: string;
  userId?: number;
  loyaltyClubCardId?: string;
  organization?: { id?: number; roleId?: number; organizationTypeId?: number; branches?: { id: number }[] };
}

const PageData = class {
  constructor() {
    Object.assign(this, qv.mobileData);
  }
} as new () => MobileData & ConfigRecords;

/** What the app is configured with at any moment. Its fields that come from the back end are there after `waitForInit`. */
@Injectable({ providedIn: 'root' })
export class Config extends PageData {
  private readonly events = inject(Events);

  readonly languages = languages;
  language: Language = languages[0];
  /** The build's own language. */
  retailerLanguage: Language = languages[0];
  /** Those that the shopper may choose. */
  retailerLanguages: Language[] = [];
  defaultWeightUnitNames: ByLanguage = {};

  /** None while the shopper has yet to choose. */
  branch?: Branch;
  /** 0 when none is chosen. */
  branchAreaId?: number;
  branchAreaName?: string;
  /** The shopper chose the area; it isn't a default. */
  isChosenArea = false;
  /** Areas are looked up by zip code. */
  isZipCodeArea = false;
  chooseAreaEvent?: ChooseAreaEvent;

  loginAsData: LoginAsData = {};
  /** The page is being rendered for a search engine. */
  isPrerender = false;
  /** Start-up dialogs are left out at this start. */
  preventDialogsOnLoad = false;
  approvedCookies: ApprovedCookies | null = null;

  contactUsPageDesign: { isUseContactPage: boolean; content?: Record<string, unknown> } = { isUseContactPage: false };

  retailerHeavyTagLimitations: HeavyPackageLimit[] = [];
  /** Product ids by product tag, of the branch and of the retailer. */
  mapOfProductTagProducts: Record<number, number[]> = {};
  mapOfRetailerProductTagProducts: Record<number, number[]> = {};
  arrayOfProductTagProducts: number[] = [];
  arrayOfRetailerProductTagProducts: number[] = [];

  private initiated = false;
  /** The branch came with the address that opened the app; nothing of branch and area is stored then. */
  private isQueryBranch = false;

  constructor() {
    super();
    useSettings(this);
  }

  /** Settles once the retailer, branch and area are settled as far as they can be without the shopper. */
  async waitForInit(): Promise<true> {
    if (!this.initiated) await this.events.next('config.initiated');
    return true;
  }

  /** Settles once a branch is chosen, which may need the shopper. */
  async waitForBranchId(): Promise<number> {
    return this.branch?.id ?? (await this.events.next('config.branch.set')).id;
  }

  /** Emits "config.branch.set" when it changes. */
  setBranch(branch: Branch): void {
    if (branch.id === this.branch?.id) return;
    this.branch = branch;
    this.setLocalStorageItem('zentaroBranchId', branch.id);
    if (this.retailer) this.retailer.contactPhone ||= branch.phone;
    this.events.emit('config.branch.set', branch);
  }

  /** An id that is no area of the branch clears the area. Emits "config.branchAreaId.set" when it changes. */
  setBranchArea(id?: number | string | null, name?: string, keepChosen = false): void {
    if (!this.branch) {
      throw new Error('Please wait for the config to be initiated before setting an area (using waitForInit)');
    }
    const before = this.branchAreaId;
    const known = !!this.branch.areas?.some(area => area.id === Number(id));
    this.branchAreaId = known ? Number(id) : 0;
    this.branchAreaName = known ? name : undefined;
    if (this.branchAreaId === before) return;
    this.events.emit('config.branchAreaId.set');
    this.setLocalStorageItem('zentaroBranchAreaId', this.branchAreaId);
    if (!keepChosen) this.setIsChosenArea(false);
  }

  setIsChosenArea(isChosen: boolean): void {
    this.isChosenArea = isChosen;
    this.setLocalStorageItem('zentaroIsAreaChosen', isChosen);
  }

  /** Keeps a choice of the shopper's, unless the branch came with the address that opened the app. */
  setLocalStorageItem(key: string, value?: string | number | boolean | null): void {
    if (this.isQueryBranch) return;
    if (value) localStorage.setItem(key, String(value));
    else localStorage.removeItem(key);
  }

  /** Emits "config.language.set". */
  setLanguage(language: Language): void {
    this.language = language;
    localStorage.setItem('zentaroLanguageId', String(language.id));
    this.events.emit('config.language.set', language);
  }

  /** The chosen area's record. */
  getBranchArea(): Area | undefined {
    if (!this.branch) throw new Error('Please wait for the config to be initiated (using waitForInit)');
    return this.branch.areas?.find(({ id }) => id === this.branchAreaId);
  }

  setApprovedCookies(approved: ApprovedCookies | null): void {
    this.approvedCookies = approved;
    localStorage.setItem('approvedCookies', JSON.stringify(approved));
  }
}
