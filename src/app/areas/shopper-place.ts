import { Injectable, inject } from '@angular/core';
import { BranchChoice } from './branch-choice';
import { ChosenArea, isStoredAreaChosen, storedAreaId, storedBranchId } from './chosen-area';
import { DeliveryMode } from './delivery-mode';
import type { DeliveryModeToggle } from './enums';

export interface Place {
  branchId?: number;
  areaId?: number;
  areaName?: string;
  isChosen?: boolean;
  mode?: DeliveryModeToggle;
}

/**
 * Returns the shopper's branch, area and delivery mode, and restores them later. Used by code that moves the shopper to
 * another branch for a while.
 */
@Injectable({ providedIn: 'root' })
export class ShopperPlace {
  private readonly branchChoice = inject(BranchChoice);
  private readonly chosen = inject(ChosenArea);
  private readonly delivery = inject(DeliveryMode);

  get currentPlace(): Place {
    const {
      branch,
      branchAreaId: areaId,
      branchAreaName: areaName,
      isChosenArea: isChosen,
      isQueryBranch,
    } = this.chosen;
    const { mode } = this.delivery;
    const ownId = storedBranchId();
    // If the shopper only visits the current branch, their own branch is the stored one.
    return isQueryBranch && ownId
      ? { branchId: ownId, areaId: storedAreaId(), isChosen: isStoredAreaChosen(), mode }
      : { branchId: branch?.id, areaId, areaName, isChosen, mode };
  }

  /**
   * Moves the shopper back to a place that `currentPlace` has returned before. Returns true if this changes the branch,
   * because the app is about to reload.
   */
  async restorePlace({ branchId, areaId, areaName, isChosen = false, mode }: Place): Promise<boolean> {
    const { branchChoice, chosen, delivery } = this;
    // The shopper has followed a link to this branch, or their own branch is closed. Don't move them.
    if (chosen.isQueryBranch) return false;
    // `changeBranch` needs an area. If the shopper had none, -1 makes it choose any area, which is cleared below.
    const willReload = await branchChoice.changeBranch(branchId, areaId || -1, { forceBranchChange: true });
    if (chosen.branch?.id !== branchId) return false;
    chosen.setBranchArea(areaId, areaName, true);
    chosen.setIsChosenArea(isChosen);
    if (mode && mode !== delivery.mode) delivery.setMode(mode);
    return willReload;
  }
}
