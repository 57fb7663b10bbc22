import { Location } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { Session } from '../account/session';
import { ChangeBranchOptions, Config } from '../frame/config/config';
import { withParams } from '../frame/config/start-address';
import type { Branch, RetailerSettings } from '../frame/config/types';
import { Events } from '../frame/events';
import { Reload } from '../frame/reload';
import { QvDeliveryAreasService } from './delivery-areas';
import { CHOOSE_AREA_MODE, DELIVERY_TYPES } from './enums';

/** Decides at which branch and area of `Config` the shopper is: at start, and whenever another is chosen. */
@Injectable({ providedIn: 'root' })
export class BranchChoice {
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly config = inject(Config);
  private readonly location = inject(Location);
  private readonly reload = inject(Reload);
  private readonly session = inject(Session);

  constructor() {
    this.areas.setLanguageId(this.config.language.id);
    inject(Events).on('config.language.set', ({ id }) => this.areas.setLanguageId(id));
  }

  /** Tells the areas what they need to know of the retailer, and takes what they propose to start with. */
  async restore(): Promise<void> {
    const { areas, config } = this;
    areas.setRetailerConfigurations(config.retailer!);
    areas.setMultiRetailers(config.multiRetailers.retailers!);
    areas.setOrganizationBranches(this.session.getUserLoginData()?.organizationBranches ?? null);

    config.setIsChosenArea(localStorage.getItem('zentaroIsAreaChosen') === 'true');
    const storedArea = Number(localStorage.getItem('zentaroBranchAreaId')) || null;
    const [isZipCodeArea, chooseAreaEvent, start] = await Promise.all([
      areas.isZipCodeArea(),
      areas.getChooseAreaEvent(),
      areas.initBranchAndArea({
        branchId: Number(localStorage.getItem('zentaroBranchId')) || 0,
        branchAreaId: storedArea,
        branchAreaText: localStorage.getItem('zentaroArea'),
        queryBranchId: config.loginAsData.branchId,
        isPrerender: config.isPrerender,
      }),
    ]);
    config.isZipCodeArea = isZipCodeArea;
    config.chooseAreaEvent = chooseAreaEvent;
    config.isQueryBranch = start.isQueryBranch;
    if (!start.branch) return;
    config.setBranch(start.branch);
    config.setBranchArea(start.branchAreaId, start.branchAreaText, storedArea === start.branchAreaId);
  }

  /** As `changeBranch` of `Config` says. */
  async changeBranch(branchId?: number, areaId?: number, options: ChangeBranchOptions = {}): Promise<boolean> {
    const { config } = this;
    const isSameBranch = branchId === config.branch?.id;
    if (!branchId || !areaId || (isSameBranch && areaId === config.branchAreaId)) return false;
    const { newRetailerId, forceBranchChange, typedArea } = options;
    const branch = this.findUsableBranch(branchId, newRetailerId);
    if (!branch) return false;

    const areas = branch.areas ?? [];
    const fallback = () =>
      isSameBranch
        ? areas.find(({ id }) => id === config.branchAreaId)
        : (areas.find(({ names }) => names?.length) ?? areas[0]);
    const area = areas.find(({ id }) => id === areaId) ?? (forceBranchChange ? fallback() : undefined);
    if (!area) return false;

    const isTyped = (await this.areas.getChooseAreaMode()) === CHOOSE_AREA_MODE.TYPE_AREA;
    const hasNames = isTyped && area.deliveryTypeId !== DELIVERY_TYPES.PICKUP && area.names?.length;
    this.endLink(branchId);
    config.setBranch(branch);
    config.setBranchArea(area.id, hasNames ? (typedArea ?? area.names![0].name) : area.name);
    config.setIsChosenArea(true);
    if (isSameBranch) return false;

    if (!this.otherRetailer(newRetailerId)) localStorage.setItem('preventDialogsOnLoad', 'true');
    setTimeout(() => {
      // The branch that the address names would win over the new one.
      this.location.replaceState(withParams(this.location.path(), { branchId: null }));
      this.reload.reload();
    });
    return true;
  }

  /** Who chooses another branch is done with the one that the address names: the choice is kept, as any other. */
  endLink(branchId: number): void {
    if (branchId !== this.config.branch?.id) this.config.isQueryBranch = false;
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
