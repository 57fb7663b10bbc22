import { DestroyRef, Injectable, Injector, inject } from '@angular/core';
import { User } from '../account/user';
import { isPaying } from '../cart/paying';
import { Config } from '../frame/config/config';
import type { Settings } from '../frame/config/settings';
import type { Area, Branch, RetailerSettings } from '../frame/config/types';
import { Events } from '../frame/events';
import { type DeviceKey, onDevice } from '../frame/kept';
import { Destination } from '../frame/routing/destination';
import { isOpen } from './area-index';
import type { ChooseAreaEvent } from './enums';

declare module '../frame/events' {
  interface AppEvents {
    'config.branch.set': Branch;
    'config.branchAreaId.set': void;
  }
}

const BRANCH_KEY = 'zentaroBranchId';
export const AREA_KEY = 'zentaroBranchAreaId';
const IS_CHOSEN_KEY = 'zentaroIsAreaChosen';

/** The branch that the device keeps for the next start, or 0. */
export const storedBranchId = (): number => Number(onDevice.getItem(BRANCH_KEY)) || 0;

/** The area that the device keeps for the next start, or 0. It isn't the shop's in a branch that came with a link. */
export const storedAreaId = (): number => Number(onDevice.getItem(AREA_KEY));

/** The same for whether the shopper has chosen it. */
export const isStoredAreaChosen = (): boolean => onDevice.getItem(IS_CHOSEN_KEY) === 'true';

/**
 * The branch and area where the shopper is. `BranchChoice` finds them at the start and goes to others. What the shopper
 * picks in the `ChooseAreaDialog` goes by `AreaChoice`, which tells the back end first; then the dialog has the cart follow.
 */
@Injectable({ providedIn: 'root' })
export class ChosenArea {
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);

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

  /**
   * The branch came with the address that opened the app, or stands in for the own one, which is closed: nothing of branch
   * and area is stored then.
   */
  isQueryBranch = false;
  /** What a delivery to the area costs, once the next one is known. No screen needs it so far: the cart holds its fee. */
  deliveryAreaPrice?: number;

  constructor() {
    const follow = ({ key }: StorageEvent) => void (key === AREA_KEY && this.followTabs());
    addEventListener('storage', follow);
    inject(DestroyRef).onDestroy(() => removeEventListener('storage', follow));
  }

  /** Who goes to another area of the branch in one tab is there in all of them: they share the cart, and its fee. */
  private async followTabs(): Promise<void> {
    const destination = this.injector.get(Destination);
    // What is being ordered goes where it was to go.
    while (isPaying(destination)) await destination.arrival();
    const area = this.branch?.areas?.find(({ id }) => id === storedAreaId());
    if (!area || this.isQueryBranch) return;
    this.setBranchArea(area.id, area.name, true);
    this.isChosenArea = isStoredAreaChosen();
  }

  /** Where the shopper shops, also while they look at another branch. None while it is closed. */
  get ownBranchId(): number | undefined {
    const id = storedBranchId();
    // A link may open the shop on a device that is new to the shopper: their record tells then.
    const areaId = !id && this.isQueryBranch ? this.injector.get(User).settings.areaId : undefined;
    const isOwn = (branch: Branch) => (id ? branch.id === id : branch.areas?.some(area => area.id === areaId));
    return this.config.retailer?.branches.find(branch => isOpen(branch) && isOwn(branch))?.id;
  }

  /** The shopper only looks at a branch that isn't their own: by a link, or since they have moved in another tab. */
  get isVisiting(): boolean {
    const { branch, isQueryBranch, ownBranchId } = this;
    return !!branch && branch.id !== ownBranchId && (isQueryBranch || !!ownBranchId);
  }

  /** Settles once a branch is chosen, which may need the shopper. */
  async waitForBranchId(): Promise<number> {
    return this.branch?.id ?? (await this.events.next('config.branch.set')).id;
  }

  /** Emits "config.branch.set" when it changes. */
  setBranch(branch: Branch): void {
    if (branch.id === this.branch?.id) return;
    this.branch = branch;
    this.setLocalStorageItem(BRANCH_KEY, branch.id);
    const { retailer } = this.config;
    if (retailer) retailer.contactPhone ||= branch.phone;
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
    this.setLocalStorageItem(AREA_KEY, this.branchAreaId);
    if (!keepChosen) this.setIsChosenArea(false);
  }

  setIsChosenArea(isChosen: boolean): void {
    this.isChosenArea = isChosen;
    this.setLocalStorageItem(IS_CHOSEN_KEY, isChosen);
  }

  /**
   * Who chooses an area is done with the branch that the address names: the choice is kept, as any other. So it is in a tab
   * that has yet to follow where another one has moved, or the next look would lead away from it.
   */
  endLink(): void {
    if (!this.isQueryBranch && !this.isVisiting) return;
    this.isQueryBranch = false;
    delete this.config.loginAsData.branchId;
    this.setLocalStorageItem(BRANCH_KEY, this.branch?.id);
    this.setLocalStorageItem(AREA_KEY, this.branchAreaId);
  }

  /** Keeps a choice of the shopper's, unless the branch came with the address that opened the app. */
  setLocalStorageItem(key: DeviceKey, value?: string | number | boolean | null): void {
    if (this.isQueryBranch) return;
    if (value) onDevice.setItem(key, String(value));
    else onDevice.removeItem(key);
  }

  /** The retailer's settings as the chosen branch has them. */
  getBranchSettings({ settings, branches }: RetailerSettings = this.config.retailer!): Settings {
    return { ...settings, ...branches.find(({ id }) => id === this.branch?.id)?.settings };
  }

  /** The chosen area's record. */
  getBranchArea(): Area | undefined {
    if (!this.branch) throw new Error('Please wait for the config to be initiated (using waitForInit)');
    return this.branch.areas?.find(({ id }) => id === this.branchAreaId);
  }
}
