import { DestroyRef, Injectable, inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { AddressPlace } from '../../areas/address-form/address-place';
import { addressRules, isMapMethod } from '../../areas/address-form/rules';
import { AddressService } from '../../areas/address-service';
import { ChooseAreaDialog } from '../../areas/choose-area-dialog';
import type {
  ChooseFromNumberOfAreas,
  PickedAddress,
} from '../../areas/checkout-pick-specific-area/checkout-pick-specific-area';
import { QvDeliveryAreasService } from '../../areas/delivery-areas';
import { DeliveryMode } from '../../areas/delivery-mode';
import { QvDeliveryTimesService, SlotQuery } from '../../areas/delivery-times';
import { CHOOSE_AREA_MODE, DELIVERY_MODE_TOGGLE, DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../../areas/enums';
import { storeTypedPlace } from '../../areas/typed-place';
import type { AreaTimes, GeocoderResult } from '../../areas/types';
import { Cart } from '../../cart/cart';
import { CART_LINE_TYPES } from '../../cart/enums';
import { type Charge, Fees, feeProductId } from '../../cart/fees';
import { outageText } from '../../frame/api/outage';
import type { RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { FRESH_MS } from '../../frame/when-back';
import { OrderDraft } from '../order-draft';
import { STEPS } from '../step-order';
import { findChosenSlot, hasFreeExpressSlot, isChosenTimeAvailable, keepLaterDays, timesIn } from '../times/slots';
import type { BranchArea, ValidationResult } from '../types';
import { AreaHandOver, HandedArea } from './area-hand-over';
import { AREA_TYPES, addressLine, slotQuery } from './slot-query';
import { SmallestOrder } from './smallest-order';

const NOT_RECOGNISED = "We didn't recognize the address you entered";
const NO_DELIVERY =
  "Sorry, currently we don't deliver to this address, for further inquiries call to customer service.";
const NO_POINT = 'Pickup location is required';

/** The back end's response if another branch delivers to the address. */
interface OtherBranch {
  branchName?: string;
  areas?: HandedArea[];
}

/** Finds the areas and slots for the order, and updates the delivery fee in the cart. */
@Injectable()
export class CheckoutDelivery {
  private readonly addresses = inject(AddressService);
  private readonly areasService = inject(QvDeliveryAreasService);
  private readonly cart = inject(Cart);
  private readonly chooseArea = inject(ChooseAreaDialog);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly destroyRef = inject(DestroyRef);
  private readonly draft = inject(OrderDraft);
  private readonly fees = inject(Fees);
  private readonly handOver = inject(AreaHandOver);
  private readonly mode = inject(DeliveryMode);
  private readonly place = inject(AddressPlace);
  private readonly smallest = inject(SmallestOrder);
  private readonly times = inject(QvDeliveryTimesService);

  /** The area and slots that were loaded when the checkout opened, or when they were last renewed. */
  first?: BranchArea;
  /** The areas that deliver to the address, or the pickup points. Usually empty if there is only one. */
  areas: BranchArea[] = [];
  /** When the current slots were loaded. */
  private foundAt = 0;
  /** Whether `getDeliveryTimes` or `getMoreTimes` is in progress. */
  checkingAddressInProgress = false;

  constructor() {
    this.fees.ofCheckout = this.getCharge;
    this.destroyRef.onDestroy(() => (this.fees.ofCheckout = undefined));
  }

  setAreaAndMode(first?: BranchArea): void {
    this.saveAreasAndRestoreChoice(first);
    this.switchShopMode();
  }

  /**
   * Saves newly loaded areas and slots. An unfinished order keeps its area and slot if the shopper can still choose
   * them.
   */
  private saveAreasAndRestoreChoice(found?: BranchArea): void {
    this.first = found;
    this.foundAt = found ? Date.now() : 0;
    const before = this.draft.timesDetails?.branchArea;
    const areas = found?.area.areas ?? [];
    if (found && before) this.restoreChoice(found, before);
    else if (areas.length > 1) this.setAreas(areas);
  }

  private restoreChoice(found: BranchArea, before: BranchArea): void {
    this.setOrderArea(found, before.defaultSelected);
    const details = this.draft.timesDetails!;
    const same = [...this.areas, found].find(({ area }) => area.id === before.area.id);
    if (same) {
      details.branchArea = same;
      keepLaterDays(before, same);
      const again = findChosenSlot(details, same);
      if (again.deliveryDay) Object.assign(details, again);
    } else if (!this.draft.isDelivery) {
      // The chosen pickup point is gone. Let the shopper choose another, even if only one is left.
      details.branchArea = undefined;
      if (!this.areas.length) this.setAreas([found.area]);
    }
  }

  /** Whether the pickup point is chosen. Also true for deliveries, and if there are no points to choose from. */
  get isPointChosen(): boolean {
    const chosen = this.draft.timesDetails?.branchArea?.area.id;
    return this.draft.isDelivery || !this.areas.length || this.areas.some(({ area }) => area.id === chosen);
  }

  /** The step where the shopper still has to choose a pickup point or a time. Undefined if both are chosen. */
  get stepToRepeat(): string | undefined {
    if (!this.isPointChosen) return STEPS.ADDRESS;
    return isChosenTimeAvailable(this.draft.timesDetails) ? undefined : STEPS.TIMES;
  }

  /** Loads the pickup points again, after that has failed when the checkout opened. */
  async loadPickupPlaces(): Promise<void> {
    this.setAreaAndMode(await this.loadTimes());
  }

  /** If express delivery is available, switches the shop to express or scheduled mode, to match the area. */
  switchShopMode(deliveryTypeId = this.chosen.getBranchArea()?.deliveryTypeId): void {
    if (!this.mode.isOffered || !this.mode.isSupported) return;
    const { EXPRESS_DELIVERY, SCHEDULED_DELIVERY_PICKUP } = DELIVERY_MODE_TOGGLE;
    const isExpress = deliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY;
    this.mode.setMode(isExpress ? EXPRESS_DELIVERY : SCHEDULED_DELIVERY_PICKUP);
  }

  /** Whether the shopper can choose among several areas for a delivery. */
  showDeliveryAreaOptions(): boolean {
    return !this.mode.isOffered && this.draft.isDelivery && this.areas.length > 0;
  }

  setAreas(areas: readonly AreaTimes[] = [], defaultSelected = false): void {
    this.areas = areas.map(area => ({ area, times: timesIn(area), defaultSelected }));
  }

  /** Returns the entry of `areas` for the area in which the shopper is shopping. */
  getAreaByConfigAreaId(): BranchArea | undefined {
    return this.areas.findLast(({ area }) => area.id === this.chosen.branchAreaId);
  }

  setAreaByConfigAreaId(): void {
    if (this.draft.isDelivery && this.chosen.getBranchArea()?.deliveryTypeId === DELIVERY_TYPES.PICKUP) return;
    (this.draft.timesDetails ??= {}).branchArea = this.getAreaByConfigAreaId();
  }

  /**
   * Finds the area and the slots for the order. Returns undefined if the shopper can continue, otherwise the problem.
   * The problem is an empty object if there is nothing more to tell the shopper, for example after an alert.
   */
  async getDeliveryTimes({ externalPlaceId }: { externalPlaceId?: string } = {}): Promise<
    ValidationResult | undefined
  > {
    this.checkingAddressInProgress = true;
    try {
      const asked = this.loadTimes(this.query(externalPlaceId));
      await quietly(asked);
      // Show no messages if the shopper has left the checkout.
      if (this.destroyRef.destroyed) return {};
      const answer = await asked.catch(this.handleSearchFailure);
      if (!answer || !('area' in answer)) return answer;
      if (this.isPointGone(answer)) return { msg: NO_POINT };
      if (!(await this.checkMinimumOrder(this.preselectedArea(answer)))) return {};
      this.setOrderArea(answer);
      if (await this.isBranchNameHidden()) {
        await this.setChosenAreaFromOrder();
        // A failure doesn't matter here, because the current branch delivers to the address anyway.
        await quietly(this.switchToArea(answer.area.areas?.[0] as HandedArea | undefined));
      }
      return undefined;
    } finally {
      this.checkingAddressInProgress = false;
    }
  }

  /** Sends the request of `getDeliveryTimes` early, so that a call soon after this one gets the cached response. */
  preloadDeliveryTimes(): void {
    quietly(this.loadTimes());
  }

  /** Like `getDeliveryTimes`, but without cached responses, so that only slots that are free now are found. */
  refreshDeliveryTimes(): Promise<ValidationResult | undefined> {
    this.times.clearCache();
    return this.getDeliveryTimes();
  }

  /** Calls `renewTimes` if the slots are older than ten minutes. Returns whether there are new ones. */
  async renewOldTimes(isWanted: () => boolean): Promise<boolean> {
    return Date.now() >= this.foundAt + FRESH_MS && (await this.renewTimes(isWanted));
  }

  /**
   * Loads the area and its slots again, without a message if that fails. Returns whether there are new ones. The
   * response is dropped if `isWanted` returns false when it arrives.
   */
  async renewTimes(isWanted: () => boolean): Promise<boolean> {
    const known = () => this.draft.timesDetails?.branchArea ?? this.first;
    const before = known();
    if (!before) return false;
    this.times.clearCache();
    const answer = await quietly(this.loadTimes());
    const isLate = this.destroyRef.destroyed || this.checkingAddressInProgress || known() !== before;
    if (!answer || isLate || !isWanted()) return false;
    this.saveAreasAndRestoreChoice(answer);
    return true;
  }

  /**
   * Loads the slots from `startDate` on. Returns undefined if this method or `getDeliveryTimes` is already in progress.
   */
  async getMoreTimes(startDate: Date): Promise<BranchArea | undefined> {
    if (this.checkingAddressInProgress) return undefined;
    this.checkingAddressInProgress = true;
    try {
      return await this.loadTimes({ ...this.query(), startDate });
    } finally {
      this.checkingAddressInProgress = false;
    }
  }

  /** Updates the fees in the cart to match the chosen area and slot. */
  async addDeliveryProduct(): Promise<void> {
    // Angular may be rendering a screen that shows the cart, so the cart must not change right now.
    await undefined;
    this.fees.correctFees();
  }

  private readonly getCharge = (): Charge | undefined => {
    const { isDelivery, isPickAndGo, timesDetails } = this.draft;
    // A single pickup point needn't be chosen.
    const onlyPoint = isDelivery || this.areas.length ? undefined : this.first;
    const { branchArea = onlyPoint, deliveryTime } = timesDetails ?? {};
    const isPlaceOpen = !isDelivery && !!timesDetails;
    if (!branchArea && !deliveryTime && !isPickAndGo && !isPlaceOpen) {
      // No area or slot is chosen, for example after a reload. A delivery fee that is already in the cart stays.
      // Without one, a delivery costs the fee of the shopper's current area for now.
      const isCharged = this.cart.getLines().some(({ type }) => type === CART_LINE_TYPES.DELIVERY);
      return !isDelivery || isCharged ? undefined : { delivery: this.chosen.getBranchArea()?.deliveryProduct_Id };
    }
    return { delivery: feeProductId(deliveryTime, branchArea?.area), isForStore: isPickAndGo };
  };

  /**
   * Opens the dialog in which the shopper chooses another area or branch. If the back end has found another branch for
   * the address, `answer` is its response.
   */
  async showChooseAreaDialog(answer?: OtherBranch): Promise<void> {
    const { addressDetails: address, isDelivery } = this.draft;
    storeTypedPlace(this.chosen, { area: address?.city, address: address?.text1 });
    let name: string | undefined;
    if (isDelivery) {
      name = (await this.isAreaByAddress())
        ? [address?.text1, address?.city, address?.state, address?.zipCode].filter(Boolean).join(', ')
        : this.findAreaName(answer?.areas?.[0]?.id, address?.city);
    }
    await quietly(this.chooseArea.show({ allowClosing: true, areaName: name, openPickup: !isDelivery }));
    if (this.areas.length) this.setAreaByConfigAreaId();
  }

  /** Makes the order's area the area in which the shopper continues shopping. */
  async setChosenAreaFromOrder(): Promise<void> {
    const { addressDetails, isPickAndGo, timesDetails } = this.draft;
    const area = timesDetails?.branchArea?.area;
    // The area of a pick-and-go order says nothing about where the next order goes.
    if (isPickAndGo || !area || (this.chosen.isChosenArea && this.chosen.branchAreaId === area.id)) return;
    const isTyped = area.deliveryTypeId !== DELIVERY_TYPES.PICKUP;
    const isByAddress = await this.isAreaByAddress();
    const { text1, zipCode, city } = addressDetails ?? {};
    const name = isTyped && !isByAddress ? (area.names?.[0]?.name ?? area.name) : area.name;
    const typed = isByAddress ? [text1, zipCode, city].filter(Boolean).join(', ') : name;
    this.chosen.setAreaOfOrder({ id: area.id, name });
    this.chosen.setIsChosenArea(true);
    storeTypedPlace(this.chosen, { area: isTyped ? typed : undefined });
  }

  /** Whether shoppers find their area by entering their address, instead of the name of the area. */
  private async isAreaByAddress(): Promise<boolean> {
    return (await this.areasService.getChooseAreaMode()) === CHOOSE_AREA_MODE.TYPE_GOOGLE_ADDRESS;
  }

  private loadTimes(query = this.query()): Promise<BranchArea> {
    return this.times.getTimes(AREA_TYPES[this.draft.method!], query);
  }

  private query(placeId?: string): SlotQuery {
    return slotQuery(this.draft, this.cart, this.config, placeId);
  }

  get streetLine(): string | undefined {
    return addressLine(this.draft.addressDetails ?? {}, this.config);
  }

  /** Where the shopper can pick up the order. */
  get pickupPlace(): string {
    // If the points couldn't be loaded again, there may still be several.
    if (this.areas.length || !this.foundAt) return this.draft.timesDetails?.branchArea?.area.name ?? '';
    const { location = '', city = '' } = this.chosen.branch ?? {};
    return location.includes(city) ? location : [location, city].filter(Boolean).join(', ');
  }

  /**
   * Returns whether the cart reaches the area's minimum order total. Shows an alert if it doesn't. Pick-and-go orders
   * have no minimum.
   */
  async checkMinimumOrder(area = this.draft.timesDetails?.branchArea?.area): Promise<boolean> {
    return !area || this.draft.isPickAndGo || this.smallest.checkMinimum(area);
  }

  /** Uses the found area and slots for the order. `isDefault` marks an area that was found without the address. */
  private setOrderArea(answer: BranchArea, isDefault = false): void {
    this.foundAt = Date.now();
    const area = this.preselectedArea(answer);
    this.setAreas(this.areasToOffer(answer), isDefault);
    const chosen = this.areas.find(each => each.area === area) ?? answer;
    (this.draft.timesDetails ??= {}).branchArea = Object.assign(chosen, { defaultSelected: isDefault });
  }

  /** Whether the chosen pickup point is missing from the response. */
  private isPointGone({ area }: BranchArea): boolean {
    const { isDelivery, timesDetails } = this.draft;
    const before = timesDetails?.branchArea?.area.id;
    return !isDelivery && !!before && ![area, ...(area.areas ?? [])].some(({ id }) => id === before);
  }

  /** Returns the areas to choose from. Empty if the response contains only one. */
  private areasToOffer({ area: { areas = [] } }: BranchArea): AreaTimes[] {
    return areas.length > 1 ? this.narrowToModeArea(areas) : [];
  }

  /**
   * Returns the area to preselect. Of the areas to choose from, this is the one in which the shopper is shopping, or
   * else the first.
   */
  private preselectedArea(answer: BranchArea): AreaTimes {
    const areas = this.areasToOffer(answer);
    return areas.findLast(({ id }) => id === this.chosen.branchAreaId) ?? areas[0] ?? answer.area;
  }

  /**
   * Returns the areas from which the shopper can choose. If the shop has an express mode, a delivery gets only one
   * area: usually the shopper's current one, or else one for the current mode.
   */
  private narrowToModeArea(all: AreaTimes[]): AreaTimes[] {
    if (!this.mode.isOffered || !this.draft.isDelivery) return all;
    const isExpress = ({ deliveryTypeId }: AreaTimes) => deliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY;
    // Leave out express areas without a free slot, unless there are no other areas.
    const free = all.filter(area => !isExpress(area) || hasFreeExpressSlot(timesIn(area)));
    const areas = free.length ? free : all;
    const { branchArea, deliveryTime } = this.draft.timesDetails ?? {};
    // An area with scheduled slots may also have an express slot. If the shopper has chosen that slot, the order keeps
    // this area, so that they can still choose one of its scheduled slots instead.
    const isExpressChosen = this.mode.isExpress && deliveryTime?.type === DELIVERY_TIMES_TYPES.EXPRESS_DELIVERY;
    const before = isExpressChosen ? areas.find(({ id }) => id === branchArea?.area.id) : undefined;
    const own = areas.find(({ id }) => id === this.chosen.branchAreaId);
    const isOfMode = (area: AreaTimes) => isExpress(area) === this.mode.isExpress;
    return [before ?? own ?? areas.find(isOfMode) ?? areas[0]];
  }

  private readonly handleSearchFailure = async (
    failure: Partial<RequestError>,
  ): Promise<ValidationResult | undefined> => {
    const { draft } = this;
    const { statusCode, response } = failure;
    if (statusCode === 404) return { msg: draft.isDelivery ? NO_DELIVERY : NO_POINT };
    if (statusCode === 303) return this.switchOrOfferBranch((response ?? {}) as OtherBranch);
    if (statusCode === 300) return this.askWhichAddress((response as { addresses?: GeocoderResult[] })?.addresses);
    if (statusCode === 400) {
      if (draft.timesDetails?.branchArea?.defaultSelected) await this.reloadDefaultArea();
      return { msg: NOT_RECOGNISED };
    }
    // After any other failure, the shopper can continue if an area and its slots are already known. The back end checks
    // the slot again when the order is placed.
    if (failure instanceof Error) console.error(failure);
    if (draft.timesDetails?.branchArea ?? this.first) return undefined;
    return { msg: outageText(statusCode) };
  };

  /** Loads the area and slots again without the address, which the back end doesn't recognise. */
  private async reloadDefaultArea(): Promise<void> {
    const { isDeliveryWithinDaysByTag } = this.config.retailer!;
    const query = { cartId: this.cart.serverCartId, isDeliveryWithinDaysByTag };
    const answer = await quietly(this.loadTimes(query));
    if (answer) this.setOrderArea(answer, true);
  }

  private async switchOrOfferBranch(other: OtherBranch): Promise<ValidationResult | undefined> {
    const isHidden = await this.isBranchNameHidden();
    if (this.destroyRef.destroyed) return {};
    if (isHidden) {
      const area = other.areas?.[0];
      if (area && !this.handOver.isPossible(area)) return { msg: NO_DELIVERY };
      await this.setChosenAreaFromOrder();
      await this.switchToArea(area);
      return undefined;
    }
    const text = translate('Sorry, branch change required, this address could only be delivered from branch');
    const content = `${text} ${other.branchName ?? ''}`;
    const isWanted = await this.design.confirm({ content, ok: 'Switch branch', cancel: 'Cancel' });
    if (isWanted) await this.showChooseAreaDialog(other);
    return {};
  }

  /**
   * Returns a name by which the shopper can find the area: their city if the area has that name, otherwise the area's
   * first name.
   */
  private findAreaName(areaId?: number, city?: string): string | undefined {
    // On a site of several retailers, the area may belong to another one.
    const branches = this.config.multiRetailers.retailers!.flatMap(retailer => retailer.branches);
    const areas = branches.flatMap(branch => branch.areas ?? []);
    const { name, names = [] } = areas.find(({ id }) => id === areaId) ?? {};
    return names.find(each => each.name === city)?.name ?? names[0]?.name ?? name;
  }

  /**
   * Lets the shopper choose among several places that match the address, and finds the slots for the chosen one.
   * Accepts the address as it is if its location is known, or if the retailer doesn't find areas on the map.
   */
  private async askWhichAddress(areas: GeocoderResult[] = []): Promise<ValidationResult | undefined> {
    const details = this.draft.addressDetails;
    const isKnown = !details || details.isSuggestedAddress || (details.lat && details.lng) || details.externalPlaceId;
    if (!isMapMethod(this.config.retailer!) || isKnown || !areas.length) return undefined;
    const load = () =>
      import('../../areas/checkout-pick-specific-area/checkout-pick-specific-area').then(
        m => m.ChooseFromNumberOfAreas,
      );
    const picked = await quietly(
      this.design.dialog<ChooseFromNumberOfAreas, PickedAddress>({ load, inputs: { areas } }),
    );
    if (!picked) return {};
    // The maps service may know no city or zip code. Then keep the typed ones. But if the place is in another city, clear
    // the zip code of the address in the shopper's account.
    const { text1, city = details.city } = picked.address;
    const isOutdated = city !== details.city && details.zipCode === this.place.storedAddress?.zipCode;
    const { zipCode = (isOutdated ? '' : details.zipCode) ?? '' } = picked.address;
    // The maps service may know the street, but not the house or the flat. Then keep the line that the shopper typed.
    const isLessExact = !text1 || countNumbers(text1) < countNumbers(details.text1);
    const chosen = { ...picked.address, city, zipCode, isSuggestedAddress: true };
    Object.assign(details, chosen, isLessExact && { text1: details.text1 });
    // Without this, the address form would take the new values for changes by the shopper, and clear the coordinates.
    this.place.saveBackup();
    return this.getDeliveryTimes({ externalPlaceId: picked.externalPlaceId });
  }

  /**
   * Returns whether the app switches to another branch without asking the shopper. It does so if the retailer hides the
   * names of its branches, and shoppers type their address instead of looking it up by zip code.
   */
  private async isBranchNameHidden(): Promise<boolean> {
    const retailer = this.config.retailer!;
    if (!retailer.settings.isHiddenBranchName) return false;
    const { isEnabled } = await this.addresses.isEnabledAddressSetting().catch(() => ({ isEnabled: false }));
    const { isGMapWithZipCodeProvider, isZipCodeLookup } = addressRules(retailer, isEnabled);
    return !(isEnabled ? isGMapWithZipCodeProvider : isZipCodeLookup);
  }

  /** Moves the shopper to the area, unless they have left the checkout. */
  private async switchToArea(area?: HandedArea): Promise<void> {
    const { text1 = '', city = '' } = this.draft.addressDetails ?? {};
    if (!area || this.destroyRef.destroyed) return;
    const willReload = await this.handOver.moveShopperTo(area, { text1, city });
    // The app is about to reload for the other branch. Never resolves, so that no other step opens until then. It would
    // show the old branch's slots, and choose its area again.
    if (willReload) await new Promise(() => undefined);
  }
}

const countNumbers = (line?: string | null) => line?.match(/\d+/g)?.length ?? 0;
