import { Injectable, inject } from '@angular/core';
import { BranchChoice } from './branch-choice';
import { ChosenArea, isStoredAreaChosen, storedAreaId, storedBranchId } from './chosen-area';
import { DeliveryMode } from './delivery-mode';
import type { DeliveryModeToggle } from './enums';

/** A branch and an area, and the way to deliver there. */
export interface Place {
  branchId?: number;
  areaId?: number;
  areaName?: string;
  isChosen?: boolean;
  mode?: DeliveryModeToggle;
}

/** Where the shopper is, for who leads them elsewhere for a while. */
@Injectable({ providedIn: 'root' })
export class ShopperPlace {
  private readonly branchChoice = inject(BranchChoice);
  private readonly chosen = inject(ChosenArea);
  private readonly delivery = inject(DeliveryMode);

  get now(): Place {
    const {
      branch,
      branchAreaId: areaId,
      branchAreaName: areaName,
      isChosenArea: isChosen,
      isQueryBranch,
    } = this.chosen;
    const { mode } = this.delivery;
    const ownId = storedBranchId();
    // A branch that came with a link isn't where the shopper is at home.
    return isQueryBranch && ownId
      ? { branchId: ownId, areaId: storedAreaId(), isChosen: isStoredAreaChosen(), mode }
      : { branchId: branch?.id, areaId, areaName, isChosen, mode };
  }

  /** Answers whether the app starts anew for that, as in another branch. */
  async goBack({ branchId, areaId, areaName, isChosen = false, mode }: Place): Promise<boolean> {
    const { branchChoice, chosen, delivery } = this;
    // Nobody has led them out of the branch that came with the link.
    if (chosen.isQueryBranch) return false;
    // An area that was never chosen is found by the branch itself.
    const willReload = await branchChoice.changeBranch(branchId, areaId || -1, { forceBranchChange: true });
    if (chosen.branch?.id !== branchId) return false;
    chosen.setBranchArea(areaId, areaName, true);
    chosen.setIsChosenArea(isChosen);
    if (mode && mode !== delivery.mode) delivery.follow(mode);
    return willReload;
  }
}
