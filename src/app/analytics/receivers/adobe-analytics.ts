import { Injectable, inject } from '@angular/core';
import { TransitionService, UIRouterGlobals } from '@uirouter/angular';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { Config } from '../../frame/config/config';
import { withoutSecrets } from '../../frame/routing/without-secrets';
import { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import { PageMeta } from '../../frame/routing/page-meta';

interface DigitalData {
  siteInfo: Record<string, unknown>;
  page: { category: Record<string, unknown>; pageInfo: Record<string, unknown>; attributes?: object };
  user: [{ profile: [{ profileInfo: Record<string, unknown> }] }];
  trackingInfo?: object;
  privacy?: object;
  event?: object[];
}

declare global {
  /** The data that an external analytics tool reads from the page. Another script on the page has to create it. */
  var digitalData: DigitalData | undefined;
}

/**
 * Parts of URLs, and the page types that they stand for. The first match counts. The empty part matches only the home
 * screen, whose path is "/".
 */
const PAGE_TYPES: [part: string, type: string][] = [
  ['catalogProduct=', 'Product page'],
  ['/categories/', 'Category page'],
  ['/specials', 'Specials page'],
  ['', 'Main page'],
  ['/user-edit', 'User edit page'],
  ['/user/coupons', 'User coupons page'],
  ['orders-history', 'Order history page'],
  ['/shop-lists', 'Shop list page'],
  ['/retailer', 'Retailer info page'],
  ['/search', 'Search page'],
  ['/cart/summary', 'Cart page'],
  ['/checkout', 'Checkout page'],
  ['/smart-list', 'Smart list'],
  ['/cart', 'Cart page'],
  ['/account', 'User edit page'],
  ['/coupons', 'Coupons page'],
];
const PHONES = /android.+mobile|iphone|ipod|blackberry|bb\d|opera m(ob|in)i|iemobile|windows (ce|phone)|webos|kindle/i;
/** How long to wait after a transition, until the URL and the title are those of the new screen. */
const SETTLED_MS = 500;

/** Writes a description of each screen into `digitalData`, where an external analytics tool reads it. */
@Injectable({ providedIn: 'root' })
export class AdobeAnalytics {
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly globals = inject(UIRouterGlobals);
  private readonly meta = inject(PageMeta);
  private readonly session = inject(Session);
  private readonly transitions = inject(TransitionService);
  private readonly user = inject(User);

  init(): void {
    // The listener below is called for later screens, but not for one that is already open.
    const describeWhenSettled = () => setTimeout(() => void this.newPageEvent(), SETTLED_MS);
    if (this.globals.current.name) describeWhenSettled();
    this.transitions.onSuccess({}, transition => void (transition.dynamic() || describeWhenSettled()));
    this.events.on('productPage.open', () => void this.newPageEvent());
  }

  async newPageEvent(): Promise<void> {
    const { digitalData } = globalThis;
    if (!digitalData) return;
    const { brand, accounts = [] } = qv.pageViews ?? {};
    const { siteInfo, page, user } = digitalData;
    const { host, href } = location;
    const type = pageType();
    const channel = PHONES.test(navigator.userAgent) ? 'Mobile Site' : 'Brand Site';
    const www = host.indexOf('www');
    Object.assign(siteInfo, { channel, internalDomain: www < 0 ? host : host.slice(www + 4) });
    Object.assign(page.category, { primaryCategory: channel, pageType: type });
    const { culture: language } = this.config.language;
    Object.assign(page.pageInfo, { pageName: type, language, destinationURL: withoutSecrets(href) });
    page.attributes = { contentType: type, country: 'Israel', globalBrand: brand, localBrand: brand };
    digitalData.trackingInfo = { tool: [{ id: 'G-123' }, { id: accounts.join(',') }] };
    digitalData.privacy = { accessCategories: [{ domains: [] }] };
    const events: object[] = (digitalData.event = []);
    const shopper = this.session.getUserLoginData() && (await quietly(this.user.getUserSettings()));
    user[0].profile[0].profileInfo['crmID'] = shopper?.id;
    events.push({
      eventInfo: { type: 'ctConstants.trackAjaxPageLoad', eventLabel: type, eventValue: 1 },
      category: { primaryCategory: this.meta.familyName },
      subcategory: 'Read',
    });
  }
}

function pageType(): string {
  const { href, pathname } = location;
  const found = PAGE_TYPES.find(([part]) => (part ? href.includes(part) : pathname === '/'));
  return found?.[1] ?? 'Page';
}
