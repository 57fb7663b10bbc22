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
import { ClubPage, Loyalty, clubPageOf } from '../loyalty';
import { PointsRedemption } from '../points-redemption';
import type { LoyaltyClubConfig, LoyaltyDriver, LoyaltyMonth, PageComponent, PageContent, UserCoupon } from '../types';
import { LOYALTY_PAGE_COMPONENT_TYPES } from './component-types';
import { PointsState, pointsState } from './points-state';

const { BY_NAME, BY_VALUE } = LOYALTY_PAGE_COMPONENT_TYPES;
const { NON_LOYALTY_MEMBER } = LOYALTY_PAGE_METHODS;
const ANIMATION_MS = 5000;

/** After these the way to join may be shown once more. */
const REPEATING: readonly number[] = [
  BY_NAME.MARKETING_BANNER,
  BY_NAME.STORES_COMPONENT,
  BY_NAME.POINTS_TO_CASHBACK_CALCULATOR,
  BY_NAME.EXTERNAL_SERVICES_LIST,
  BY_NAME.POTENTIAL_PERSONAL_COUPONS,
  BY_NAME.LOYALTY_SPECIALS_CAROUSEL,
];

/** Who visits the designed page of a club, what it shows then, and what its parts can do. */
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
  /** What is shown, in order; a copy, in which members find what holds for everybody. */
  components: PageComponent[] = [];
  /** The visitor's club, or 0. */
  userType: number = NON_LOYALTY_MEMBER;
  /** Known only by the link that led here. */
  isOneTimeUser = false;
  userPoints?: number;
  /** Nothing while they are on their way. */
  personalCoupons?: UserCoupon[];
  /** The points have just been redeemed. */
  showAnimation = false;
  private isAsking = false;
  private userPointsToken?: string;
  private userLoyaltyCardId?: string;
  /** What the member gained and spent: on its way, or here. */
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
    await this.readShopper();
    const { membership } = this;
    this.userType = membership?.loyaltyClubId ?? NON_LOYALTY_MEMBER;
    this.isOneTimeUser = false;
    this.userPoints = undefined;
    if (!membership && memberToken) await quietly(this.findMember(memberToken));
    this.components = this.arrange();
    const isMember = !!membership && !!this.loyaltyClub;
    this.personalCoupons = isMember ? undefined : [];
    if (!isMember) return;
    void this.readPoints(membership);
    this.history = undefined;
    quietly(this.readHistory(membership));
    this.coupons.get({}, { fireAndForgot: true }).then(
      ({ coupons }) => (this.personalCoupons = coupons ?? []),
      () => (this.personalCoupons = []),
    );
  }

  /** The shopper's record; nothing for a guest. */
  get userData(): UserSettings | undefined {
    return this.user.settings.id ? this.user.settings : undefined;
  }

  /** Of this driver; as the shopper's record says now. */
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

  /** Nothing until the balance is known. */
  get points(): PointsState | undefined {
    const { userPoints, loyaltyClub } = this;
    return userPoints === undefined || !loyaltyClub ? undefined : pointsState(userPoints, loyaltyClub);
  }

  /** The balance may have gone down with the redemption, which can be taken back nevertheless. */
  get isUsedPoints(): boolean {
    return !!this.loyaltyClub?.pointsToCashback && !!this.membership?.redeemedPointsAmount;
  }

  /** The driver's pictures. */
  get banners(): NonNullable<NonNullable<LoyaltyDriver['clientConfig']>['banners']> {
    return this.loyaltyClubDriver?.clientConfig?.banners ?? {};
  }

  /** The pictures of the visitor's club. */
  get clubBanners(): Record<string, string | undefined> {
    return this.loyaltyClub?.banners ?? {};
  }

  /** How the way to join looks. */
  get signIn(): PageContent | undefined {
    if (this.userType !== NON_LOYALTY_MEMBER) return undefined;
    return this.designOf(NON_LOYALTY_MEMBER).find(({ type }) => type === BY_NAME.SIGN_IN_COMPONENT)?.content;
  }

  questions({ content }: PageComponent): { question?: string; answer?: string }[] {
    const all = content?.questionsList?.[this.config.language.culture] ?? [];
    return all.filter(({ question, answer }) => question && answer);
  }

  repeatsSignIn({ type }: PageComponent): boolean {
    const { isDuplicate, duplicateAfter } = this.signIn ?? {};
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

  /** Where others join the club, and members find their card. */
  get clubPage(): ClubPage {
    return this.loyaltyClubDriver ? clubPageOf(this.loyaltyClubDriver) : this.loyalty.clubPage;
  }

  /** Once: what another tab or device has done, or an attempt whose answer got lost, counts as done. */
  async redeemPoints(): Promise<void> {
    await this.change(async () => {
      await this.readShopper();
      const { membership } = this;
      // All of them, as many as there are now.
      if (membership && !this.isUsedPoints) await this.readPoints(membership);
      const { userPoints } = this;
      if (!membership || !userPoints || this.readPoints.hasFailed) return;
      if (!this.isUsedPoints) await this.redemption.redeem(membership, userPoints, this.userPointsToken);
      this.animate();
    });
  }

  async unredeemedPoints(): Promise<void> {
    await this.change(async () => {
      if (this.membership) await this.redemption.takeBack(this.membership);
      clearTimeout(this.timer);
      this.showAnimation = false;
    });
  }

  async openExternalRedeemCodeDialog({ content }: PageComponent): Promise<void> {
    const cardId = this.isOneTimeUser ? this.userLoyaltyCardId : this.membership?.loyaltyCardId;
    const code = await this.findForDialog(() => this.askDriver<string | number>('externalRedeemCode', { cardId }));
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
    // Without an answer, of which the shopper has been told, nobody can say that there is no history.
    const months = membership && (await this.findForDialog(() => this.readHistory(membership)));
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

  /** What a dialog is to show: once for several taps, and not for who has left the page meanwhile. */
  private async findForDialog<T>(find: () => Promise<T>): Promise<T | undefined> {
    if (this.isAsking) return undefined;
    this.isAsking = true;
    // It may have been asked for before the tap.
    const answer = await quietly(find().finally(this.loading.raise(null)));
    this.isAsking = false;
    return this.destroyRef.destroyed ? undefined : answer;
  }

  /** Redeems points, or takes that back. */
  readonly change = task((make: () => Promise<void>) => make());

  private animate(): void {
    clearTimeout(this.timer);
    this.showAnimation = true;
    this.timer = setTimeout(() => (this.showAnimation = false), ANIMATION_MS);
  }

  private async readShopper(): Promise<void> {
    if (this.session.getUserLoginData()) await quietly(this.user.getUserSettings(true));
  }

  readonly readPoints = task(async ({ id }: UserLoyaltyClub) => {
    const { points, token } = await this.loyalty.getUserCashbackPoints(id, this.pointsDecimals);
    this.userPoints = Number(points) || 0;
    this.userPointsToken = token;
    if (this.isUsedPoints) this.animate();
  });

  /** Once, unless that failed. */
  private readHistory({ id }: UserLoyaltyClub): Promise<LoyaltyMonth[]> {
    return (this.history ??= this.loyalty.getLastTransactions(id).then(
      months => months ?? [],
      failure => {
        this.history = undefined;
        throw failure;
      },
    ));
  }

  private async findMember(token: string): Promise<void> {
    const answer = await this.askDriver<MemberAnswer>('memberByToken', { token });
    this.isOneTimeUser = true;
    this.userLoyaltyCardId = answer.loyaltyCardId;
    this.userPoints = Number(answer.points) || 0;
    this.userType = answer.loyaltyClubId;
  }

  private askDriver<T>(what: string, params: Record<string, unknown>): Promise<T> {
    return this.api.request({
      url: `/v2/retailers/:rid/loyalty/drivers/${this.loyaltyClubDriver!.id}/${what}`,
      params,
    });
  }

  private designOf(userType: number): PageComponent[] {
    return this.loyaltyClubDriver?.loyaltyPageDesign?.[userType] ?? [];
  }

  private arrange(): PageComponent[] {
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

  /** Members find what is the same for everybody as it was made for those who aren't. */
  private contentOf({ type, content }: PageComponent): PageContent | undefined {
    const isGeneral = this.userType !== NON_LOYALTY_MEMBER && BY_VALUE[type]?.isGeneral;
    const general = isGeneral && this.designOf(NON_LOYALTY_MEMBER).find(each => each.type === type)?.content;
    if (!general) return content;
    return type === BY_NAME.EXTERNAL_SERVICES_LIST ? { ...content, ...general } : general;
  }
}

/** What a member's link is good for. */
interface MemberAnswer {
  loyaltyCardId: string;
  points: number | string;
  pointsToken: string;
  loyaltyClubId: number;
}
