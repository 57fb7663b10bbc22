import { Location } from '@angular/common';
import { DestroyRef, Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../chosen-area';
import { Cart } from '../../cart/cart';
import type { ProductTag } from '../../product/product-tag';
import { QvProductTags } from '../../product/product-tags';
import { failureText } from '../../frame/api/failure-text';
import type { RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { queryOf } from '../../frame/config/start-address';
import { MDesign } from '../../frame/dialogs/m-design';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { translate } from '../../frame/filters/translate';
import { Navigation } from '../../frame/navigation';
import { quietly } from '../../frame/quietly';
import { task } from '../../frame/task';
import { QvDeliveryAreasService } from '../delivery-areas';
import { DeliveryMode } from '../delivery-mode';
import { CHOOSE_AREA_MODE, ChooseAreaMode, DELIVERY_TIMES_TYPES, DELIVERY_TYPES, DeliveryTimesType } from '../enums';
import { askToFit } from '../fit-express';
import type { Prediction } from '../maps/maps-util';
import type { AddressComponent, IndexedArea } from '../types';
import { AreaChoice } from './area-choice';
import { byBranch } from './found-areas';

export const CHOOSE_AREA_STATES = { TYPE_AREA: 1, CHOOSE_AREA: 2, AREA_NOT_FOUND: 3 } as const;
export type ChooseAreaState = (typeof CHOOSE_AREA_STATES)[keyof typeof CHOOSE_AREA_STATES];

/** How the dialog begins. */
export interface ChooseAreaLocals {
  /** The shopper may go on without choosing. */
  allowClosing?: boolean;
  /** Never lists the areas of all retailers. */
  doNotAllowChooseRetailers?: boolean;
  /** Is looked for at once. */
  areaName?: string | null;
  /** Starts with the pickup branches. */
  openPickup?: boolean;
  /** The text to look for that came with a link. */
  queryAreaName?: string | null;
}

const REFUSED = 'Change branch error';
const { TYPE_AREA, CHOOSE_AREA, AREA_NOT_FOUND } = CHOOSE_AREA_STATES;

/** Searches, lists and takes areas for the two looks of the choose-area dialog; each dialog has its own. */
@Injectable()
export class ChooseAreaCtrl {
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly cart = inject(Cart);
  private readonly choice = inject(AreaChoice);
  private readonly current = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly delivery = inject(DeliveryMode);
  private readonly design = inject(MDesign);
  private readonly dialog = inject(OpenDialog);
  private readonly location = inject(Location);
  private readonly navigation = inject(Navigation);
  private readonly state = inject(StateService);
  private readonly tags = inject(QvProductTags);

  readonly isChangeArea = !!this.current.branchAreaName;
  readonly isZipCodeArea = this.current.isZipCodeArea;
  allowClosing = false;
  chooseAreaMode?: ChooseAreaMode;
  /** None until it is known with what the dialog begins. */
  visibleState?: ChooseAreaState;

  /** The text being typed. */
  area = '';
  userEmail = '';
  wrongAddressError = false;
  /** Of several places that match; the shopper means one. */
  addressChoices?: string[];
  isSearching = false;
  /** A field of this view has been used: the keyboard of a phone covers half the screen. */
  isTyping = false;

  foundAreas: IndexedArea[] = [];
  /** Narrows the found areas down. */
  chooseAreaQuery = '';
  pickupAreas: IndexedArea[] = [];
  /** The shopper asked for the pickup branches, which the list shows. */
  isPickupButton = false;
  isOnlyPickupAreas = false;
  /** What the last search found, while it shows. */
  result?: 'noStore' | 'oneStore' | 'multipleStore';
  deliveryWithinDaysTag?: ProductTag;
  /** The area that the shopper is being taken to. */
  chosen?: IndexedArea;
  /** Why what the shopper asked for last can't be done. */
  problem = '';

  /** The text that the found areas belong to. */
  searchedText = '';
  private found = byBranch([]);
  private addressComponents?: AddressComponent[];
  private timeTypes: Record<number, DeliveryTimesType[]> = {};
  private places: Prediction[] = [];
  /** No area has that name, and the shopper was asked whether they mean a longer one. */
  private doubted = '';
  private searches = 0;

  get chooseAreaText() {
    const { language, retailer } = this.config;
    return retailer?.chooseAreaText?.find(({ languageId }) => languageId === language.id);
  }

  get isActiveMobileExpress(): boolean {
    return this.delivery.isOffered;
  }

  constructor() {
    // Who has no area and reads that there is one counts on it, whichever way they close the dialog, unless they have chosen.
    inject(DestroyRef).onDestroy(() => {
      const isFound = this.visibleState === CHOOSE_AREA && !!this.result;
      if (!isFound || this.chosen || this.current.branchAreaId) return;
      if (this.singleArea) void this.chooseArea(this.singleArea);
    });
  }

  async start(locals: ChooseAreaLocals): Promise<void> {
    this.allowClosing = !!locals.allowClosing;
    const preferred = Number(queryOf(this.location.path()).get('retailerId'));
    this.areas.setPreferredRetailerId(preferred || undefined);
    this.chooseAreaMode = await this.areas.getChooseAreaMode(!locals.doNotAllowChooseRetailers);
    if (this.chooseAreaMode === CHOOSE_AREA_MODE.CHOOSE_RETAILER) {
      this.visibleState = CHOOSE_AREA;
      this.show(await this.areas.getAreas());
      return;
    }
    this.pickupAreas = await this.areas.getPickupAreas();
    this.visibleState = TYPE_AREA;
    if (locals.openPickup && this.pickupAreas.length) this.showPickupAreas();
    if (locals.queryAreaName) await this.searchTypedArea(true, locals.queryAreaName);
    else if (locals.areaName) {
      this.area = locals.areaName;
      await this.searchTypedArea(true);
    }
  }

  /** Looks for the typed text, or for that of a link, which comes into the field only when nothing is found. */
  async searchTypedArea(ignoreMultipleAddresses = false, linkText = ''): Promise<void> {
    const text = linkText || this.area.trim();
    const search = ++this.searches;
    this.addressChoices = undefined;
    this.problem = '';
    this.wrongAddressError = !text;
    this.isSearching = !!text;
    if (!text) return;
    const placeId = this.places.find(({ description }) => description === text)?.place_id;
    const options = { isForMobileExpressDelivery: this.isActiveMobileExpress };
    try {
      const answer = await this.areas.filterDeliveryAreas(
        this.chooseAreaMode!,
        text,
        ignoreMultipleAddresses,
        placeId,
        options,
      );
      if (search !== this.searches) return;
      this.searchedText = text;
      if (answer.areas.length) this.showResults(answer.areas, answer.addressComponents);
      else if (linkText) {
        this.area = linkText;
        this.wrongAddressError = true;
      } else await this.guess(text);
    } catch (error) {
      if (search === this.searches) this.explain(error as RequestError);
    }
    if (search === this.searches) this.isSearching = false;
  }

  readonly autoCompleteAreas = async (): Promise<string[]> => {
    if (this.addressChoices) return this.addressChoices;
    const text = this.area.trim();
    if (!text) return [];
    const { names, places } = await this.areas.autoCompleteDeliveryAreasWithFullData(this.chooseAreaMode!, text);
    if (text === this.area.trim()) this.places = places ?? [];
    return names;
  };

  /** The shopper types something else. */
  resetErrors(): void {
    this.giveUpSearch();
    this.wrongAddressError = false;
    this.addressChoices = undefined;
    this.problem = '';
  }

  showTypeAreaState(): void {
    this.result = undefined;
    this.changeVisibleState(TYPE_AREA);
  }

  showPickupAreas(): void {
    this.changeVisibleState(CHOOSE_AREA);
    this.isPickupButton = true;
    this.isOnlyPickupAreas = false;
    this.searchedText = '';
    this.show(this.pickupAreas);
  }

  changeVisibleState(state: ChooseAreaState): void {
    this.giveUpSearch();
    this.chosen = undefined;
    this.visibleState = state;
    this.isTyping = false;
    this.problem = '';
    setTimeout(() => {
      const dialog = document.querySelector<HTMLElement>('qv-dialog-container:has(.choose-area)');
      // The control that had the focus is gone.
      if (!dialog?.contains(document.activeElement)) dialog?.focus();
    });
  }

  /** Those that the filter leaves, the preferred retailer's first. */
  get shownAreas(): IndexedArea[] {
    return this.foundAreas
      .filter(area => this.areas.isAreaMatchTerm(area, this.chooseAreaQuery))
      .sort((a, b) => b.preferredRetailerSort - a.preferredRetailerSort);
  }

  /** The only area to show, if there is no choice. */
  get singleArea(): IndexedArea | undefined {
    return this.foundAreas.length === 1 || this.isBranchNameHidden() ? this.foundAreas[0] : undefined;
  }

  isBranchNameHidden(): boolean {
    const [first] = this.foundAreas;
    const isHidden = this.config.retailer?.settings.isHiddenBranchName;
    return !!isHidden && !!first && first.deliveryTypeId !== DELIVERY_TYPES.PICKUP;
  }

  getBranchLocation(area: IndexedArea): string {
    return this.areas.getAreaAddressText(area);
  }

  isShowDeliveryWithinDaysWarning({ id }: IndexedArea): boolean {
    return !!this.deliveryWithinDaysTag && this.isWithinDaysOnly(id);
  }

  scheduledArea({ branch }: IndexedArea): IndexedArea | undefined {
    return this.found.scheduled.get(branch.id);
  }

  /** The area from which the branch delivers at once, where the retailer offers that. */
  expressArea({ branch }: IndexedArea): IndexedArea | undefined {
    return this.isActiveMobileExpress ? this.found.express.get(branch.id) : undefined;
  }

  /** Leaves the dialog with the area, unless the shopper can't go there, or chooses another one meanwhile. */
  async chooseArea(area: IndexedArea): Promise<'closed' | 'reloading' | undefined> {
    if (this.chosen === area) return undefined;
    this.chosen = area;
    this.problem = '';
    const isFirst = !this.current.branchAreaId;
    const { searchedText: text, addressComponents } = this;
    try {
      const hasExpress = this.found.express.has(area.branch.id);
      const isWanted = () => this.chosen === area && (isFirst || !this.dialog.settle);
      const isReloading = await this.choice.take(area, { text, addressComponents, hasExpress }, isWanted);
      if (isReloading) return 'reloading';
      if (this.chosen !== area) return undefined;
      this.cancel();
      return 'closed';
    } catch {
      if (this.chosen !== area) return undefined;
      this.problem = translate(REFUSED);
      if (isFirst && this.dialog.settle) void this.design.alert(REFUSED);
      this.chosen = undefined;
      return undefined;
    }
  }

  /** Takes an express area once the cart fits it, else the scheduled one of the same branch. */
  async handleExpressDeliverySelection(area: IndexedArea): Promise<void> {
    // Nothing leaves the cart for an area that can't be had.
    this.problem = this.choice.isPossible(area) ? '' : translate(REFUSED);
    if (this.problem || this.chosen === area) return;
    const answer = await askToFit(this.cart, this.design);
    const target = answer?.isConfirmed === false ? this.scheduledArea(area) : area;
    const outcome = target && (await this.chooseArea(target));
    if (outcome) answer?.fit();
    if (outcome !== 'closed') return;
    this.navigation.sideNavIsOpen = false;
    if (!this.state.is('app.home')) void this.state.go('app.home');
  }

  readonly areaNotFoundLog = task(async () => {
    this.problem = '';
    try {
      await this.areas.addAreaNotFoundLog(this.searchedText, this.userEmail);
      this.cancel();
    } catch (error) {
      const { data, status } = error as RequestError;
      this.problem = failureText(data ?? {}, status);
    }
  });

  readonly cancel = (): void => this.dialog.hide();

  /** Offers to look for something else. */
  get retryText(): string {
    if (this.chooseAreaMode === CHOOSE_AREA_MODE.TYPE_GOOGLE_ADDRESS) return translate('Try a different address');
    return translate(this.isZipCodeArea ? 'Try a different zip code' : 'Try a different city');
  }

  /** The shopper has gone on: what is still to be found would take the place of that. */
  private giveUpSearch(): void {
    this.searches++;
    this.isSearching = false;
  }

  private showResults(found: IndexedArea[], addressComponents?: AddressComponent[]): void {
    this.found = byBranch(found);
    const { areas } = this.found;
    this.changeVisibleState(CHOOSE_AREA);
    this.isPickupButton = false;
    this.isOnlyPickupAreas = areas.every(({ deliveryTypeId }) => deliveryTypeId === DELIVERY_TYPES.PICKUP);
    this.result = areas.length === 1 ? 'oneStore' : 'multipleStore';
    this.show(areas, addressComponents);
  }

  private show(areas: IndexedArea[], addressComponents?: AddressComponent[]): void {
    this.foundAreas = areas;
    this.addressComponents = addressComponents;
    this.chooseAreaQuery = '';
    this.timeTypes = {};
    quietly(this.readTimeTypes(areas));
  }

  private async readTimeTypes(areas: IndexedArea[]): Promise<void> {
    const types = await this.areas.getAreasDeliveryTimeTypes(areas);
    if (areas !== this.foundAreas) return;
    this.timeTypes = types;
    if (areas.some(({ id }) => this.isWithinDaysOnly(id))) {
      this.deliveryWithinDaysTag ??= await this.tags.getDeliveryWithinDaysTag();
    }
  }

  private isWithinDaysOnly(areaId: number): boolean {
    return String(this.timeTypes[areaId]) === String(DELIVERY_TIMES_TYPES.DELIVERY_WITHIN_DAYS);
  }

  /** A name that the shopper didn't type to its end is no place without delivery. Who types it once more means it. */
  private async guess(text: string): Promise<void> {
    const { TYPE_AREA: BY_NAME } = CHOOSE_AREA_MODE;
    const isName = this.chooseAreaMode === BY_NAME && text !== this.doubted;
    const { searches } = this;
    const names = isName ? (await this.areas.autoCompleteDeliveryAreasWithFullData(BY_NAME, text)).names : [];
    if (searches !== this.searches) return;
    const others = names.filter(name => name !== text);
    // A single word may be the whole name of another place.
    if (others.length > 1 || (others.length && !text.includes(' '))) {
      this.doubted = text;
      return this.offer(others);
    }
    if (others.length) {
      this.area = others[0];
      return this.searchTypedArea(true);
    }
    this.result = 'noStore';
    this.changeVisibleState(AREA_NOT_FOUND);
  }

  private offer(choices: string[]): void {
    this.area = '';
    this.addressChoices = choices;
    document.getElementById('area')?.focus();
  }

  private explain(error: RequestError): void {
    if (error instanceof Error) console.error(error);
    const { statusCode, data } = error;
    if (statusCode === 400) this.wrongAddressError = true;
    else if (statusCode === 300) {
      const { addresses = [] } = data as { addresses?: { formatted_address: string }[] };
      this.offer(addresses.map(address => address.formatted_address));
    } else {
      this.problem = statusCode
        ? failureText({}, statusCode)
        : translate('Please enable Internet connection and retry');
    }
  }
}
