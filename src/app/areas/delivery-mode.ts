import { Injectable, inject } from '@angular/core';
import { onDevice } from '../frame/kept';
import { ChosenArea, isStoredAreaChosen, storedAreaId } from './chosen-area';
import { PermanentFilters } from '../product/permanent-filters';
import { Config } from '../frame/config/config';
import type { ByLanguage } from '../frame/config/settings';
import type { Area } from '../frame/config/types';
import { Events } from '../frame/events';
import { tryParseJson } from '../frame/json';
import { quietly } from '../frame/quietly';
import { PRODUCT_TAG_ID } from '../product/enums';
import { DELIVERY_MODE_TOGGLE, DeliveryModeToggle } from './enums';

const { SCHEDULED_DELIVERY_PICKUP: SCHEDULED, EXPRESS_DELIVERY: EXPRESS } = DELIVERY_MODE_TOGGLE;
const MODE_KEY = 'zentaroModeToggle';
const SUPPORTED_KEY = 'zentaroAreaSupportedExpressDelivery';
/** An area for express delivery, and the one that the shopper has left for it. */
const LEFT_KEY = 'zentaroAreaLeftForExpress';

/** What the retailer sets for the two ways to deliver. */
interface ModeSetting {
  isActive?: boolean;
  /** The way for those who haven't chosen. */
  deliveryModeToggle?: DeliveryModeToggle;
  scheduledDelivery?: { text?: ByLanguage };
  expressDelivery?: { icon?: string; text?: ByLanguage };
}

/** The areas between which the mode switches, and whether express delivery can be had now, if that is known. */
interface Found {
  scheduled: Area | null;
  express: Area | null;
  isExpressSupported?: boolean;
}

/** Scheduled or express delivery, as the shopper chose. In express mode the whole shop shows what that brings. */
@Injectable({ providedIn: 'root' })
export class DeliveryMode {
  private readonly area = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly filters = inject(PermanentFilters);
  /** What was chosen here counts until another tab stores something else: nothing may be stored for a linked branch. */
  private chosen?: { mode: DeliveryModeToggle; stored: string | null };
  /** Of a linked branch: it says nothing of the shopper's own. */
  private isSupportedThere?: boolean;
  /** The shopper chose before that mode's area was known. They are taken there once it is. */
  isAreaDue = false;

  constructor() {
    addEventListener('storage', ({ key, newValue }) => {
      if (key === MODE_KEY && newValue) this.filter();
    });
    // The next shopper has no filters yet.
    inject(Events).on('session.forgotten', () => this.filter());
  }

  get setting(): ModeSetting {
    return tryParseJson<ModeSetting>(this.config.retailer?.settings.mobileExpressDelivery, {});
  }

  /** The retailer has express delivery. */
  get isOffered(): boolean {
    return this.setting.isActive === true;
  }

  /** It can be had in the shopper's area now. Unknown until the area's slots are. */
  get isSupported(): boolean | undefined {
    if (this.area.isQueryBranch) return this.isSupportedThere;
    const stored = onDevice.getItem(SUPPORTED_KEY);
    return stored === null ? undefined : stored === 'true';
  }

  set isSupported(isSupported: boolean) {
    this.isSupportedThere = isSupported;
    this.area.setLocalStorageItem(SUPPORTED_KEY, String(isSupported));
  }

  /** None where there is no choice or nobody has made it. */
  get mode(): DeliveryModeToggle | undefined {
    return this.isOffered ? this.kept : undefined;
  }

  get isExpress(): boolean {
    return this.mode === EXPRESS;
  }

  /** The shop shows what express delivery brings, perhaps since yesterday: whether there is any has to be asked. */
  get mayBeOver(): boolean {
    return this.kept === EXPRESS;
  }

  /** Takes the shopper to the area of that mode as well. */
  choose(mode: DeliveryModeToggle): void {
    this.follow(mode);
    const area = this.areaOf(mode);
    this.isAreaDue = !area;
    this.goTo(area);
  }

  /** The same for a shopper whose area is chosen already. */
  follow(mode: DeliveryModeToggle): void {
    this.area.setLocalStorageItem(MODE_KEY, mode);
    this.chosen = { mode, stored: onDevice.getItem(MODE_KEY) };
    this.isAreaDue = false;
    this.filter();
  }

  /** The mode in which the shop opens. */
  start(): void {
    if (!this.isOffered || this.isSupported === false) return;
    const isFiltered = this.filters.hasProductTagFilter(PRODUCT_TAG_ID.EXPRESS_DELIVERY);
    if (!isFiltered && (this.mode ?? this.setting.deliveryModeToggle) !== EXPRESS) return;
    this.follow(EXPRESS);
    // The areas may have been found on another screen, before the mode was.
    if (isStoredAreaChosen()) this.goTo(this.areaOf(EXPRESS));
  }

  /** Keeps the areas that were found. Who wanted express delivery that can't be had any more gets a scheduled one. */
  found({ scheduled, express, isExpressSupported }: Found): void {
    const { branch } = this.area;
    if (isExpressSupported !== undefined) this.isSupported = isExpressSupported;
    if (branch)
      Object.assign(branch, { foundScheduledDeliveryOrPickupArea: scheduled, foundExpressDeliveryArea: express });
    const isOver = this.mayBeOver && (!this.isOffered || isExpressSupported === false);
    if (isOver) this.follow(SCHEDULED);
    if (!branch || !(this.isOffered || isOver) || !isStoredAreaChosen()) return;
    const area = this.areaOf(this.mode ?? SCHEDULED);
    const isStored = area?.id === storedAreaId();
    if (isOver || this.isExpress || isStored || this.isAreaDue) this.goTo(area);
    if (area) this.isAreaDue = false;
  }

  private get kept(): DeliveryModeToggle | undefined {
    const stored = onDevice.getItem(MODE_KEY);
    if (this.chosen?.stored === stored) return this.chosen.mode;
    return (Number(stored) || undefined) as DeliveryModeToggle | undefined;
  }

  /** The mode's products are all that the shop shows: other filters of the whole shop go. */
  private filter(): void {
    const tags = this.kept === EXPRESS ? [PRODUCT_TAG_ID.EXPRESS_DELIVERY] : [];
    // A link changes nothing of the shopper's own.
    quietly(this.area.isQueryBranch ? this.filters.showOnly(tags) : this.filters.addProductTagsFilters(tags, true));
  }

  private areaOf(mode: DeliveryModeToggle): Area | null | undefined {
    const { foundExpressDeliveryArea, foundScheduledDeliveryOrPickupArea } = this.area.branch ?? {};
    return mode === EXPRESS ? foundExpressDeliveryArea : foundScheduledDeliveryOrPickupArea;
  }

  /** Where the shopper goes back to from express delivery. */
  get leftAreaId(): number | undefined {
    const [express, left] = (onDevice.getItem(LEFT_KEY) ?? '').split(' ').map(Number);
    return express === storedAreaId() ? left : undefined;
  }

  private goTo(area?: Area | null): void {
    if (!area) return;
    const own = this.areaOf(SCHEDULED)?.id;
    if (own !== area.id && own === storedAreaId()) this.area.setLocalStorageItem(LEFT_KEY, `${area.id} ${own}`);
    this.area.setBranchArea(area.id, area.name, true);
  }
}
