import { Component, inject, input } from '@angular/core';
import type { UserLoyaltyClub, UserSettings } from '../account/types';
import { OpenDialog } from '../frame/dialogs/open-dialog';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { formatMoment } from '../frame/filters/dates';
import { FILTERS } from '../frame/filters/filters';
import type { LoyaltyDriver } from './types';

export type ExpiryAnswer = 'renew' | 'findCustomer' | 'deleteLoyalty';

/** The dialog that asks the shopper what to do about an expired membership. */
@Component({
  selector: 'qv-membership-expired',
  imports: [FILTERS, QvDialog],
  template: `
    <qv-dialog [heading]="'Your membership has expired' | translate">
      <p>
        <b>{{ driver().name | translate }}</b>
      </p>
      <p>{{ 'Hello' | translate }} {{ userData().firstName }}{{ ',' | translate }}</p>
      <p>{{ 'Your club membership has expired on' | translate }} {{ expirationDate }}.</p>
      <p>
        {{ 'Membership number' | translate: ':' }}
        <b>
          <bdi>{{ userLoyalty().loyaltyCardId }}</bdi>
        </b>
      </p>
      <p>{{ 'Renew you membership and enjoy exclusive benefits and discounts' | translate }}.</p>
      @if (driver().clientConfig?.isRenewActive) {
        <button type="button" class="button wide" actions (click)="closeWith('renew')">
          {{ 'Renew membership' | translate }} - {{ driver().clientConfig?.product?.renewProductPrice ?? 0 | currency }}
        </button>
      }
      <button type="button" class="button second wide" actions (click)="closeWith('findCustomer')">
        {{ 'Enter a valid number' | translate }}
      </button>
      @if (!driver().clientConfig?.isRegisterToClubObligation) {
        <button type="button" class="button text wide" actions (click)="closeWith('deleteLoyalty')">
          {{ 'No thanks, continue shopping' | translate }}
        </button>
      }
    </qv-dialog>
  `,
  styles: 'p + p { margin-block-start: var(--s3); }',
})
export class MembershipExpired {
  private readonly dialog = inject(OpenDialog);
  readonly userData = input.required<UserSettings>();
  readonly userLoyalty = input.required<UserLoyaltyClub>();
  readonly driver = input.required<LoyaltyDriver>();

  protected closeWith(answer: ExpiryAnswer): void {
    this.dialog.hide(answer);
  }

  protected get expirationDate(): string {
    return formatMoment(this.userLoyalty().loyaltyClubExpiration, 'date');
  }
}
