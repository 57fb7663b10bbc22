import { Component, DestroyRef, inject } from '@angular/core';
import { AnchorUISref, StateService, UISref } from '@uirouter/angular';
import { LoginDialog } from '../../account/login-dialog';
import type { UserSettings } from '../../account/types';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { NamePipe, name } from '../../frame/filters/name';
import { QvIcon } from '../../frame/icons/icon';
import { Navigation } from '../../frame/navigation';
import { quietly } from '../../frame/quietly';
import { Links } from '../../frame/routing/links';
import { roundNumber } from '../../frame/round-number';
import { succeeds } from '../../frame/succeeds';
import { task } from '../../frame/task';
import { USER_LOYALTY_TYPES, UserLoyaltyType } from '../enums';
import { hasMembershipInCart } from '../joining';
import { Loyalty } from '../loyalty';
import type { ByCulture, HomepageCard, LoyaltyClubConfig, LoyaltyDriver } from '../types';

const { ELIGIBLE_TO_REDEEM, NOT_ELIGIBLE_TO_REDEEM, NON_REGISTERED, HAS_ZERO_POINT } = USER_LOYALTY_TYPES;

/** What the home screen's box about the loyalty club needs to know about the visitor. */
interface Visitor {
  /** Undefined for a guest. */
  user?: UserSettings;
  club: LoyaltyClubConfig;
  driver: LoyaltyDriver;
  isMember: boolean;
  points: number;
  numberOfSpecials?: number;
}

/** The box about the loyalty club on the home screen. It shows members their points, and invites others to join. */
@Component({
  selector: 'qv-point-redemption',
  imports: [AnchorUISref, NamePipe, QvIcon, UISref],
  templateUrl: './qv-point-redemption.html',
  styleUrl: './qv-point-redemption.scss',
  // Sets the class statically, too, so that it applies before Angular has first rendered the component.
  host: { class: 'loading', '[class.loading]': 'isLoading' },
})
export class QvPointRedemption {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly links = inject(Links);
  private readonly loginDialog = inject(LoginDialog);
  private readonly navigation = inject(Navigation);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly user = inject(User);
  protected readonly loyalty = inject(Loyalty);
  protected readonly joining = NON_REGISTERED;
  protected visitor?: Visitor;
  /** Whether the data for the box is still loading. Meanwhile, a placeholder is shown. */
  protected isLoading = true;
  /**
   * Number of the latest call of `load`. The results of earlier calls are ignored, because the shopper may have logged
   * in or out since.
   */
  private turn = 0;

  constructor() {
    const [destroyed, events] = [inject(DestroyRef), inject(Events)];
    for (const event of ['login', 'logout'] as const) events.on(event, () => void this.load(), destroyed);
    void this.load();
  }

  /** The kind of visitor, on which the texts in the box depend. */
  protected get visitorKind(): UserLoyaltyType {
    const { isMember, points, club } = this.visitor!;
    if (!isMember) return NON_REGISTERED;
    if (!points) return HAS_ZERO_POINT;
    return points >= (club.minPointsNum ?? 0) ? ELIGIBLE_TO_REDEEM : NOT_ELIGIBLE_TO_REDEEM;
  }

  /**
   * The texts and colours of the box. Undefined if the box is hidden. For members without points, it is hidden until
   * their coupons have been counted.
   */
  protected get card(): HomepageCard | undefined {
    if (!this.visitor || (this.visitorKind === HAS_ZERO_POINT && this.numberOfCoupons === undefined)) return undefined;
    if (this.visitorKind === NON_REGISTERED && hasMembershipInCart(this.cart)) return undefined;
    const { isActive, userType } = this.visitor.club.loyaltyPages?.homepage ?? {};
    return isActive ? (userType?.[this.visitorKind] ?? {}) : undefined;
  }

  protected get title(): string {
    return this.insertNumber(this.card?.title?.text, 'points amount', this.visitor!.points);
  }

  protected get subTitle(): string {
    const { points, club } = this.visitor!;
    const { minPointsNum: minimum = 0, pointsToCashbackRatio = 0 } = club;
    const text = this.card?.subTitle?.text;
    if (this.visitorKind === ELIGIBLE_TO_REDEEM) {
      return this.insertNumber(text, 'cashback amount', roundNumber(points * pointsToCashbackRatio));
    }
    if (this.visitorKind === NOT_ELIGIBLE_TO_REDEEM) return this.insertNumber(text, 'money amount', minimum - points);
    return this.insertNumber(text, 'points amount', minimum);
  }

  /** The progress bar, which is full when the member has enough points to redeem them. Undefined if no bar is shown. */
  protected get progress(): { text: string; minimum: number } | undefined {
    const { points, club } = this.visitor!;
    const minimum = club.minPointsNum ?? 0;
    if (!minimum || (this.visitorKind !== NOT_ELIGIBLE_TO_REDEEM && this.visitorKind !== HAS_ZERO_POINT))
      return undefined;
    return { text: this.insertNumber(this.card?.progressBar?.text, 'points amount', points), minimum };
  }

  protected get numberOfCoupons(): number | undefined {
    return this.navigation.numberOfCoupons;
  }

  /** Opens the registration for the club. Guests are then asked to log in, too. */
  protected readonly goToSignInMembership = task(async () => {
    const { isActive, link } = this.card?.externalRegistration ?? {};
    if (this.visitor?.user && isActive) return this.links.goToBannerHref(link);
    const isGuest = !this.visitor?.user;
    const isOpen = await succeeds(this.state.go('app.extendedLoyaltyClub'));
    if (isGuest && isOpen) await this.loginDialog.goToLoginDialog();
  });

  private insertNumber(text: ByCulture | undefined, slot: string, value: number): string {
    return name(text).replace(`{${slot}}`, () => String(value));
  }

  private async load(): Promise<void> {
    const turn = ++this.turn;
    this.visitor = undefined;
    this.isLoading = true;
    await this.config.waitForInit();
    // If the data can't be loaded, the box is hidden. The shopper isn't told, because they haven't asked for it.
    const visitor = await quietly(this.loadVisitor());
    if (turn !== this.turn) return;
    this.visitor = visitor;
    this.isLoading = false;
  }

  private async loadVisitor(): Promise<Visitor | undefined> {
    const { loyalty } = this;
    const user = this.session.getUserLoginData() && (await this.user.getUserSettings());
    if (user && !user.id) return undefined;
    if (!user?.loyaltyClubs?.length) {
      if (loyalty.isClosedToShopper) return undefined;
      const driver = loyalty.getRetailerClubDriver();
      // This is the club with the lowest id, because objects list numeric keys in ascending order.
      const [club] = Object.values((driver && driver.clientConfig?.loyaltyClubs) || {});
      return driver && club ? { user, driver, club, isMember: false, points: 0 } : undefined;
    }
    const membership = loyalty.findUserCashbackLoyaltyClub();
    const driver = loyalty.getLoyaltyDriver(membership?.loyaltyClubDriverId);
    const club = driver?.clientConfig?.loyaltyClubs?.[membership!.loyaltyClubId];
    if (!driver || !club?.loyaltyPages?.homepage?.isActive) return undefined;
    const options = { fireAndForgot: true };
    const [{ points }, { total: numberOfSpecials }] = await Promise.all([
      loyalty.getUserCashbackPoints(membership!.id, 0, options),
      loyalty.getSpecialsLoyalty(driver.loyaltyClubIds ?? [], 0, options),
    ]);
    return { user, driver, club, isMember: true, points: Number(points) || 0, numberOfSpecials };
  }
}
