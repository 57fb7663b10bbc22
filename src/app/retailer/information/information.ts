import { Component, DestroyRef, inject } from '@angular/core';
import { AnchorUISref, UISref } from '@uirouter/angular';
import { User } from '../../account/user';
import { BranchDistance, branchAddress } from '../../areas/branch-distance';
import type { Branch } from '../../frame/config/types';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { Root } from '../../frame/root';
import { task } from '../../frame/task';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { PageTitle } from '../../frame/widgets/page-title';

/** A screen with the retailer's branches, the nearest first. */
@Component({
  selector: 'qv-information',
  imports: [AnchorUISref, LoadFailed, PageTitle, QvIcon, TranslatePipe, UISref],
  templateUrl: './information.html',
  styleUrl: './information.scss',
})
export class InformationCtrl {
  private readonly destroyRef = inject(DestroyRef);
  private readonly distance = inject(BranchDistance);
  private readonly root = inject(Root);
  private readonly user = inject(User);
  protected branches?: Branch[];
  protected readonly address = branchAddress;

  constructor() {
    this.root.title = 'Store info';
    void this.load();
  }

  protected readonly load = task(async () => {
    const { branches } = await this.user.getRetailerData();
    this.branches = branches;
    if (this.destroyRef.destroyed) return;
    if (branches.length > 1) this.root.title = 'Stores info';
    await this.distance.calcBranchesDistance(branches);
  });

  /** Branches whose distance isn't known come last. */
  protected get sortedBranches(): Branch[] | undefined {
    const metres = ({ distanceValue = Number.MAX_VALUE }: Branch) => distanceValue;
    return this.branches?.filter(({ isDisabled }) => !isDisabled).sort((a, b) => metres(a) - metres(b));
  }
}
