import { DestroyRef, Injectable, Injector, inject } from '@angular/core';
import { User } from '../account/user';
import { isPaying } from '../cart/paying';
import { Config } from '../frame/config/config';
import type { Settings } from '../frame/config/settings';
import type { Area, Branch, RetailerSettings } from '../frame/config/types';
import { Events } from '../frame/events';
import { type DeviceKey, onDevice } from '../frame/kept';
import { Destination } from '../frame/routing/destination';
import type { ChooseAreaEvent } from './enums';
import { isOpen } from './usable-areas';

declare module '../frame/events' {
  interface AppEvents {
    'config.branch.set': Branch;
    'config.branchAreaId.set': void;
  }
}

const BRANCH_KEY = 'zentaroBranchId';
export const AREA_KEY = 'zentaroBranchAreaId';
const IS_CHOSEN_KEY = 'zentaroIsAreaChosen';

export const storedBranchId = (): number => Number(onDevice.getItem(BRANCH_KEY)) || 0;

/**
 * The id of the stored area, or 0. While the shopper only visits a branch, as described at `ChosenArea.isQueryBranch`,
 * its area isn't stored.
 */
export const storedAreaId = (): number => Number(onDevice.getItem(AREA_KEY));

/** Whether the stored area counts as the shopper's choice, and not as a default. */
export const isStoredAreaChosen = (): boolean => onDevice.getItem(IS_CHOSEN_KEY) === 'true';

/**
 * The shopper's current branch and area. When the shopper chooses an area in the `ChooseAreaDialog`, `AreaChoice` sends
 * the area to the back end, and `BranchChoice` sets it here. Then the dialog checks whether the cart fits the area. If
 * the branch changes, the app reloads instead, and `cart/setup.ts` checks the cart.
 */
@Injectable({ providedIn: 'root' })
export class ChosenArea {
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);

  branch?: Branch;
  /** 0 or undefined if the shopper has no area. */
  branchAreaId?: number;
  branchAreaName?: string;
  /** Whether the area counts as the shopper's choice, and not as a default. */
  isChosenArea = false;
  /** Whether the choose-area dialog asks for a zip code, and not for a city. */
  isZipCodeArea = false;
  chooseAreaEvent?: ChooseAreaEvent;

  /**
   * Whether the app was opened by a link to a branch, even to a closed one, or this branch replaces the shopper's own
   * while that is closed. If so, neither the branch nor its area is stored.
   */
  isQueryBranch = false;
  /** The area's delivery fee, as of the last time that its next slots were loaded. No screen reads it yet. */
  deliveryAreaPrice?: number;

  constructor() {
    const follow = ({ key }: StorageEvent) => void (key === AREA_KEY && this.adoptStoredArea());
    addEventListener('storage', follow);
    inject(DestroyRef).onDestroy(() => removeEventListener('storage', follow));
  }

  /**
   * Switches to the area that another tab has stored, because all tabs share the cart and its delivery fee. Keeps the
   * current area if this branch doesn't have the stored one.
   */
  private async adoptStoredArea(): Promise<void> {
    const destination = this.injector.get(Destination);
    // An order that is being paid keeps its area, so wait until the shopper has left the checkout.
    while (isPaying(destination)) await destination.nextArrival();
    const area = this.branch?.areas?.find(({ id }) => id === storedAreaId());
    if (!area || this.isQueryBranch) return;
    this.setBranchArea(area.id, area.name, true);
    this.isChosenArea = isStoredAreaChosen();
  }

  /** The id of the shopper's own branch, even while they visit another branch. Undefined if their own is closed. */
  get ownBranchId(): number | undefined {
    const id = storedBranchId();
    // If a link opens the shop on a new device, no branch is stored. The area in the shopper's account tells which
    // branch is theirs.
    const areaId = !id && this.isQueryBranch ? this.injector.get(User).settings.areaId : undefined;
    const isOwn = (branch: Branch) => (id ? branch.id === id : branch.areas?.some(area => area.id === areaId));
    return this.config.retailer?.branches.find(branch => isOpen(branch) && isOwn(branch))?.id;
  }

  /**
   * Whether the current branch isn't the shopper's own. Either a link has opened it, or it replaces their own branch
   * while that is closed, or they have moved to another branch in another tab.
   */
  get isVisiting(): boolean {
    const { branch, isQueryBranch, ownBranchId } = this;
    return !!branch && branch.id !== ownBranchId && (isQueryBranch || !!ownBranchId);
  }

  /** Returns the id of the current branch. If there is none yet, waits until the app or the shopper has chosen one. */
  async waitForBranchId(): Promise<number> {
    return this.branch?.id ?? (await this.events.next('config.branch.set')).id;
  }

  /** Emits "config.branch.set" if the branch changes. */
  setBranch(branch: Branch): void {
    if (branch.id === this.branch?.id) return;
    this.branch = branch;
    this.setLocalStorageItem(BRANCH_KEY, branch.id);
    const { retailer } = this.config;
    if (retailer) retailer.contactPhone ||= branch.phone;
    this.events.emit('config.branch.set', branch);
  }

  /**
   * Makes the area of an order the current one. If the retailer has added that area since the app started, the app
   * doesn't know it yet, and keeps the current one.
   */
  setAreaOfOrder({ id, name }: Pick<Area, 'id' | 'name'>): void {
    if (this.branch?.areas?.some(area => area.id === id)) this.setBranchArea(id, name, true);
  }

  /** Clears the area if the branch has no area with this id. Emits "config.branchAreaId.set" if the area changes. */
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
    this.setLocalStorageItem(AREA_KEY, this.branchAreaId);
    if (!keepChosen) this.setIsChosenArea(false);
  }

  setIsChosenArea(isChosen: boolean): void {
    this.isChosenArea = isChosen;
    this.setLocalStorageItem(IS_CHOSEN_KEY, isChosen);
  }

  /**
   * Makes the current branch the shopper's own, and stores it with its area. Call this when the shopper chooses an
   * area, because a link may have opened the branch, or another tab may have stored a different one.
   */
  makeBranchOwn(): void {
    if (!this.isQueryBranch && !this.isVisiting) return;
    this.isQueryBranch = false;
    delete this.config.loginAsData.branchId;
    this.setLocalStorageItem(BRANCH_KEY, this.branch?.id);
    this.setLocalStorageItem(AREA_KEY, this.branchAreaId);
  }

  /**
   * Stores a value on the device, or removes it if it is falsy. Does nothing while the shopper only visits a branch, as
   * described at `isQueryBranch`.
   */
  setLocalStorageItem(key: DeviceKey, value?: string | number | boolean | null): void {
    if (this.isQueryBranch) return;
    if (value) onDevice.setItem(key, String(value));
    else onDevice.removeItem(key);
  }

  /** Returns the retailer's settings, overridden by those of the current branch. */
  getBranchSettings({ settings, branches }: RetailerSettings = this.config.retailer!): Settings {
    return { ...settings, ...branches.find(({ id }) => id === this.branch?.id)?.settings };
  }

  /** Returns the current area, or undefined if there is none. Throws an error if there is no branch yet. */
  getBranchArea(): Area | undefined {
    if (!this.branch) throw new Error('Please wait for the config to be initiated (using waitForInit)');
    return this.branch.areas?.find(({ id }) => id === this.branchAreaId);
  }
}
