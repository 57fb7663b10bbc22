import { Component, OnInit, inject, input } from '@angular/core';
import { BranchDistance, branchAddress } from '../../areas/branch-distance';
import type { Branch } from '../../frame/config/types';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { Root } from '../../frame/root';
import { PageTitle } from '../../frame/widgets/page-title';

/** One shop: how to reach it, and when it is open. */
@Component({
  selector: 'qv-branch',
  imports: [FILTERS, PageTitle, QvIcon],
  templateUrl: './branch.html',
  styleUrl: './branch.scss',
})
export class BranchCtrl implements OnInit {
  private readonly distance = inject(BranchDistance);
  private readonly root = inject(Root);
  readonly branch = input<Branch>();
  protected readonly address = branchAddress;

  ngOnInit(): void {
    const branch = this.branch();
    if (!branch) return;
    // The header has been drawn in this round already.
    queueMicrotask(() => (this.root.title = branch.name ?? ''));
    quietly(this.distance.calcBranchesDistance([branch]));
  }

  /** Opens the phone's maps. */
  protected navigationLink({ lat, lon, location = '' }: Branch): string {
    const query = encodeURIComponent(lat && lon ? `${lat},${lon}` : location);
    return this.root.bodyClass.osType === 'ios' ? `maps:?q=${query}` : `geo:0,0?q=${query}`;
  }
}
