import { Component, OnInit, inject, input } from '@angular/core';
import { BranchDistance, branchAddress } from '../../areas/branch-distance';
import type { Branch } from '../../frame/config/types';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { Root } from '../../frame/root';
import { PageTitle } from '../../frame/widgets/page-title';

/** A screen with the address, contact details and opening hours of a branch. */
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
    // Sets the title later, because Angular has already checked the header, which shows it.
    queueMicrotask(() => (this.root.title = branch.name ?? ''));
    quietly(this.distance.calcBranchesDistance([branch]));
  }

  /** Returns a URL that opens the phone's map app. */
  protected navigationLink({ lat, lon, location = '' }: Branch): string {
    const query = encodeURIComponent(lat && lon ? `${lat},${lon}` : location);
    return this.root.bodyClass.osType === 'ios' ? `maps:?q=${query}` : `geo:0,0?q=${query}`;
  }
}
