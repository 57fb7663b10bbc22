import { Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import { Config } from '../../frame/config/config';
import { name } from '../../frame/filters/name';
import { translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { LOYALTY_CLUB_DRIVERS } from '../../loyalty/enums';
import { Loyalty } from '../../loyalty/loyalty';
import type { LoyaltyClubConfig } from '../../loyalty/types';

/** The points that a cart earns, as the club wants them shown. */
export interface Points {
  amount: number;
  text: string;
  unit: string;
  icon?: string;
  color?: string;
  background?: string;
}

const elementOf = (club?: LoyaltyClubConfig | null) => club?.loyaltyPages?.accumulatedPointElementInCartComponent;

/** With one decimal, never more than was earned. */
const earned = (total: number, ratio: number) => Math.floor((total / ratio) * 10) / 10;

/** Reckons the loyalty points of the cart. */
@Injectable({ providedIn: 'root' })
export class CartPoints {
  private readonly config = inject(Config);
  private readonly loyalty = inject(Loyalty);
  private readonly user = inject(User);

  /** For what the cart costs. */
  async of(total: number): Promise<Points | undefined> {
    const collecting = this.collectingClub;
    const isCollecting = !!elementOf(collecting)?.isActive;
    const own = await this.cashbackClub();
    const ratio = (elementOf(own)?.isActive && own?.moneyToPointRatio) || 0;
    const amount =
      ratio > 0 ? earned(total, ratio) : isCollecting ? earned(total, collecting!.moneyToPointRatio || 1) : 0;
    return amount ? show(amount, isCollecting ? collecting! : own!) : undefined;
  }

  /** The club of the retailer's driver that collects points with every purchase. */
  private get collectingClub(): LoyaltyClubConfig | undefined {
    const { clientConfig, loyaltyClubIds } =
      this.loyalty.getLoyaltyDriver(LOYALTY_CLUB_DRIVERS.ACCUMULATED_POINTS) ?? {};
    return clientConfig?.loyaltyClubs?.[loyaltyClubIds?.[0] ?? 0];
  }

  /** The shopper's own club whose points are worth money. */
  private async cashbackClub(): Promise<LoyaltyClubConfig | null | undefined> {
    const clubs = this.config.retailer?.loyaltyClubDriver?.clientConfig?.loyaltyClubs ?? {};
    const settings = await quietly(this.user.getUserSettings());
    const own = settings?.loyaltyClubs?.find(({ loyaltyClubId: id }) => clubs[id]?.pointsToCashback);
    return own && this.loyalty.getRetailerClubConfig(own.loyaltyClubId);
  }
}

function show(amount: number, club: LoyaltyClubConfig): Points {
  const { visibility } = club.loyaltyPages ?? {};
  const { textNames, textColor: color, backgroundColor: background } = elementOf(club) ?? {};
  const unit = name(visibility?.tex) || translate('points', amount);
  return { amount, unit, text: name(textNames) || unit, icon: visibility?.clubPointIcon, color, background };
}
