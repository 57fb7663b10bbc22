import { NgTemplateOutlet } from '@angular/common';
import { Component, DestroyRef, DoCheck, inject, viewChild, viewChildren } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { STATE_ON_HOLD_KEY } from '../../account/enums';
import { LoginDialog } from '../../account/login-dialog';
import { Session } from '../../account/session';
import { DeliveryArea } from '../../areas/delivery-area/delivery-area';
import { DeliveryMode } from '../../areas/delivery-mode';
import { NextDeliveryWidget } from '../../areas/next-delivery/next-delivery';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { Retailer } from '../../frame/config/retailer';
import type { Banner, RetailerSettings } from '../../frame/config/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import { quietly } from '../../frame/quietly';
import { Root } from '../../frame/root';
import { NearScreen } from '../../frame/widgets/near-screen';
import { ClubEntry } from '../../loyalty/club-entry';
import { QvPointRedemption } from '../../loyalty/qv-point-redemption/qv-point-redemption';
import { ADVERTISEMENT_GROUP_TYPE, BANNER_HEIGHT } from '../../product/enums';
import { HomeBanner } from './home-banner-carousel/home-banner';
import { HomeBannerCarousel } from './home-banner-carousel/home-banner-carousel';
import { HomePageComponent, isMobileCarousel } from './home-component';
import { HomeItems } from './home-items';
import { HomePageBubble } from './home-page-bubble/home-page-bubble';
import { HomeVideo } from './home-video/home-video';
import { QvMobileCarousel } from './mobile-carousel/mobile-carousel';
import { PermanentFilters } from '../../product/permanent-filters';
import { PermanentViewFiltersDialog } from '../filters/permanent-view-filters-dialog';
import { QvHomePageComponents } from './qv-home-page-components';
import { activeBannersOrFirst } from './banners';
import { DeliveryModeSwitch } from './delivery-mode-switch';
import { HomeBlock } from './home-block';
import { createSuggestionsStrip } from './suggestions';

/**
 * The heights in `BANNER_HEIGHT` are meant for a font size of 20.25 pixels, but the app's is 16. They don't grow with
 * the shopper's font size, because the pictures don't.
 */
const SCALE = 16 / 20.25;
/** How long the last components may take to get their final height after they have loaded. */
const SETTLED_MS = 500;

@Component({
  selector: 'qv-home',
  imports: [
    DeliveryArea,
    DeliveryModeSwitch,
    FILTERS,
    HomeBanner,
    HomeBannerCarousel,
    HomeBlock,
    HomePageBubble,
    HomeVideo,
    NearScreen,
    NextDeliveryWidget,
    NgTemplateOutlet,
    QvIcon,
    QvMobileCarousel,
    QvPointRedemption,
  ],
  templateUrl: './home.html',
  styleUrl: './home.scss',
})
export class HomeCtrl implements DoCheck {
  private readonly api = inject(Api);
  private readonly destroyRef = inject(DestroyRef);
  private readonly filtersDialog = inject(PermanentViewFiltersDialog);
  private readonly mDesign = inject(MDesign);
  private readonly loginDialog = inject(LoginDialog);
  private readonly retailers = inject(Retailer);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly service = inject(QvHomePageComponents);
  private readonly items = inject(HomeItems);
  private readonly cursor = this.service.scroll();
  /**
   * Requests the first components without waiting for the configuration. `loadNextComponents` retries after a failure.
   */
  private readonly first = quietly(this.service.getHomePageComponents());
  protected readonly club = inject(ClubEntry);
  protected readonly config = inject(Config);
  protected readonly delivery = inject(DeliveryMode);
  protected readonly permanent = inject(PermanentFilters);
  protected readonly root = inject(Root);

  protected retailer?: RetailerSettings;
  protected banners: Banner[] = [];
  protected bannerHeight = '';
  protected components: HomePageComponent[] = [];
  protected mobileCarousel: { data: HomePageComponent }[] = [];
  /** Whether the retailer's own shortcuts replace the app's buttons. Undefined until the back end has responded. */
  protected hideNavigationButtons?: boolean;
  /** Whether the app has tried to restore the shopper's branch and area. */
  protected isConfigured = false;
  protected isEnableNewNavBar = false;
  protected showGradient = false;
  protected failed = false;
  protected loading = false;
  /** Whether the screen is long enough for a button back to the top. Undefined until all components are loaded. */
  protected hasScroll?: boolean;
  /**
   * Whether the window is low: on a small phone, or if the browser's bars take up much of the screen. Read only once,
   * because an open keyboard makes the window lower, too.
   */
  protected readonly isLow = innerHeight < 640;
  /** Whether the first components have loaded or failed. The video and all banners but the first wait for this. */
  protected isQuiet = false;

  private readonly blocks = viewChildren(HomeBlock);
  private readonly end = viewChild.required('end', { read: NearScreen });

  constructor() {
    const events = inject(Events);
    this.root.title = 'home_page_title';
    events.on('vertical-scroll-end', () => void this.loadNextComponents(), this.destroyRef);
    events.on('footer.home.click', () => this.scroll(), this.destroyRef);
    void this.config.waitForInit().then(() => (this.isConfigured = true));
    const { latestSettings } = this.retailers;
    if (latestSettings) this.show(latestSettings);
    // If cached settings are already shown, ignores newer ones until the home screen opens again.
    void this.retailers.getRetailerSettings().then(retailer => this.retailer ?? this.show(retailer));
  }

  /**
   * Loads more components while the end of the screen is near. If the new components are empty, the end stays near, so
   * the next ones are loaded, too.
   */
  ngDoCheck(): void {
    const blocks = this.blocks();
    const isFilled =
      blocks.length === this.components.length && blocks.every(({ isFirstPageSettled }) => isFirstPageSettled);
    this.isQuiet ||= !this.hasMoreComponents || this.failed || (isFilled && !!blocks.length);
    if (!this.retailer || this.failed || !this.end().near) return;
    if (!isFilled) return;
    if (this.hasMoreComponents) void this.loadNextComponents();
    else if (this.hasScroll === undefined) {
      this.hasScroll = false;
      setTimeout(() => (this.hasScroll = canScroll()), SETTLED_MS);
    }
  }

  protected get backgroundImage(): string | undefined {
    return this.retailers.backgroundImage;
  }

  /** Whether a loyalty club has something to show on the home screen. */
  protected get hasClubCard(): boolean {
    const clubs = this.retailer?.loyaltyClubDrivers?.flatMap(({ clientConfig }) =>
      Object.values(clientConfig?.loyaltyClubs ?? {}),
    );
    return !!clubs?.some(({ loyaltyPages }) => loyaltyPages?.homepage?.isActive);
  }

  protected get hasMoreComponents(): boolean {
    return !this.cursor.ended;
  }

  protected get bannerInterval(): number {
    return (Number(this.retailer?.settings.bannerSliderInterval) || 10) * 1000;
  }

  /** Scrolls to the top of the screen. */
  protected scroll(): void {
    mainElement()?.scrollTo({ top: 0, behavior: 'smooth' });
  }

  protected openFiltersDialog(): void {
    void this.filtersDialog.show(this.destroyRef);
  }

  /** If the shopper has to log in to see their lists, stores which screen to open after the login. */
  protected goToShopLists(): void {
    if (!this.session.getUserLoginData()) onDevice.setItem(STATE_ON_HOLD_KEY, 'app.recentPurchases');
  }

  protected async openPromotion(): Promise<void> {
    if (!this.session.getUserLoginData()) return void quietly(this.loginDialog.goToLoginDialog());
    const load = () => import('../specials/single-promotion/single-promotion').then(m => m.SinglePromotion);
    await quietly(this.mDesign.dialog({ load, inputs: { promotion: this.retailer!.promotion! } }));
  }

  /** Loads and shows the next components, unless all are loaded or a request is in progress. */
  protected async loadNextComponents(): Promise<void> {
    if (this.loading || !this.retailer || this.cursor.ended) return;
    this.loading = true;
    this.failed = false;
    try {
      // Takes components that are already loaded without waiting, so that the whole screen is drawn in one step.
      let page = this.cursor.take();
      if (!page) {
        await this.first;
        page = await this.cursor.next();
      }
      const shortcuts = page.filter(isMobileCarousel);
      if (shortcuts.length) this.mobileCarousel = [...this.mobileCarousel, ...shortcuts.map(data => ({ data }))];
      this.add(page.filter(component => !isMobileCarousel(component)));
    } catch {
      this.failed = true;
    }
    this.loading = false;
  }

  private add(components: HomePageComponent[]): void {
    for (const component of components) this.items.preloadFirstItems(component);
    this.components.push(...components);
  }

  private show(retailer: RetailerSettings): void {
    const { settings, mobileNavbarSettings } = retailer;
    const navbar = tryParseJson<{ isEnable?: { appHeader?: boolean }; showGradient?: boolean }>(
      mobileNavbarSettings,
      {},
    );
    this.retailer = retailer;
    this.isEnableNewNavBar = !!navbar.isEnable?.appHeader;
    this.showGradient = !this.isEnableNewNavBar || !!navbar.showGradient;
    const size = parseInt(settings.homePageImageHeight || '2');
    const { LARGE, MEDIUM, SMALL } = BANNER_HEIGHT;
    this.bannerHeight = `${(size === 1 ? LARGE : size === 2 ? MEDIUM : SMALL) * SCALE}px`;
    this.banners = activeBannersOrFirst(retailer.banners);
    if (retailer.isHomePageSuggestionsActive) {
      this.add([createSuggestionsStrip(retailer, this.state.href('app.specials')!)]);
    }
    void this.loadNextComponents();
    void this.hideButtonsIfReplaced();
    void this.addAdvertisement();
  }

  /**
   * Finds out whether the retailer's shortcuts replace the app's own buttons. If the request fails, the app shows its
   * buttons.
   */
  private async hideButtonsIfReplaced(): Promise<void> {
    const url = '/v2/retailers/:rid/home-page-components/has-mobile-carousel';
    const answer = this.api.request<{ hasComponent?: boolean } | null>({ url }, { fireAndForgot: true });
    this.hideNavigationButtons = await answer.then(
      found => !!found?.hasComponent,
      () => false,
    );
  }

  private async addAdvertisement(): Promise<void> {
    const url = '/v2/retailers/:rid/native-promotion';
    const params = { groupType: ADVERTISEMENT_GROUP_TYPE.PLASMA };
    const answer = await quietly(
      this.api.request<{ advertisements?: { plasma?: Advertisement[] } }>({ url, params }, { fireAndForgot: true }),
    );
    const [first] = answer?.advertisements?.plasma ?? [];
    if (!first?.mobilePictureUrl) return;
    const { url: href, mobilePictureUrl, adId } = first;
    this.banners = [...this.banners.slice(0, 1), { href, url: mobilePictureUrl, adId }, ...this.banners.slice(1)];
  }
}

interface Advertisement {
  url?: string;
  mobilePictureUrl?: string;
  adId?: number;
}

const mainElement = () => document.getElementById('main');

function canScroll(): boolean {
  const { scrollHeight, clientHeight } = mainElement() ?? document.documentElement;
  return scrollHeight - clientHeight >= 100;
}
