import { Injectable, inject } from '@angular/core';
import { onDevice } from '../frame/kept';
import { ChosenArea, isStoredAreaChosen, storedAreaId, storedBranchId } from './chosen-area';
import { Session } from '../account/session';
import { Config } from '../frame/config/config';
import { withParams } from '../frame/config/start-address';
import type { Branch, RetailerSettings } from '../frame/config/types';
import { tryParseJson } from '../frame/json';
import { Reload } from '../frame/reload';
import { Destination } from '../frame/routing/destination';
import { PRODUCT_TAG_ID } from '../product/enums';
import { QvDeliveryAreasService } from './delivery-areas';
import { CHOOSE_AREA_MODE, DELIVERY_TYPES } from './enums';
import { isOpen } from './usable-areas';

export interface ChangeBranchOptions {
  newRetailerId?: number;
  /** Moves the shopper to the branch even if it doesn't have the given area, and chooses another area there. */
  forceBranchChange?: boolean;
  /** What the shopper typed to find the area. */
  typedArea?: string;
  /** Usually opens the home screen after a change of branch, instead of the current screen. */
  leadsHome?: boolean;
}

/** Whether stored filters for the whole shop contain the one that express delivery adds. */
const showsOnlyExpress = (filters: string): boolean =>
  [tryParseJson<{ 1?: unknown }>(filters, {})[1]].flat().includes(PRODUCT_TAG_ID.EXPRESS_DELIVERY);

/** Restores the shopper's branch and area when the app starts, and moves the shopper to other areas and branches. */
@Injectable({ providedIn: 'root' })
export class BranchChoice {
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly destination = inject(Destination);
  private readonly reload = inject(Reload);
  private readonly session = inject(Session);

  /** Configures `QvDeliveryAreasService`, lets it choose the branch and area to start with, and sets both. */
  async restoreBranchAndArea(): Promise<void> {
    const { areas, config } = this;
    // A closed shop starts without a branch, so that not even a link shows its products or adds them to the cart.
    if (config.isClosed) return;
    areas.setRetailerConfigurations(config.retailer!);
    areas.setMultiRetailers(config.multiRetailers.retailers!);
    areas.setOrganizationBranches(this.session.getUserLoginData()?.organizationBranches ?? null);

    this.chosen.isChosenArea = isStoredAreaChosen();
    const storedArea = storedAreaId() || null;
    const ownBranch = config.retailer!.branches.find(({ id }) => id === storedBranchId());
    const isClosedToday = !!ownBranch && !!storedArea && !ownBranch.isDisabled && !ownBranch.isOnline;
    const [isZipCodeArea, chooseAreaEvent, start] = await Promise.all([
      areas.isZipCodeArea(),
      areas.getChooseAreaEvent(),
      areas.initBranchAndArea({
        branchId: storedBranchId(),
        branchAreaId: storedArea,
        branchAreaText: onDevice.getItem('zentaroArea'),
        queryBranchId: config.loginAsData.branchId,
        // If this is true, the app chooses an area without asking the shopper. It also does that if their own branch is
        // closed only for today.
        isPrerender: config.isPrerender || isClosedToday,
      }),
    ]);
    this.chosen.isZipCodeArea = isZipCodeArea;
    this.chosen.chooseAreaEvent = chooseAreaEvent;
    // If the shopper's own branch is closed, another branch replaces it. `isQueryBranch` prevents the app from storing
    // that branch. Otherwise the shopper would stay there after their own branch has reopened.
    this.chosen.isQueryBranch = start.isQueryBranch || (!!ownBranch && !isOpen(ownBranch));
    if (!start.branch) return;
    this.chosen.setBranch(start.branch);
    this.chosen.setBranchArea(start.branchAreaId, start.branchAreaText, storedArea === start.branchAreaId);
  }

  /**
   * Moves the shopper to an area, even of another branch or retailer. Returns true if the branch changes. The app then
   * reloads at once, so the caller has no time for another request. Returns false if the branch stays the same, or if
   * the shopper can't use the area.
   */
  async changeBranch(branchId?: number, areaId?: number, options: ChangeBranchOptions = {}): Promise<boolean> {
    const isSameBranch = branchId === this.chosen.branch?.id;
    if (!branchId || !areaId || (isSameBranch && areaId === this.chosen.branchAreaId)) return false;
    const { newRetailerId, forceBranchChange, typedArea, leadsHome } = options;
    const branch = this.findUsableBranch(branchId, newRetailerId);
    if (!branch) return false;

    const areas = branch.areas ?? [];
    const fallback = () =>
      isSameBranch
        ? areas.find(({ id }) => id === this.chosen.branchAreaId)
        : (areas.find(({ names }) => names?.length) ?? areas[0]);
    const area = areas.find(({ id }) => id === areaId) ?? (forceBranchChange ? fallback() : undefined);
    if (!area) return false;

    // Don't open the home screen if the shopper only gets their first branch of the current retailer, or if another
    // screen is about to open.
    const isMoving = !!(this.chosen.branch ?? this.findOtherRetailer(newRetailerId));
    const isLedHome = leadsHome && isMoving && !this.destination.wantedScreen;
    const isTyped = (await this.areas.getChooseAreaMode()) === CHOOSE_AREA_MODE.TYPE_AREA;
    const hasNames = isTyped && area.deliveryTypeId !== DELIVERY_TYPES.PICKUP && area.names?.length;
    this.chosen.makeBranchOwn();
    this.chosen.setBranch(branch);
    this.chosen.setBranchArea(area.id, hasNames ? (typedArea ?? area.names![0].name) : area.name);
    this.chosen.setIsChosenArea(true);
    if (isSameBranch) return false;

    const other = this.findOtherRetailer(newRetailerId);
    if (!other) onDevice.setItem('preventDialogsOnLoad', leadsHome ? 'chosen' : 'true');
    // If the other retailer's shop still showed only express products from an earlier visit, it would switch to express
    // delivery, even if the shopper has chosen a scheduled delivery now.
    else onDevice.removeItemOfRetailer('zentaro-permanentFilters', other.id, showsOnlyExpress);
    setTimeout(() => {
      const { urlAfterReload, homeUrl } = this.destination;
      // Scroll to the top, because the reload restores the scroll position, but the new branch has other content there.
      document.getElementById('main')?.scrollTo?.(0, 0);
      // A branch or retailer in the URL would override the chosen one.
      this.reload.reloadAt(withParams(isLedHome ? homeUrl : urlAfterReload, { branchId: null, retailerId: null }));
    });
    return true;
  }

  /**
   * Returns the branch if it is open and the shopper may use it. Without `retailerId`, searches the current retailer's
   * branches.
   */
  findUsableBranch(branchId: number, retailerId?: number): Branch | undefined {
    const other = this.findOtherRetailer(retailerId);
    const branch = (other ?? this.config.retailer)?.branches.find(({ id }) => id === branchId);
    const isUsable = branch?.isOnline && !branch.isDisabled;
    return isUsable && (other || this.session.isOrganizationBranch(branchId)) ? branch : undefined;
  }

  private findOtherRetailer(id?: number): RetailerSettings | undefined {
    const { retailer, multiRetailers } = this.config;
    return id === retailer?.id ? undefined : multiRetailers.retailers?.find(each => each.id === id);
  }
}
