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
import { keepTypedPlace } from '../../areas/typed-place';
import type { AreaTimes, GeocoderResult } from '../../areas/types';
import { Cart } from '../../cart/cart';
import { CART_LINE_TYPES } from '../../cart/enums';
import { type Charge, Fees, feeOf } from '../../cart/fees';
import { whatFailed } from '../../frame/api/outage';
import type { RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { FRESH_MS } from '../../frame/when-back';
import { OrderDraft } from '../order-draft';
import { STEPS } from '../step-order';
import { findAgain, hasExpress, hasTime, keepLaterDays } from '../times/slots';
import type { BranchArea, ValidationResult } from '../types';
import { AreaHandOver, HandedArea } from './area-hand-over';
import { AREA_TYPES, addressLine, slotQuery } from './slot-query';
import { SmallestOrder } from './smallest-order';

const NOT_RECOGNISED = "We didn't recognize the address you entered";
const NO_DELIVERY =
  "Sorry, currently we don't deliver to this address, for further inquiries call to customer service.";
const NO_POINT = 'Pickup location is required';

/** Another branch delivers to the address. */
interface OtherBranch {
  branchName?: string;
  areas?: HandedArea[];
}

/** Which area brings the order, when it can, and what that costs. */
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

  /** The area and slots with which the checkout began. */
  first?: BranchArea;
  /** The areas to choose from, when the address lies in several; else none. */
  areas: BranchArea[] = [];
  /** When the slots were found that are known. */
  private foundAt = 0;
  /** The areas of the address are being looked for. */
  checkingAddressInProgress = false;

  constructor() {
    this.fees.ofCheckout = this.charge;
    this.destroyRef.onDestroy(() => (this.fees.ofCheckout = undefined));
  }

  beginWith(first?: BranchArea): void {
    this.take(first);
    this.followMode();
  }

  /** An unfinished order keeps its area, with the slots that are free now. */
  private take(found?: BranchArea): void {
    this.first = found;
    this.foundAt = found ? Date.now() : 0;
    const before = this.draft.timesDetails?.branchArea;
    const areas = found?.area.areas ?? [];
    if (found && before) this.renew(found, before);
    else if (areas.length > 1) this.setAreas(areas);
  }

  private renew(found: BranchArea, before: BranchArea): void {
    this.apply(found, before.defaultSelected);
    const details = this.draft.timesDetails!;
    const same = [...this.areas, found].find(({ area }) => area.id === before.area.id);
    if (same) {
      details.branchArea = same;
      keepLaterDays(before, same);
      const again = findAgain(details, same);
      if (again.deliveryDay) Object.assign(details, again);
    } else if (!this.draft.isDelivery) {
      // Only the shopper knows at which other place to pick it up, though there may be only one left.
      details.branchArea = undefined;
      if (!this.areas.length) this.setAreas([found.area]);
    }
  }

  /** Where to pick the order up, as far as there is a choice. */
  get isPointChosen(): boolean {
    const chosen = this.draft.timesDetails?.branchArea?.area.id;
    return this.draft.isDelivery || !this.areas.length || this.areas.some(({ area }) => area.id === chosen);
  }

  /** The step that asks again for what was chosen and isn't there any more. */
  get stepToRepeat(): string | undefined {
    if (!this.isPointChosen) return STEPS.ADDRESS;
    return hasTime(this.draft.timesDetails) ? undefined : STEPS.TIMES;
  }

  /** For a pickup that began without its places. */
  async findPoints(): Promise<void> {
    this.beginWith(await this.ask());
  }

  /** Where express delivery can be had, the whole shop follows the area's way to deliver. */
  followMode(deliveryTypeId = this.chosen.getBranchArea()?.deliveryTypeId): void {
    if (!this.mode.isOffered || !this.mode.isSupported) return;
    const { EXPRESS_DELIVERY, SCHEDULED_DELIVERY_PICKUP } = DELIVERY_MODE_TOGGLE;
    const isExpress = deliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY;
    this.mode.follow(isExpress ? EXPRESS_DELIVERY : SCHEDULED_DELIVERY_PICKUP);
  }

  /** The shopper may choose among several areas. */
  showDeliveryAreaOptions(): boolean {
    return !this.mode.isOffered && this.draft.isDelivery && this.areas.length > 0;
  }

  setAreas(areas: readonly AreaTimes[] = [], defaultSelected = false): void {
    this.areas = areas.map(area => ({ area, times: timesIn(area), defaultSelected }));
  }

  /** The shopper's own area among them. */
  getAreaByConfigAreaId(): BranchArea | undefined {
    return this.areas.findLast(({ area }) => area.id === this.chosen.branchAreaId);
  }

  setAreaByConfigAreaId(): void {
    if (this.draft.isDelivery && this.chosen.getBranchArea()?.deliveryTypeId === DELIVERY_TYPES.PICKUP) return;
    (this.draft.timesDetails ??= {}).branchArea = this.getAreaByConfigAreaId();
  }

  /**
   * Finds the area and the slots for the address. Answers nothing when it can be delivered to, or why the shopper can't
   * go on; what has been told then is an empty record.
   */
  async getDeliveryTimes({ externalPlaceId }: { externalPlaceId?: string } = {}): Promise<
    ValidationResult | undefined
  > {
    this.checkingAddressInProgress = true;
    try {
      const asked = this.ask(this.query(externalPlaceId));
      await quietly(asked);
      // Who has left the checkout is told nothing.
      if (this.destroyRef.destroyed) return {};
      const answer = await asked.catch(this.explain);
      if (!answer || !('area' in answer)) return answer;
      if (this.isPointGone(answer)) return { msg: NO_POINT };
      if (!(await this.isWorthIt(this.taken(answer)))) return {};
      this.apply(answer);
      if (await this.isBranchHidden()) {
        await this.keepArea();
        // This branch delivers there, whether or not that can be noted now.
        await quietly(this.pass(answer.area.areas?.[0] as HandedArea | undefined));
      }
      return undefined;
    } finally {
      this.checkingAddressInProgress = false;
    }
  }

  /** Asks already what `getDeliveryTimes` is about to ask. */
  prepare(): void {
    quietly(this.ask());
  }

  /** The same with the slots that are free at this moment. */
  getFreshTimes(): Promise<ValidationResult | undefined> {
    this.times.forget();
    return this.getDeliveryTimes();
  }

  /** Asks again for slots that are no longer fresh, in silence. Answers whether there are new ones. */
  async renewOld(isWanted: () => boolean): Promise<boolean> {
    return Date.now() >= this.foundAt + FRESH_MS && (await this.renewTimes(isWanted));
  }

  /** The same for all slots. */
  async renewTimes(isWanted: () => boolean): Promise<boolean> {
    const known = () => this.draft.timesDetails?.branchArea ?? this.first;
    const before = known();
    if (!before) return false;
    this.times.forget();
    const answer = await quietly(this.ask());
    const isLate = this.destroyRef.destroyed || this.checkingAddressInProgress || known() !== before;
    if (!answer || isLate || !isWanted()) return false;
    this.take(answer);
    return true;
  }

  /** The slots from a day on, in addition to those that are known. Nothing while the address is being checked. */
  async getMoreTimes(startDate: Date): Promise<BranchArea | undefined> {
    if (this.checkingAddressInProgress) return undefined;
    this.checkingAddressInProgress = true;
    try {
      return await this.ask({ ...this.query(), startDate });
    } finally {
      this.checkingAddressInProgress = false;
    }
  }

  /** The cart charges for the order's way to the shopper, as far as that is known. */
  async addDeliveryProduct(): Promise<void> {
    // Not while a screen is being drawn that shows the cart.
    await undefined;
    this.fees.putRight();
  }

  private readonly charge = (): Charge | undefined => {
    const { isDelivery, isPickAndGo, timesDetails } = this.draft;
    const { branchArea, deliveryTime } = timesDetails ?? {};
    const isPlaceOpen = !isDelivery && !!timesDetails;
    if (!branchArea && !deliveryTime && !isPickAndGo && !isPlaceOpen) {
      // A reload has forgotten the slot, which doesn't make the delivery free. Else it costs what the area does until then.
      const isCharged = this.cart.getLines().some(({ type }) => type === CART_LINE_TYPES.DELIVERY);
      return !isDelivery || isCharged ? undefined : { delivery: this.chosen.getBranchArea()?.deliveryProduct_Id };
    }
    return { delivery: feeOf(deliveryTime, branchArea?.area), isForStore: isPickAndGo };
  };

  /** Lets the shopper choose another branch or area; `answer` is where the address could be delivered from. */
  async showChooseAreaDialog(answer?: OtherBranch): Promise<void> {
    const { addressDetails: address, isDelivery } = this.draft;
    keepTypedPlace(this.chosen, { area: address?.city, address: address?.text1 });
    let name: string | undefined;
    if (isDelivery) {
      name = (await this.isAreaByAddress())
        ? [address?.text1, address?.city, address?.state, address?.zipCode].filter(Boolean).join(', ')
        : this.nameOf(answer?.areas?.[0]?.id, address?.city);
    }
    await quietly(this.chooseArea.show({ allowClosing: true, areaName: name, openPickup: !isDelivery }));
    if (this.areas.length) this.setAreaByConfigAreaId();
  }

  /** Makes the order's area the one in which the shopper goes on shopping. */
  async keepArea(): Promise<void> {
    const { addressDetails, isPickAndGo, timesDetails } = this.draft;
    const area = timesDetails?.branchArea?.area;
    // What is packed in the store says nothing of where the next order goes.
    if (isPickAndGo || !area || (this.chosen.isChosenArea && this.chosen.branchAreaId === area.id)) return;
    const isTyped = area.deliveryTypeId !== DELIVERY_TYPES.PICKUP;
    const isByAddress = await this.isAreaByAddress();
    const { text1, zipCode, city } = addressDetails ?? {};
    const name = isTyped && !isByAddress ? (area.names?.[0]?.name ?? area.name) : area.name;
    const typed = isByAddress ? [text1, zipCode, city].filter(Boolean).join(', ') : name;
    this.chosen.setBranchArea(area.id, name);
    this.chosen.setIsChosenArea(true);
    keepTypedPlace(this.chosen, { area: isTyped ? typed : undefined });
  }

  /** Shoppers find their area by their whole address, not by its name. */
  private async isAreaByAddress(): Promise<boolean> {
    return (await this.areasService.getChooseAreaMode()) === CHOOSE_AREA_MODE.TYPE_GOOGLE_ADDRESS;
  }

  private ask(query = this.query()): Promise<BranchArea> {
    return this.times.getTimes(AREA_TYPES[this.draft.method!], query);
  }

  /** Those of the order's own address. */
  private query(placeId?: string): SlotQuery {
    return slotQuery(this.draft, this.cart, this.config, placeId);
  }

  get line(): string | undefined {
    return addressLine(this.draft.addressDetails ?? {}, this.config);
  }

  /** The cart is worth its delivery, also after it has changed; the shopper is told when it isn't. */
  async isWorthIt(area = this.draft.timesDetails?.branchArea?.area): Promise<boolean> {
    return !area || this.draft.isPickAndGo || this.smallest.isReached(area);
  }

  /** Keeps the area and its slots. By default it is one that was found without the address. */
  private apply(answer: BranchArea, isDefault = false): void {
    this.foundAt = Date.now();
    const area = this.taken(answer);
    this.setAreas(this.offered(answer), isDefault);
    const chosen = this.areas.find(each => each.area === area) ?? answer;
    (this.draft.timesDetails ??= {}).branchArea = Object.assign(chosen, { defaultSelected: isDefault });
  }

  /** The place where the order was to be picked up is closed. */
  private isPointGone({ area }: BranchArea): boolean {
    const { isDelivery, timesDetails } = this.draft;
    const before = timesDetails?.branchArea?.area.id;
    return !isDelivery && !!before && ![area, ...(area.areas ?? [])].some(({ id }) => id === before);
  }

  /** The areas that the shopper may choose from, if there is more than one. */
  private offered({ area: { areas = [] } }: BranchArea): AreaTimes[] {
    return areas.length > 1 ? this.fitting(areas) : [];
  }

  /** The one of them that brings the order until the shopper chooses another: the own one, if it is there. */
  private taken(answer: BranchArea): AreaTimes {
    const areas = this.offered(answer);
    return areas.findLast(({ id }) => id === this.chosen.branchAreaId) ?? areas[0] ?? answer.area;
  }

  /**
   * Where the shop is in one of two modes, the area that delivers follows from that: the shopper's own, else one of the mode.
   * Express delivery that is full gives way to a scheduled one.
   */
  private fitting(all: AreaTimes[]): AreaTimes[] {
    if (!this.mode.isOffered || !this.draft.isDelivery) return all;
    const isExpress = ({ deliveryTypeId }: AreaTimes) => deliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY;
    const free = all.filter(area => !isExpress(area) || hasExpress(timesIn(area)));
    const areas = free.length ? free : all;
    const { branchArea, deliveryTime } = this.draft.timesDetails ?? {};
    // Who chose express delivery before an area's days may still take one of these.
    const isExpressChosen = this.mode.isExpress && deliveryTime?.type === DELIVERY_TIMES_TYPES.EXPRESS_DELIVERY;
    const before = isExpressChosen ? areas.find(({ id }) => id === branchArea?.area.id) : undefined;
    const own = areas.find(({ id }) => id === this.chosen.branchAreaId);
    const isOfMode = (area: AreaTimes) => isExpress(area) === this.mode.isExpress;
    return [before ?? own ?? areas.find(isOfMode) ?? areas[0]];
  }

  private readonly explain = async (failure: Partial<RequestError>): Promise<ValidationResult | undefined> => {
    const { draft } = this;
    const { statusCode, response } = failure;
    if (statusCode === 404) return { msg: draft.isDelivery ? NO_DELIVERY : NO_POINT };
    if (statusCode === 303) return this.offerBranch((response ?? {}) as OtherBranch);
    if (statusCode === 300) return this.askWhich((response as { addresses?: GeocoderResult[] })?.addresses);
    if (statusCode === 400) {
      if (draft.timesDetails?.branchArea?.defaultSelected) await this.renewDefault();
      return { msg: NOT_RECOGNISED };
    }
    // The area and slots known so far may do: the back end checks them again when the order is placed.
    if (failure instanceof Error) console.error(failure);
    if (draft.timesDetails?.branchArea ?? this.first) return undefined;
    return { msg: whatFailed(statusCode) };
  };

  /** The slots of the area that was taken without the address. */
  private async renewDefault(): Promise<void> {
    const { isDeliveryWithinDaysByTag } = this.config.retailer!;
    const query = { cartId: this.cart.serverCartId, isDeliveryWithinDaysByTag };
    const answer = await quietly(this.ask(query));
    if (answer) this.apply(answer, true);
  }

  private async offerBranch(other: OtherBranch): Promise<ValidationResult | undefined> {
    const isHidden = await this.isBranchHidden();
    if (this.destroyRef.destroyed) return {};
    if (isHidden) {
      await this.keepArea();
      await this.pass(other.areas?.[0]);
      return undefined;
    }
    const text = translate('Sorry, branch change required, this address could only be delivered from branch');
    const content = `${text} ${other.branchName ?? ''}`;
    const isWanted = await this.design.confirm({ content, ok: 'Switch branch', cancel: 'Cancel' });
    if (isWanted) await this.showChooseAreaDialog(other);
    return {};
  }

  /** By what an area of any branch is found: the city, if it knows that. */
  private nameOf(areaId?: number, city?: string): string | undefined {
    const areas = this.config.retailer!.branches.flatMap(branch => branch.areas ?? []);
    const { name, names = [] } = areas.find(({ id }) => id === areaId) ?? {};
    return names.find(each => each.name === city)?.name ?? names[0]?.name ?? name;
  }

  /** Several places bear that address. */
  private async askWhich(areas: GeocoderResult[] = []): Promise<ValidationResult | undefined> {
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
    Object.assign(details, picked.address, { isSuggestedAddress: true });
    // Until the shopper types another.
    this.place.backup();
    return this.getDeliveryTimes({ externalPlaceId: picked.externalPlaceId });
  }

  /**
   * Shoppers don't hear of branches: the one that delivers to the address takes over by itself. Also asked where the
   * address step, whose form knows its own rules, was never open.
   */
  private async isBranchHidden(): Promise<boolean> {
    const retailer = this.config.retailer!;
    if (!retailer.settings.isHiddenBranchName) return false;
    const { isEnabled } = await this.addresses.isEnabledAddressSetting().catch(() => ({ isEnabled: false }));
    const { isGMapWithZipCodeProvider, isZipCodeLookup } = addressRules(retailer, isEnabled);
    return !(isEnabled ? isGMapWithZipCodeProvider : isZipCodeLookup);
  }

  /** Not for who has left the checkout meanwhile. */
  private async pass(area?: HandedArea): Promise<void> {
    const { text1 = '', city = '' } = this.draft.addressDetails ?? {};
    if (area && !this.destroyRef.destroyed) await this.handOver.pass(area, { text1, city });
  }
}

/** A listed area has its slots by another name. */
const timesIn = ({ times, timesObject }: AreaTimes) => times ?? timesObject?.times;
