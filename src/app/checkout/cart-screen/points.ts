import { Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import { Config } from '../../frame/config/config';
import { name } from '../../frame/filters/name';
import { translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { LOYALTY_CLUB_DRIVERS } from '../../loyalty/enums';
import { Loyalty } from '../../loyalty/loyalty';
import type { LoyaltyClubConfig } from '../../loyalty/types';

/** The points that a cart earns, with the texts and colours of the club. */
export interface Points {
  amount: number;
  text: string;
  unit: string;
  icon?: string;
  color?: string;
  background?: string;
}

const pointElementOf = (club?: LoyaltyClubConfig | null) => club?.loyaltyPages?.accumulatedPointElementInCartComponent;

/** Returns the points for an amount, rounded down to one decimal. */
const earnedPoints = (total: number, ratio: number) => Math.floor((total / ratio) * 10) / 10;

@Injectable({ providedIn: 'root' })
export class CartPoints {
  private readonly config = inject(Config);
  private readonly loyalty = inject(Loyalty);
  private readonly user = inject(User);

  /** Returns the points for a cart that costs `total`, or undefined if there are none. */
  async pointsFor(total: number): Promise<Points | undefined> {
    const collecting = this.collectingClub;
    const isCollecting = !!pointElementOf(collecting)?.isActive;
    const own = await this.findCashbackClub();
    const ratio = (pointElementOf(own)?.isActive && own?.moneyToPointRatio) || 0;
    const amount =
      ratio > 0
        ? earnedPoints(total, ratio)
        : isCollecting
          ? earnedPoints(total, collecting!.moneyToPointRatio || 1)
          : 0;
    return amount ? describePoints(amount, isCollecting ? collecting! : own!) : undefined;
  }

  /** The retailer's club for collecting points. */
  private get collectingClub(): LoyaltyClubConfig | undefined {
    const { clientConfig, loyaltyClubIds } =
      this.loyalty.getLoyaltyDriver(LOYALTY_CLUB_DRIVERS.ACCUMULATED_POINTS) ?? {};
    return clientConfig?.loyaltyClubs?.[loyaltyClubIds?.[0] ?? 0];
  }

  /** Returns the shopper's club whose points can be redeemed for money, if they have joined one. */
  private async findCashbackClub(): Promise<LoyaltyClubConfig | null | undefined> {
    const clubs = this.config.retailer?.loyaltyClubDriver?.clientConfig?.loyaltyClubs ?? {};
    const settings = await quietly(this.user.getUserSettings());
    const own = settings?.loyaltyClubs?.find(({ loyaltyClubId: id }) => clubs[id]?.pointsToCashback);
    return own && this.loyalty.getRetailerClubConfig(own.loyaltyClubId);
  }
}

function describePoints(amount: number, club: LoyaltyClubConfig): Points {
  const { visibility } = club.loyaltyPages ?? {};
  const { textNames, textColor: color, backgroundColor: background } = pointElementOf(club) ?? {};
  const unit = name(visibility?.tex) || translate('points', amount);
  return { amount, unit, text: name(textNames) || unit, icon: visibility?.clubPointIcon, color, background };
}
