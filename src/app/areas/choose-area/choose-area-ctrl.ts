import { Location } from '@angular/common';
import { DestroyRef, Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { AreaFinder } from '../area-finder';
import { getAreaAddressText, isAreaMatchTerm } from '../area-text';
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
import { pickFirstPerBranch } from './found-areas';

export const CHOOSE_AREA_STATES = { TYPE_AREA: 1, CHOOSE_AREA: 2, AREA_NOT_FOUND: 3 } as const;
export type ChooseAreaState = (typeof CHOOSE_AREA_STATES)[keyof typeof CHOOSE_AREA_STATES];

/** The options with which the dialog opens. */
export interface ChooseAreaLocals {
  /** Whether the shopper can close the dialog without choosing an area. */
  allowClosing?: boolean;
  /** Whether to ask for a place, even if the retailer's settings say to list the areas of all retailers. */
  doNotAllowChooseRetailers?: boolean;
  /** A text to search for when the dialog opens. */
  areaName?: string | null;
  /** Whether to start with the list of pickup points. */
  openPickup?: boolean;
  /** Like `areaName`, but from a link. It takes precedence over `areaName`. */
  queryAreaName?: string | null;
}

const REFUSED = 'Change branch error';
const { TYPE_AREA, CHOOSE_AREA, AREA_NOT_FOUND } = CHOOSE_AREA_STATES;

/** Searches, lists and chooses areas for both designs of the choose-area dialog. Each dialog has its own instance. */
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
  private readonly finder = inject(AreaFinder);
  private readonly location = inject(Location);
  private readonly navigation = inject(Navigation);
  private readonly state = inject(StateService);
  private readonly tags = inject(QvProductTags);

  readonly isChangeArea = !!this.current.branchAreaName;
  readonly isZipCodeArea = this.current.isZipCodeArea;
  allowClosing = false;
  chooseAreaMode?: ChooseAreaMode;
  /** Undefined while the dialog is loading what it needs for its first view. */
  visibleState?: ChooseAreaState;

  /** The text in the search field. */
  area = '';
  userEmail = '';
  wrongAddressError = false;
  /** The names of places that the shopper may have meant. They can choose one of them. */
  addressChoices?: string[];
  isSearching = false;
  /**
   * Whether an input of this view has had the focus. Phones then use another layout, because their keyboard covers half
   * the screen.
   */
  isTyping = false;

  foundAreas: IndexedArea[] = [];
  /** The text that filters the found areas. */
  chooseAreaQuery = '';
  pickupAreas: IndexedArea[] = [];
  /** Whether the list contains all pickup points, and not the result of a search. */
  isPickupButton = false;
  isOnlyPickupAreas = false;
  /** The result of the last search, as long as it is visible. */
  result?: 'noStore' | 'oneStore' | 'multipleStore';
  deliveryWithinDaysTag?: ProductTag;
  /** The area that the shopper has chosen. The change of area may still be in progress. */
  chosen?: IndexedArea;
  /** The error message for the shopper's last action. */
  problem = '';

  /** The text of the search whose result is visible. */
  searchedText = '';
  private found = pickFirstPerBranch([]);
  private addressComponents?: AddressComponent[];
  private timeTypes: Record<number, DeliveryTimesType[]> = {};
  private places: Prediction[] = [];
  /** The text for which the dialog has last suggested names of areas, because the search found nothing. */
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
    // If a search has found a single area, choose it when the dialog closes, even if the shopper hasn't tapped a
    // button. Don't do this if they have an area already.
    inject(DestroyRef).onDestroy(() => {
      const isFound = this.visibleState === CHOOSE_AREA && !!this.result;
      if (!isFound || this.chosen || this.current.branchAreaId) return;
      if (this.singleArea) void this.chooseArea(this.singleArea);
    });
  }

  async openFirstView(locals: ChooseAreaLocals): Promise<void> {
    this.allowClosing = !!locals.allowClosing;
    const preferred = Number(queryOf(this.location.path()).get('retailerId'));
    this.finder.setPreferredRetailerId(preferred || undefined);
    this.chooseAreaMode = await this.areas.getChooseAreaMode(!locals.doNotAllowChooseRetailers);
    if (this.chooseAreaMode === CHOOSE_AREA_MODE.CHOOSE_RETAILER) {
      this.visibleState = CHOOSE_AREA;
      this.show(await this.finder.getAreas());
      return;
    }
    this.pickupAreas = await this.finder.getPickupAreas();
    this.visibleState = TYPE_AREA;
    if (locals.openPickup && this.pickupAreas.length) this.showPickupAreas();
    if (locals.queryAreaName) await this.searchTypedArea(true, locals.queryAreaName);
    else if (locals.areaName) {
      this.area = locals.areaName;
      await this.searchTypedArea(true);
    }
  }

  /** Searches for the typed text, or for `linkText`, which is put into the search field only if nothing is found. */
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
      const answer = await this.finder.filterDeliveryAreas(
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
      } else await this.handleNoResult(text);
    } catch (error) {
      if (search === this.searches) this.showError(error as RequestError);
    }
    if (search === this.searches) this.isSearching = false;
  }

  readonly autoCompleteAreas = async (): Promise<string[]> => {
    if (this.addressChoices) return this.addressChoices;
    const text = this.area.trim();
    if (!text) return [];
    const { names, places } = await this.finder.autoCompleteDeliveryAreasWithFullData(this.chooseAreaMode!, text);
    if (text === this.area.trim()) this.places = places ?? [];
    return names;
  };

  /** Cancels the search and clears its errors, because the shopper is changing the text. */
  resetErrors(): void {
    this.cancelSearch();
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
    this.cancelSearch();
    this.chosen = undefined;
    this.visibleState = state;
    this.isTyping = false;
    this.problem = '';
    setTimeout(() => {
      const dialog = document.querySelector<HTMLElement>('qv-dialog-container:has(.choose-area)');
      // If the focused element was part of the previous view, it is gone, so focus the dialog.
      if (!dialog?.contains(document.activeElement)) dialog?.focus();
    });
  }

  /** The found areas that match the filter. Those of the preferred retailer come first. */
  get shownAreas(): IndexedArea[] {
    return this.foundAreas
      .filter(area => isAreaMatchTerm(area, this.chooseAreaQuery))
      .sort((a, b) => b.preferredRetailerSort - a.preferredRetailerSort);
  }

  /**
   * The found area if there is only one. If the retailer hides the names of its branches, the first of several delivery
   * areas, because the shopper couldn't tell them apart. On a site of several retailers, the current retailer's areas
   * come first, because the shopper would lose their login and cart in another retailer's shop.
   */
  get singleArea(): IndexedArea | undefined {
    const { config, foundAreas } = this;
    if (foundAreas.length > 1 && !this.isBranchNameHidden()) return undefined;
    return foundAreas.find(({ retailer }) => retailer.id === config.retailerId) ?? foundAreas[0];
  }

  isBranchNameHidden(): boolean {
    // The list of all retailers' areas isn't the result of a search, so the shopper has to choose from it.
    if (this.chooseAreaMode === CHOOSE_AREA_MODE.CHOOSE_RETAILER) return false;
    const [first] = this.foundAreas;
    const isHidden = this.config.retailer?.settings.isHiddenBranchName;
    return !!isHidden && !!first && first.deliveryTypeId !== DELIVERY_TYPES.PICKUP;
  }

  getBranchLocation(area: IndexedArea): string {
    return getAreaAddressText(area);
  }

  isShowDeliveryWithinDaysWarning({ id }: IndexedArea): boolean {
    return !!this.deliveryWithinDaysTag && this.isWithinDaysOnly(id);
  }

  scheduledArea({ branch }: IndexedArea): IndexedArea | undefined {
    return this.found.scheduled.get(branch.id);
  }

  /** Returns the branch's area for express delivery, if it is available now and the retailer offers it. */
  expressArea({ branch }: IndexedArea): IndexedArea | undefined {
    return this.isActiveMobileExpress ? this.found.express.get(branch.id) : undefined;
  }

  /**
   * Moves the shopper to the area. Returns "closed" if this has closed the dialog, and "reloading" if the app is about
   * to reload. Otherwise returns undefined, for example if the shopper has chosen another area meanwhile.
   */
  async chooseArea(area: IndexedArea): Promise<'closed' | 'reloading' | undefined> {
    if (this.chosen === area) return undefined;
    this.chosen = area;
    this.problem = '';
    const isFirst = !this.current.branchAreaId;
    const { searchedText: text, addressComponents } = this;
    try {
      const hasExpress = this.found.express.has(area.branch.id);
      const isWanted = () => this.chosen === area && (isFirst || !this.dialog.settle);
      const isReloading = await this.choice.switchToArea(area, { text, addressComponents, hasExpress }, isWanted);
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

  /**
   * Chooses an express area. If express delivery doesn't accept the cart, and the shopper doesn't want to change it,
   * chooses the branch's scheduled area instead.
   */
  async handleExpressDeliverySelection(area: IndexedArea): Promise<void> {
    // If the area isn't available, don't ask the shopper to remove products for it.
    this.problem = this.choice.isAvailable(area) ? '' : translate(REFUSED);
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
      await this.finder.addAreaNotFoundLog(this.searchedText, this.userEmail);
      this.cancel();
    } catch (error) {
      const { data, status } = error as RequestError;
      this.problem = failureText(data ?? {}, status);
    }
  });

  readonly cancel = (): void => this.dialog.hide();

  /** The text of the button that starts another search. */
  get retryText(): string {
    if (this.chooseAreaMode === CHOOSE_AREA_MODE.TYPE_GOOGLE_ADDRESS) return translate('Try a different address');
    return translate(this.isZipCodeArea ? 'Try a different zip code' : 'Try a different city');
  }

  /** Cancels the search, so that a late response doesn't replace what the shopper has done since. */
  private cancelSearch(): void {
    this.searches++;
    this.isSearching = false;
  }

  private showResults(found: IndexedArea[], addressComponents?: AddressComponent[]): void {
    this.found = pickFirstPerBranch(found);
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
    quietly(this.loadTimeTypes(areas));
  }

  private async loadTimeTypes(areas: IndexedArea[]): Promise<void> {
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

  /**
   * Called when a search has found no area. The shopper may have typed only a part of its name, so the dialog usually
   * suggests the names that contain the text. If there are none, or if the shopper searches for the same text again, it
   * says that the area isn't served.
   */
  private async handleNoResult(text: string): Promise<void> {
    const { TYPE_AREA: BY_NAME } = CHOOSE_AREA_MODE;
    const isName = this.chooseAreaMode === BY_NAME && text !== this.doubted;
    const { searches } = this;
    const names = isName ? (await this.finder.autoCompleteDeliveryAreasWithFullData(BY_NAME, text)).names : [];
    if (searches !== this.searches) return;
    const others = names.filter(name => name !== text);
    // Don't replace a single word by a longer name without asking. It may be the whole name of another place.
    if (others.length > 1 || (others.length && !text.includes(' '))) {
      this.doubted = text;
      return this.offerChoices(others);
    }
    if (others.length) {
      this.area = others[0];
      return this.searchTypedArea(true);
    }
    this.result = 'noStore';
    this.changeVisibleState(AREA_NOT_FOUND);
  }

  private offerChoices(choices: string[]): void {
    this.area = '';
    this.addressChoices = choices;
    document.getElementById('area')?.focus();
  }

  private showError(error: RequestError): void {
    if (error instanceof Error) console.error(error);
    const { statusCode, data } = error;
    if (statusCode === 400) this.wrongAddressError = true;
    else if (statusCode === 300) {
      const { addresses = [] } = data as { addresses?: { formatted_address: string }[] };
      this.offerChoices(addresses.map(address => address.formatted_address));
    } else {
      this.problem = statusCode
        ? failureText({}, statusCode)
        : translate('Please enable Internet connection and retry');
    }
  }
}
