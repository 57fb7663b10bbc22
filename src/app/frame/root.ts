import { Injectable } from '@angular/core';
import type { Unit } from '../product/units/table';
import type { Category } from '../catalog/categories/category';
import type { UserCoupon } from '../loyalty/types';

/** What every screen shares with the frame around it. */
@Injectable({ providedIn: 'root' })
export class Root {
  /** The header's heading: cleared at every change of screen and set by the screen. */
  title = '';
  /** Of the screen that shows; a search may keep within it. */
  currentCategory?: Category;
  /** The suggestions of the search field cover the screen. */
  isSearchAutocompleteShown = false;
  /** The bars show while true. */
  header = true;
  footer = true;
  /** Answers whether the screen shows an arrow back of its own; then the header has none. */
  hasOwnBack?: () => boolean;
  /** The retailer wants no choose-area dialog on this page: a given area is taken without asking. */
  disablePopupOnCurrentRoute = false;
  /** The opening chain has finished. */
  intiDialogClosed = false;
  /** How often each coupon of the shopper's may still be used, by coupon id. */
  couponRedemptions?: Record<number, number>;
  /** The shopper's personal coupons, and the ids of those that cost points. */
  userCouponsById?: Record<number, UserCoupon>;
  couponsWithPoints?: number[];
  /** Dates are written the American way. */
  readonly isUs = qv.mobileData.currencySymbol === '$';
  /** A screen wants the back button: while true, or for as long as the function doesn't answer false. */
  preventHistoryBack: boolean | (() => unknown) = false;
  /** Answers false when a screen has taken a press of the back button itself. */
  onBackButtonBefore?: () => boolean | void;
  /** Opened from the hub to which the shop belongs. */
  backwardsHubId = false;
  /** Classes of the page's body. */
  bodyClass: { currentPage?: string; osType?: string; newNavBarHeader?: string } = {};

  /** The shopper buys on credit from the retailer, with this much left. */
  isCreditCustomer = false;
  creditCustomerRemainingSum?: number | false;
  /** The next reading of the shopper's record asks for the credit afresh. */
  refreshObligo = false;
  /** The next delivery is being looked for, and with it the area; "user.fetchArea.finish" tells its end. */
  fetchingUserArea = false;
  /** Nothing is delivered in the coming days. */
  noAvailableDeliverySlots = false;
  /** What the screens show of the retailer, once its configuration has arrived. */
  retailerName?: string;
  metaTitle?: string;
  defaultDescription?: string;
  defaultKeywords?: string;
  disclaimer?: string;
  coupons?: boolean;
  notIncludeSpecials?: boolean;
  giftCard?: boolean;
  retailerPhone?: string;
  retailerLogo?: string;
  logoAccessibilityText?: string;
  defaultWeighableUnit?: Unit;

  /** How the order that is being placed comes: 1 for a delivery, 2 for a pickup. */
  selectedDeliveryType?: 1 | 2;

  /** The shopper is giving up the edit of an order. */
  cancelOrder = false;

  /** The shopper has closed the home screen's message. */
  homePageBubbleClosed = false;
  /** The promotion badge whose explanation is open; the same product may have others on the screen. */
  promotionTooltip?: object | null;
  /** A single sign-on is under way: its failure isn't shown. */
  isSSOLoginInProgress = false;
  /** The external registration page has answered. */
  iframeIsReady = false;
  /** Where an activation link is to be sent. */
  emailForReActivation?: string;
  /** Proves that the shopper who registers was invited. */
  externalUserCode?: string;
}
