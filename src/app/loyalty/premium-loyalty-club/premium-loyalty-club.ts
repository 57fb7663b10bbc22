import { Component, DestroyRef, inject } from '@angular/core';
import { AnchorUISref, StateService, UISref } from '@uirouter/angular';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { RetailerTextPipe } from '../../frame/filters/retailer-text';
import { QvIcon } from '../../frame/icons/icon';
import { LoyaltySpecialsListCtrl } from '../loyalty-specials-list/loyalty-specials-list';
import { CouponTile } from '../coupon-tile';
import { LOYALTY_PAGE_COMPONENT_TYPES } from './component-types';
import { ExternalServicesList } from './external-services-list/external-services-list';
import { PointsAccumulationProgressBar } from './points-accumulation-progress-bar/points-accumulation-progress-bar';
import { PointsToCashCalculator } from './points-to-cash-calculator/points-to-cash-calculator';
import { PremiumPage } from './premium-page';

/**
 * The "premium page" about a loyalty club. The retailer composes it of components, and can choose different ones for
 * members and non-members.
 */
@Component({
  selector: 'qv-premium-loyalty-club',
  imports: [
    AnchorUISref,
    ExternalServicesList,
    FILTERS,
    LoyaltySpecialsListCtrl,
    PointsAccumulationProgressBar,
    PointsToCashCalculator,
    QvIcon,
    RetailerTextPipe,
    CouponTile,
    UISref,
  ],
  providers: [PremiumPage],
  templateUrl: './premium-loyalty-club.html',
  styleUrls: ['./block.scss', './premium-loyalty-club.scss'],
})
export class PremiumLoyaltyClubCtrl {
  private readonly params = inject(StateService).params;
  protected readonly page = inject(PremiumPage);
  protected readonly types = LOYALTY_PAGE_COMPONENT_TYPES.BY_NAME;
  protected isLoading = true;

  constructor() {
    // A guest who logs in on this screen may be a member.
    inject(Events).on('login', () => void this.load(), inject(DestroyRef));
    void this.load();
  }

  private async load(): Promise<void> {
    const { loyaltyClubDriverId, memberToken } = this.params;
    await this.page.load(Number(loyaltyClubDriverId), memberToken);
    this.isLoading = false;
  }
}
