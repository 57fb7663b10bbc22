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
export const MODE_KEY = 'zentaroModeToggle';
const SUPPORTED_KEY = 'zentaroAreaSupportedExpressDelivery';
/** Storage key of two area ids: the express area, and the area where the shopper was before express delivery. */
const LEFT_KEY = 'zentaroAreaLeftForExpress';

/** The retailer's settings for scheduled and express delivery. */
interface ModeSetting {
  isActive?: boolean;
  /** The mode for shoppers who haven't chosen one. */
  deliveryModeToggle?: DeliveryModeToggle;
  scheduledDelivery?: { text?: ByLanguage };
  expressDelivery?: { icon?: string; text?: ByLanguage };
}

interface Found {
  scheduled: Area | null;
  express: Area | null;
  isExpressSupported?: boolean;
}

/** The shopper's choice of scheduled or express delivery. In express mode, the shop shows only express products. */
@Injectable({ providedIn: 'root' })
export class DeliveryMode {
  private readonly area = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly filters = inject(PermanentFilters);
  /**
   * The mode that the shopper chose in this tab, and the value that the device stored at that time. If the stored value
   * has changed since, for example in another tab, it replaces this choice.
   */
  private chosen?: { mode: DeliveryModeToggle; stored: string | null };
  /**
   * Whether express delivery was found in a branch that the shopper only visits, as described at
   * `ChosenArea.isQueryBranch`. For their own branch, the device stores this.
   */
  private isSupportedThere?: boolean;
  /**
   * Whether the shopper has chosen scheduled or express delivery, but the app hasn't found the area for it yet. They
   * move to the area as soon as it is found.
   */
  isAreaDue = false;

  constructor() {
    addEventListener('storage', ({ key, newValue }) => {
      if (key === MODE_KEY && newValue) this.updateProductFilter();
    });
    // After a logout, the delivery mode stays the same, but the former shopper's product filters no longer apply.
    // Filter the products by the mode again.
    inject(Events).on('session.forgotten', () => this.updateProductFilter());
  }

  get setting(): ModeSetting {
    return tryParseJson<ModeSetting>(this.config.retailer?.settings.mobileExpressDelivery, {});
  }

  /** Whether the retailer offers express delivery. */
  get isOffered(): boolean {
    return this.setting.isActive === true;
  }

  /** Whether the last search found express delivery in the current branch. Undefined if that isn't known yet. */
  get isSupported(): boolean | undefined {
    if (this.area.isQueryBranch) return this.isSupportedThere;
    const stored = onDevice.getItem(SUPPORTED_KEY);
    return stored === null ? undefined : stored === 'true';
  }

  set isSupported(isSupported: boolean) {
    this.isSupportedThere = isSupported;
    this.area.setLocalStorageItem(SUPPORTED_KEY, String(isSupported));
  }

  /** Undefined if the retailer doesn't offer express delivery, or if no mode is chosen. */
  get mode(): DeliveryModeToggle | undefined {
    return this.isOffered ? this.chosenMode : undefined;
  }

  get isExpress(): boolean {
    return this.mode === EXPRESS;
  }

  /** Whether express mode is chosen, even if the retailer no longer offers express delivery. */
  get isExpressChosen(): boolean {
    return this.chosenMode === EXPRESS;
  }

  /** Sets the mode, and moves the shopper to the area for this mode as soon as that area is known. */
  setModeAndArea(mode: DeliveryModeToggle): void {
    this.setMode(mode);
    const area = this.areaOf(mode);
    this.isAreaDue = !area;
    this.moveToArea(area);
  }

  /** Sets the mode, but leaves the shopper in their current area. */
  setMode(mode: DeliveryModeToggle): void {
    this.area.setLocalStorageItem(MODE_KEY, mode);
    this.chosen = { mode, stored: onDevice.getItem(MODE_KEY) };
    this.isAreaDue = false;
    this.updateProductFilter();
  }

  /**
   * Switches to express mode if the shopper has chosen it or, without a choice, if it is the retailer's default. Also
   * does so if the shop already shows only express products. Does nothing if express delivery isn't available.
   */
  applyInitialMode(): void {
    if (!this.isOffered || this.isSupported === false) return;
    const isFiltered = this.filters.hasProductTagFilter(PRODUCT_TAG_ID.EXPRESS_DELIVERY);
    if (!isFiltered && (this.mode ?? this.setting.deliveryModeToggle) !== EXPRESS) return;
    this.setMode(EXPRESS);
    // The areas may already be known, because another screen has searched for them.
    if (isStoredAreaChosen()) this.moveToArea(this.areaOf(EXPRESS));
  }

  /**
   * Saves the areas found for the two modes. If the shopper is in express mode, or chose a mode before its area was
   * known, moves them to the area of their mode. If express delivery is no longer available, switches to scheduled
   * delivery and its area. A shopper who hasn't chosen an area isn't moved.
   */
  setFoundAreasAndMove({ scheduled, express, isExpressSupported }: Found): void {
    const { branch } = this.area;
    if (isExpressSupported !== undefined) this.isSupported = isExpressSupported;
    if (branch)
      Object.assign(branch, { foundScheduledDeliveryOrPickupArea: scheduled, foundExpressDeliveryArea: express });
    const isOver = this.isExpressChosen && (!this.isOffered || isExpressSupported === false);
    if (isOver) this.setMode(SCHEDULED);
    if (!branch || !(this.isOffered || isOver) || !isStoredAreaChosen()) return;
    const area = this.areaOf(this.mode ?? SCHEDULED);
    const isStored = area?.id === storedAreaId();
    if (isOver || this.isExpress || isStored || this.isAreaDue) this.moveToArea(area);
    if (area) this.isAreaDue = false;
  }

  private get chosenMode(): DeliveryModeToggle | undefined {
    const stored = onDevice.getItem(MODE_KEY);
    if (this.chosen?.stored === stored) return this.chosen.mode;
    return (Number(stored) || undefined) as DeliveryModeToggle | undefined;
  }

  /**
   * Replaces all filters for the whole shop. In express mode, the new filter shows only express products. In scheduled
   * mode, there is no filter any more.
   */
  private updateProductFilter(): void {
    const tags = this.chosenMode === EXPRESS ? [PRODUCT_TAG_ID.EXPRESS_DELIVERY] : [];
    // While the shopper only visits a branch, their stored filters stay as they are.
    quietly(
      this.area.isQueryBranch ? this.filters.applyInThisTab(tags) : this.filters.addProductTagsFilters(tags, true),
    );
  }

  private areaOf(mode: DeliveryModeToggle): Area | null | undefined {
    const { foundExpressDeliveryArea, foundScheduledDeliveryOrPickupArea } = this.area.branch ?? {};
    return mode === EXPRESS ? foundExpressDeliveryArea : foundScheduledDeliveryOrPickupArea;
  }

  /** The id of the area where the shopper was before express delivery. Undefined if they have left the express area. */
  get areaIdBeforeExpress(): number | undefined {
    const [express, left] = (onDevice.getItem(LEFT_KEY) ?? '').split(' ').map(Number);
    return express === storedAreaId() ? left : undefined;
  }

  private moveToArea(area?: Area | null): void {
    if (!area) return;
    const own = this.areaOf(SCHEDULED)?.id;
    if (own !== area.id && own === storedAreaId()) this.area.setLocalStorageItem(LEFT_KEY, `${area.id} ${own}`);
    this.area.setBranchArea(area.id, area.name, true);
  }
}
