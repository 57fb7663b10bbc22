import type { RetailerSettings } from './config/types';

/** Settings that differ from build to build. The start page contains them. */
export interface MobileData {
  retailerId: number;
  retailerLanguageId: number;
  retailerCulture: string;
  /** Whether specials that need a coupon are shown, too. */
  showCouponsSpecials: boolean;
  currencySymbol: string;
  googleAnalyticsId?: string;
  googleTagManagerId?: string;
  /** Six hexadecimal digits, without "#". */
  siteMainColor?: string;
  /** The minutes from the shop's time to UTC: 300 for New York. */
  timeZoneOffset: number;
  isAccessibilityOn?: boolean;
  /** The maker of the back end. If there is no `apiUrl`, the URL of the back end is looked up at `apiRootDomain`. */
  companyDetails: {
    domain?: string;
    apiRootDomain: string;
    logoOnLight?: string;
    logoOnDark?: string;
    languages?: number[];
    names?: Record<number, string>;
  };
  /** Id of the phone app. Other builds have none. */
  appId?: string;
  appsFlyerId?: string;
  /** `is` says whether the shop sells for several retailers. */
  multiRetailers: { is: boolean; retailers?: RetailerSettings[]; hasCookie?: boolean };
  apiUrl?: string;
  /** Whether the bottom bar has four buttons by default: home, shop, scanner, and specials or lists. */
  hasFourItemFooter?: boolean;
  /** Id of the area whose delivery fee is added to the cart while no area is set, not even a default one. */
  deliveryLineFallbackAreaId?: number;
  /** The retailer's settings, if the page contains them. Otherwise they are requested from the back end. */
  retailer?: RetailerSettings;
  hubRetailer?: HubRetailer;
}

export interface HubRetailer {
  id: number;
  domainName: string;
  siteColor?: string;
  hubBanner?: string;
  webSiteTitle?: string;
  /** The hub's name in the text by which shoppers agree to receive promotions. */
  hubRegisterName?: string;
  hubRegisterPolicyText?: string;
}

/** Returns the hub to which the shop belongs, if any. A hub is a portal for the shops of several retailers. */
export const hubRetailer = (): HubRetailer | undefined => qv.frontendData?.hubRetailer ?? qv.mobileData.hubRetailer;

export type EarlyAnswer = Pick<Response, 'status' | 'statusText' | 'headers'> & { text: string };

/** The start page's global `qv`. */
export interface StartPage {
  mobileData: MobileData;
  build: { release: string; git_commit: string };
  /** Version of the build, by which an open page notices a newer release. Builds of the phone app have none. */
  version?: string;
  /** Host name under which the phone app's shell serves the page from the phone itself. */
  shellHost?: string;
  /** Origin of the pictures and scripts that all retailers share, if they aren't on the shop's own server. */
  contentHost?: string;
  /** URL of the service that shows documents such as PDFs as web pages. */
  documentViewer?: string;
  /** URL of the video service, which plays a video at "/embed/" followed by the video's id. */
  videoHost?: string;
  /** URLs of the maps service: of its script, its embedded map and its search for the outlines of cities. */
  maps?: { script: string; embed?: string; outlines?: string; key?: string };
  /** URL of the captcha provider's script, and the retailer's key there. Without them, no captcha is shown. */
  captcha?: { script: string; siteKey: string };
  /**
   * URL of the social network's script that draws the buttons for sharing recipes. Without it, there are no such
   * buttons.
   */
  shareScript?: string;
  /** Origin of the pictures whose URL is only a path. By default, it is `contentHost`. */
  imageStorage?: string;
  /**
   * For push messages in a browser: the URLs of the library's scripts, its keys, and the service worker on this server.
   */
  push?: { scripts: string[]; apiKey: string; senderId: string; serviceWorker: string };
  /**
   * The beginning of the URL of a script that records what shoppers do in the phone app. The app adds the site's id and
   * ".js".
   */
  screenRecorder?: string;
  /** URL of the tag manager's script, which is loaded with the id of the retailer's container. */
  tagManager?: string;
  /** URL of the script for the widget that learns what shoppers like. */
  personalisation?: string;
  /**
   * The shop's brand, and the ids of its accounts with an outside analytics tool. The app writes them into the page's
   * `digitalData`, where the tool reads them.
   */
  pageViews?: { brand: string; accounts: string[] };
  frontendData?: { hubRetailer?: HubRetailer };
  /**
   * The files with the code of some screens and dialogs, by names such as "cart-screen". If the page's URL leads to one
   * of them, `first-requests.ts` preloads its files.
   */
  linked?: Record<string, string[]>;
  /**
   * Responses to requests that the page sent before the app ran. A key is the request's URL, followed by the
   * `Authorization` header if the shopper is logged in.
   */
  early?: Record<string, Promise<EarlyAnswer | undefined>>;
}

declare global {
  var qv: StartPage;
}
