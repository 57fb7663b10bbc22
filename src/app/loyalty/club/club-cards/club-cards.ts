import { NgTemplateOutlet } from '@angular/common';
import { Component, inject, input, output } from '@angular/core';
import { PHONE_TYPES } from '../../../account/enums';
import { fullName } from '../../../account/full-name';
import type { UserSettings } from '../../../account/types';
import { Config } from '../../../frame/config/config';
import { formatMoment } from '../../../frame/filters/dates';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { QvBarcode } from '../../../frame/widgets/barcode';
import type { LoyaltyDriver } from '../../types';
import { withCheckDigit } from '../check-digit';
import type { Membership } from '../club-view';

/** Card numbers that fit into a UPC barcode, which has 11 digits and a check digit. */
const SCANNED = /^\d{11}$/;

/** Shows the shopper's club cards, and the retailer's other clubs. */
@Component({
  selector: 'club-cards',
  imports: [FILTERS, NgTemplateOutlet, QvBarcode, QvIcon],
  templateUrl: './club-cards.html',
  styleUrl: './club-cards.scss',
})
export class ClubCards {
  private readonly config = inject(Config);
  readonly drivers = input.required<LoyaltyDriver[]>();
  /** The shopper's memberships. The keys are the types of the clubs' providers (`loyaltyClubDriverId`). */
  readonly memberships = input.required<Partial<Record<number, Membership>>>();
  readonly user = input.required<UserSettings>();
  readonly choose = output<LoyaltyDriver>();

  /** The clubs whose cards the shopper has. */
  protected get joinedClubs(): LoyaltyDriver[] {
    return this.drivers().filter(driver => this.membershipOf(driver)?.loyaltyCardId);
  }

  protected get otherClubs(): LoyaltyDriver[] {
    return this.drivers().filter(driver => !this.membershipOf(driver)?.loyaltyCardId);
  }

  protected membershipOf({ loyaltyClubDriverId }: LoyaltyDriver): Membership | undefined {
    return this.memberships()[loyaltyClubDriverId!];
  }

  protected nameOf({ name }: LoyaltyDriver): string {
    return name || this.config.retailer?.title || '';
  }

  protected hasBarcode({ clientConfig }: LoyaltyDriver, card: string): boolean {
    return !!clientConfig?.addBarcodeOnLoyaltyMobile && SCANNED.test(card);
  }

  protected shownCardNumber({ clientConfig }: LoyaltyDriver, card: string): string {
    return clientConfig?.addBarcodeOnLoyaltyMobile ? withCheckDigit(card) : card;
  }

  protected formatDate(expiration: string): string {
    return formatMoment(expiration, 'date');
  }

  protected get nameAndPhone(): string {
    const mobile = this.user().phones?.find(({ typeVal }) => typeVal === PHONE_TYPES.MOBILE)?.phoneNumber;
    return [fullName(this.user()), mobile].filter(Boolean).join(', ');
  }
}
