import type { RetailerSettings } from './config/types';

/** What differs from build to build, as the start page gives it. */
export interface MobileData {
  retailerId: number;
  retailerLanguageId: number;
  retailerCulture: string;
  /** Specials for which one needs a coupon show, too. */
  showCouponsSpecials: boolean;
  currencySymbol: string;
  googleAnalyticsId?: string;
  googleTagManagerId?: string;
  /** Six hexadecimal digits, without "#". */
  siteMainColor?: string;
  /** The minutes from the shop's time to UTC: 300 for New York. */
  timeZoneOffset: number;
  isAccessibilityOn?: boolean;
  /** The back end's maker, at whose `apiRootDomain` the back end is looked for without an `apiUrl`. */
  companyDetails: {
    domain?: string;
    apiRootDomain: string;
    logoOnLight?: string;
    logoOnDark?: string;
    languages?: number[];
    names?: Record<number, string>;
  };
  /** Set only in builds that run inside the native shell. */
  appId?: string;
  appsFlyerId?: string;
  /** Whether the shop sells for several retailers. */
  multiRetailers: { is: boolean; retailers?: RetailerSettings[]; hasCookie?: boolean };
  apiUrl?: string;
  /** The older bottom bar: home, shop, scanner, and specials or lists. */
  hasFourItemFooter?: boolean;
  /** The area charged by a delivery line that is added before the shopper has chosen an area. */
  deliveryLineFallbackAreaId?: number;
  /** Embedded in the page: taken instead of being fetched. */
  retailer?: RetailerSettings;
  hubRetailer?: HubRetailer;
}

export interface HubRetailer {
  id: number;
  domainName: string;
  siteColor?: string;
  hubBanner?: string;
  webSiteTitle?: string;
  /** What its own shoppers are asked for when they register in one of its shops. */
  hubRegisterName?: string;
  hubRegisterPolicyText?: string;
}

/** The hub to which the shop belongs, if any. */
export const hubRetailer = (): HubRetailer | undefined => qv.frontendData?.hubRetailer ?? qv.mobileData.hubRetailer;

export type EarlyAnswer = Pick<Response, 'status' | 'statusText' | 'headers'> & { text: string };

/** The start page's global `qv`. */
export interface StartPage {
  mobileData: MobileData;
  build: { release: string; git_commit: string };
  /** Of the web bundle; absent in the native shell. */
  version?: string;
  /** The name under which the phone app's shell serves the page from the phone itself. */
  shellHost?: string;
  /** Where pictures shared by all retailers lie, when not beside the shop. */
  contentHost?: string;
  /** The service that shows documents such as PDFs in a browser. */
  documentViewer?: string;
  /** The video service, which plays a video at "/embed/" and its id. */
  videoHost?: string;
  /** The maps service: the addresses of its script, of its frame and of the search for outlines of cities. */
  maps?: { script: string; embed?: string; outlines?: string; key?: string };
  /** The captcha provider's script, and the key under which it knows the retailer; without it no captcha shows. */
  captcha?: { script: string; siteKey: string };
  /** The social network's script that draws the buttons with which recipes are shared; without it there are none. */
  shareScript?: string;
  /** Where pictures lie whose address is only a path, when not there too. */
  imageStorage?: string;
  /** Push messages in a browser: the library's scripts and its keys, and the worker on this server. */
  push?: { scripts: string[]; apiKey: string; senderId: string; serviceWorker: string };
  /** The script that records what shoppers do in the phone app; the site's id is added to it. */
  screenRecorder?: string;
  /** The tag manager's script, which the retailer's container comes with once the shopper may be tracked. */
  tagManager?: string;
  /** The script of the widget that learns what shoppers like. */
  personalisation?: string;
  /** What the page's own record for an outside analytics tool says of the shop: its brand, and its accounts there. */
  pageViews?: { brand: string; accounts: string[] };
  frontendData?: { hubRetailer?: HubRetailer };
  /** The files of the screens and dialogs that links lead to. */
  linked?: Record<string, string[]>;
  /** Answers that the page asked for before the app ran, by address and login. */
  early?: Record<string, Promise<EarlyAnswer | undefined>>;
}

declare global {
  var qv: StartPage;
}
