import { Injectable, inject } from '@angular/core';
import { onDevice } from '../frame/kept';
import { isOpen } from './area-index';
import { ChosenArea, isStoredAreaChosen, storedAreaId, storedBranchId } from './chosen-area';
import { Session } from '../account/session';
import { Config } from '../frame/config/config';
import { withParams } from '../frame/config/start-address';
import type { Branch, RetailerSettings } from '../frame/config/types';
import { Events } from '../frame/events';
import { Reload } from '../frame/reload';
import { Destination } from '../frame/routing/destination';
import { QvDeliveryAreasService } from './delivery-areas';
import { CHOOSE_AREA_MODE, DELIVERY_TYPES } from './enums';

export interface ChangeBranchOptions {
  newRetailerId?: number;
  /** Takes another area when the branch hasn't that one. */
  forceBranchChange?: boolean;
  /** What the shopper typed to find the area. */
  typedArea?: string;
  /** Another branch may not have what the screen shows. */
  leadsHome?: boolean;
}

/** Decides at which branch and area the shopper is: at start, and whenever another is chosen. */
@Injectable({ providedIn: 'root' })
export class BranchChoice {
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly destination = inject(Destination);
  private readonly reload = inject(Reload);
  private readonly session = inject(Session);

  constructor() {
    this.areas.setLanguageId(this.config.language.id);
    inject(Events).on('config.language.set', ({ id }) => this.areas.setLanguageId(id));
  }

  /** Tells the areas what they need to know of the retailer, and takes what they propose to start with. */
  async restore(): Promise<void> {
    const { areas, config } = this;
    // Without a branch nothing is shown of a closed shop, or put into its cart, whatever a link names.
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
        // Who has an area isn't asked for another where that one is back tomorrow.
        isPrerender: config.isPrerender || isClosedToday,
      }),
    ]);
    this.chosen.isZipCodeArea = isZipCodeArea;
    this.chosen.chooseAreaEvent = chooseAreaEvent;
    // What takes the place of a branch that is closed today is only looked at, too, or the shopper would stay there for good.
    this.chosen.isQueryBranch = start.isQueryBranch || (!!ownBranch && !isOpen(ownBranch));
    if (!start.branch) return;
    this.chosen.setBranch(start.branch);
    this.chosen.setBranchArea(start.branchAreaId, start.branchAreaText, storedArea === start.branchAreaId);
  }

  /**
   * Goes to an area, where need be of another branch or retailer. Answers whether the branch changed, in which case
   * the app is about to reload; false also says that the shopper can't go there.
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

    // Who had none yet, or was asked on their way, goes on to where they wanted to go.
    const isMoving = !!(this.chosen.branch ?? this.otherRetailer(newRetailerId));
    const isLedHome = leadsHome && isMoving && !this.destination.wanted;
    const isTyped = (await this.areas.getChooseAreaMode()) === CHOOSE_AREA_MODE.TYPE_AREA;
    const hasNames = isTyped && area.deliveryTypeId !== DELIVERY_TYPES.PICKUP && area.names?.length;
    this.chosen.endLink();
    this.chosen.setBranch(branch);
    this.chosen.setBranchArea(area.id, hasNames ? (typedArea ?? area.names![0].name) : area.name);
    this.chosen.setIsChosenArea(true);
    if (isSameBranch) return false;

    if (!this.otherRetailer(newRetailerId)) onDevice.setItem('preventDialogsOnLoad', leadsHome ? 'chosen' : 'true');
    setTimeout(() => {
      const { address, home } = this.destination;
      // It isn't the screen that the shopper has left, though it has its address.
      document.getElementById('main')?.scrollTo?.(0, 0);
      // What the address names would win over the new one.
      this.reload.startAt(withParams(isLedHome ? home : address, { branchId: null, retailerId: null }));
    });
    return true;
  }

  /** The branch, of this retailer unless another is named, if the shopper may go there. */
  findUsableBranch(branchId: number, retailerId?: number): Branch | undefined {
    const other = this.otherRetailer(retailerId);
    const branch = (other ?? this.config.retailer)?.branches.find(({ id }) => id === branchId);
    const isUsable = branch?.isOnline && !branch.isDisabled;
    return isUsable && (other || this.session.isOrganizationBranch(branchId)) ? branch : undefined;
  }

  private otherRetailer(id?: number): RetailerSettings | undefined {
    const { retailer, multiRetailers } = this.config;
    return id === retailer?.id ? undefined : multiRetailers.retailers?.find(each => each.id === id);
  }
}
