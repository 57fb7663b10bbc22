import { DestroyRef, Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { LoginDialog } from '../../account/login-dialog';
import type { UserLoyaltyClub, UserSettings } from '../../account/types';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { Api } from '../../frame/api/api';
import { Loading } from '../../frame/api/loading';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { getTextByLangAndReplaceParams } from '../../frame/filters/retailer-text';
import { quietly } from '../../frame/quietly';
import { Links } from '../../frame/routing/links';
import { task } from '../../frame/task';
import { Coupons } from '../coupons';
import { LOYALTY_PAGE_METHODS } from '../enums';
import { ClubPage, clubPageOf } from '../club-entry';
import { Loyalty } from '../loyalty';
import { PointsRedemption } from '../points-redemption';
import type { LoyaltyClubConfig, LoyaltyDriver, LoyaltyMonth, PageComponent, PageContent, UserCoupon } from '../types';
import { LOYALTY_PAGE_COMPONENT_TYPES } from './component-types';
import { PointsState, pointsState } from './points-state';

const { BY_NAME, BY_VALUE } = LOYALTY_PAGE_COMPONENT_TYPES;
const { NON_LOYALTY_MEMBER } = LOYALTY_PAGE_METHODS;
const ANIMATION_MS = 5000;

/** The types of components after which the button to join can be repeated. */
const REPEATING: readonly number[] = [
  BY_NAME.MARKETING_BANNER,
  BY_NAME.STORES_COMPONENT,
  BY_NAME.POINTS_TO_CASHBACK_CALCULATOR,
  BY_NAME.EXTERNAL_SERVICES_LIST,
  BY_NAME.POTENTIAL_PERSONAL_COUPONS,
  BY_NAME.LOYALTY_SPECIALS_CAROUSEL,
];

/** Loads the data for a club's premium page, and contains the actions of its components. */
@Injectable()
export class PremiumPage {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly coupons = inject(Coupons);
  private readonly design = inject(MDesign);
  private readonly destroyRef = inject(DestroyRef);
  private readonly links = inject(Links);
  private readonly loading = inject(Loading);
  private readonly loginDialog = inject(LoginDialog);
  private readonly loyalty = inject(Loyalty);
  private readonly redemption = inject(PointsRedemption);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly user = inject(User);

  loyaltyClubDriver?: LoyaltyDriver;
  /** The visible components in their order. They are copies, because `contentOf` may replace their content. */
  components: PageComponent[] = [];
  /** The id of the visitor's club, or 0 if they aren't a member. */
  userType: number = NON_LOYALTY_MEMBER;
  /** Whether the visitor is only known as a member by the token in the URL, and not by their account. */
  isOneTimeUser = false;
  userPoints?: number;
  /** Undefined while the coupons are loading. */
  personalCoupons?: UserCoupon[];
  /** Whether to show the animation for redeemed points. */
  showAnimation = false;
  private isAsking = false;
  private userPointsToken?: string;
  private userLoyaltyCardId?: string;
  /**
   * The request for the history of the member's points. Cached, so that it isn't sent again whenever the history is
   * opened.
   */
  private history?: Promise<LoyaltyMonth[]>;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    this.destroyRef.onDestroy(() => clearTimeout(this.timer));
  }

  async load(driverType: number, memberToken?: string): Promise<void> {
    this.loyaltyClubDriver = this.config.retailer?.loyaltyClubDrivers?.find(
      ({ loyaltyClubDriverId }) => loyaltyClubDriverId === driverType,
    );
    if (!this.loyaltyClubDriver) return;
    await this.reloadShopper();
    const { membership } = this;
    this.userType = membership?.loyaltyClubId ?? NON_LOYALTY_MEMBER;
    this.isOneTimeUser = false;
    this.userPoints = undefined;
    if (!membership && memberToken) await quietly(this.loadMemberByToken(memberToken));
    this.components = this.getVisibleComponents();
    const isMember = !!membership && !!this.loyaltyClub;
    this.personalCoupons = isMember ? undefined : [];
    if (!isMember) return;
    void this.readPoints(membership);
    this.history = undefined;
    quietly(this.loadHistoryOnce(membership));
    this.coupons.get({}, { fireAndForgot: true }).then(
      ({ coupons }) => (this.personalCoupons = coupons ?? []),
      () => (this.personalCoupons = []),
    );
  }

  /** The shopper's account. Undefined for a guest, or if the account couldn't be loaded. */
  get userData(): UserSettings | undefined {
    return this.user.settings.id ? this.user.settings : undefined;
  }

  /** The shopper's membership in a club of this page's provider (`loyaltyClubDriver`). */
  get membership(): UserLoyaltyClub | undefined {
    const { loyaltyClubDriverId: type } = this.loyaltyClubDriver ?? {};
    return this.userData?.loyaltyClubs?.find(({ loyaltyClubDriverId }) => loyaltyClubDriverId === type);
  }

  get loyaltyClub(): LoyaltyClubConfig | undefined {
    return this.loyaltyClubDriver?.clientConfig?.loyaltyClubs?.[this.userType];
  }

  get pointsDecimals(): number {
    return this.loyaltyClubDriver?.clientConfig?.pointsDecimalRound || 1;
  }

  get pointsName(): string {
    return this.config.retailer?.settings.loyaltyClubPointsName || 'points';
  }

  /** What the member's points are worth. Undefined for non-members, and until the number of points has been loaded. */
  get points(): PointsState | undefined {
    const { userPoints, loyaltyClub } = this;
    return userPoints === undefined || !loyaltyClub ? undefined : pointsState(userPoints, loyaltyClub);
  }

  /**
   * Whether the shopper has redeemed points for the current cart. This doesn't depend on `userPoints`, which may be 0
   * after the redemption.
   */
  get isUsedPoints(): boolean {
    return !!this.loyaltyClub?.pointsToCashback && !!this.membership?.redeemedPointsAmount;
  }

  /** URLs of the pictures that are the same for all visitors. */
  get banners(): NonNullable<NonNullable<LoyaltyDriver['clientConfig']>['banners']> {
    return this.loyaltyClubDriver?.clientConfig?.banners ?? {};
  }

  /** URLs of the pictures of the visitor's club. */
  get clubBanners(): Record<string, string | undefined> {
    return this.loyaltyClub?.banners ?? {};
  }

  /** The texts and colours of the button to join. Undefined for members. */
  get signInContent(): PageContent | undefined {
    if (this.userType !== NON_LOYALTY_MEMBER) return undefined;
    return this.designOf(NON_LOYALTY_MEMBER).find(({ type }) => type === BY_NAME.SIGN_IN_COMPONENT)?.content;
  }

  questions({ content }: PageComponent): { question?: string; answer?: string }[] {
    const all = content?.questionsList?.[this.config.language.culture] ?? [];
    return all.filter(({ question, answer }) => question && answer);
  }

  hasSignInAfter({ type }: PageComponent): boolean {
    const { isDuplicate, duplicateAfter } = this.signInContent ?? {};
    return !!isDuplicate && !!duplicateAfter?.includes(type) && REPEATING.includes(type);
  }

  async goToSignIn({ content }: PageComponent): Promise<void> {
    const isLoggedIn = !!this.session.getUserLoginData();
    const { isActive, link } = content?.externalRegistration ?? {};
    if (isActive && isLoggedIn) return this.links.goToBannerHref(link);
    const main = this.loyalty.getRetailerClubDriver();
    if (!isLoggedIn && main && main.clientConfig?.shouldAllowLoginOrRegistrationToBothSiteAndLoyalty) {
      await this.loginDialog.goToLoginDialog();
      return;
    }
    this.state.go(this.clubPage);
  }

  /** The screen on which shoppers join the club, and members see their card. */
  get clubPage(): ClubPage {
    return this.loyaltyClubDriver ? clubPageOf(this.loyaltyClubDriver) : this.loyalty.clubPage;
  }

  /**
   * Redeems all points of the member, unless they are already redeemed: in another tab, on another device, or by an
   * attempt that got no response.
   */
  async redeemPoints(): Promise<void> {
    await this.changeRedemption(async () => {
      await this.reloadShopper();
      const { membership } = this;
      // The request has to contain the number of points, because all of them are redeemed at once. So loads the current
      // number first.
      if (membership && !this.isUsedPoints) await this.readPoints(membership);
      const { userPoints } = this;
      if (!membership || !userPoints || this.readPoints.hasFailed) return;
      if (!this.isUsedPoints) await this.redemption.redeem(membership, userPoints, this.userPointsToken);
      this.showAnimationBriefly();
    });
  }

  async unredeemedPoints(): Promise<void> {
    await this.changeRedemption(async () => {
      if (this.membership) await this.redemption.cancelRedemption(this.membership);
      clearTimeout(this.timer);
      this.showAnimation = false;
    });
  }

  async openExternalRedeemCodeDialog({ content }: PageComponent): Promise<void> {
    const cardId = this.isOneTimeUser ? this.userLoyaltyCardId : this.membership?.loyaltyCardId;
    const code = await this.loadForDialog(() =>
      this.requestFromDriver<string | number>('externalRedeemCode', { cardId }),
    );
    if (code === undefined) return;
    const load = () => import('./external-redeem-code-dialog').then(m => m.ExternalRedeemCodeDialog);
    const inputs = {
      code: String(code),
      content: content ?? {},
      picture: this.clubBanners['mobileLpdExternalCodePopup'],
    };
    await quietly(this.design.dialog({ load, inputs, focusOnOpen: false }));
  }

  async openExternalServicesListDialog({ content }: PageComponent): Promise<void> {
    const load = () => import('./external-services-list-dialog').then(m => m.ExternalServicesListDialog);
    const inputs = { markup: getTextByLangAndReplaceParams(content?.externalServicesHtml) };
    await quietly(this.design.dialog({ load, inputs }));
  }

  async openAccumulationRedemptionDialog({ content = {} }: PageComponent): Promise<void> {
    const { membership } = this;
    // After a failure, opens no dialog, because an empty one would say that there is no history. The shopper has
    // already been told.
    const months = membership && (await this.loadForDialog(() => this.loadHistoryOnce(membership)));
    if (!months) return;
    const load = () =>
      import('./accumulation-redemption-dialog/accumulation-redemption-dialog').then(
        m => m.AccumulationRedemptionDialog,
      );
    const builtIn = 'Your current point total is {Total Points Amount}';
    const text = getTextByLangAndReplaceParams(content.markTitleText, builtIn);
    const inputs = {
      content,
      months,
      banners: this.clubBanners,
      headline: text.replace(/\{total points amount\}/gi, () => String(this.userPoints ?? 0)).toLowerCase(),
    };
    await quietly(this.design.dialog({ load, inputs }));
  }

  /**
   * Loads the data for a dialog. Returns undefined if that fails, if an earlier tap is already loading data, or if the
   * shopper has left the screen.
   */
  private async loadForDialog<T>(find: () => Promise<T>): Promise<T | undefined> {
    if (this.isAsking) return undefined;
    this.isAsking = true;
    // Shows the loading indicator from the tap on, even if the request was sent earlier.
    const answer = await quietly(find().finally(this.loading.showLoading(null)));
    this.isAsking = false;
    return this.destroyRef.destroyed ? undefined : answer;
  }

  /** Runs a function that redeems points or cancels a redemption. The template shows whether it is in progress. */
  readonly changeRedemption = task((make: () => Promise<void>) => make());

  private showAnimationBriefly(): void {
    clearTimeout(this.timer);
    this.showAnimation = true;
    this.timer = setTimeout(() => (this.showAnimation = false), ANIMATION_MS);
  }

  private async reloadShopper(): Promise<void> {
    if (this.session.getUserLoginData()) await quietly(this.user.getUserSettings(true));
  }

  readonly readPoints = task(async ({ id }: UserLoyaltyClub) => {
    const { points, token } = await this.loyalty.getUserCashbackPoints(id, this.pointsDecimals);
    this.userPoints = Number(points) || 0;
    this.userPointsToken = token;
    if (this.isUsedPoints) this.showAnimationBriefly();
  });

  /** Loads the history once. After a failure, the next call tries again. */
  private loadHistoryOnce({ id }: UserLoyaltyClub): Promise<LoyaltyMonth[]> {
    return (this.history ??= this.loyalty.getLastTransactions(id).then(
      months => months ?? [],
      failure => {
        this.history = undefined;
        throw failure;
      },
    ));
  }

  private async loadMemberByToken(token: string): Promise<void> {
    const answer = await this.requestFromDriver<MemberAnswer>('memberByToken', { token });
    this.isOneTimeUser = true;
    this.userLoyaltyCardId = answer.loyaltyCardId;
    this.userPoints = Number(answer.points) || 0;
    this.userType = answer.loyaltyClubId;
  }

  private requestFromDriver<T>(what: string, params: Record<string, unknown>): Promise<T> {
    return this.api.request({
      url: `/v2/retailers/:rid/loyalty/drivers/${this.loyaltyClubDriver!.id}/${what}`,
      params,
    });
  }

  private designOf(userType: number): PageComponent[] {
    return this.loyaltyClubDriver?.loyaltyPageDesign?.[userType] ?? [];
  }

  private getVisibleComponents(): PageComponent[] {
    const isShown = ({ type, isActive }: PageComponent) =>
      BY_VALUE[type]?.disabled === false &&
      type !== BY_NAME.MEMBER_MAIN_BANNER &&
      (BY_VALUE[type].isMandatory || !!isActive) &&
      (type !== BY_NAME.POINTS_ACCUMULATION_PROGRESS_BAR || !!this.loyaltyClub?.pointsToCashback);
    return this.designOf(this.userType)
      .filter(isShown)
      .sort((a, b) => (a.sort ?? 0) - (b.sort ?? 0))
      .map(component => ({ ...component, content: this.contentOf(component) }));
  }

  /**
   * Returns the content of a component of the page. If its type is marked as `isGeneral`, members see what the retailer
   * has entered for non-members, if there is anything.
   */
  private contentOf({ type, content }: PageComponent): PageContent | undefined {
    const isGeneral = this.userType !== NON_LOYALTY_MEMBER && BY_VALUE[type]?.isGeneral;
    const general = isGeneral && this.designOf(NON_LOYALTY_MEMBER).find(each => each.type === type)?.content;
    if (!general) return content;
    return type === BY_NAME.EXTERNAL_SERVICES_LIST ? { ...content, ...general } : general;
  }
}

/** The data about a member who has opened the page by a link with a `memberToken`. */
interface MemberAnswer {
  loyaltyCardId: string;
  points: number | string;
  pointsToken: string;
  loyaltyClubId: number;
}
