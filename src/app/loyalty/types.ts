import type { Culture } from '../translations/languages';
import type { ByLanguage } from '../frame/config/settings';
import type { UnifiedAuth } from '../account/login-or-register-v2/unified-auth';
import type { PerLanguage } from '../product/product';
import type { Special } from '../product/special';
import type { LoyaltyClubDriver as DriverType } from './enums';

declare module '../frame/config/types' {
  interface RetailerSettings {
    /**
     * The retailer's main provider of loyalty clubs. Its club is the one that shoppers may have to join before they can
     * order.
     */
    loyaltyClubDriver?: LoyaltyDriver;
    loyaltyClubDrivers?: LoyaltyDriver[];
    /** The settings of the clubs of all active providers, by club id. */
    loyaltyClubs?: Record<number, LoyaltyClubConfig>;
  }
}

export type ByCulture<T = string> = Partial<Record<Culture, T>>;

/**
 * A provider of loyalty clubs (a "driver"), with the retailer's settings for it. It has two ids.
 *
 * Requests and the URL of the screen `app.loyaltyClub` contain `id`. Memberships and the URL of the premium page
 * contain `loyaltyClubDriverId`, which is the type of the provider.
 */
export interface LoyaltyDriver {
  id: number;
  loyaltyClubDriverId?: DriverType;
  name?: string;
  /**
   * If false, shoppers never have to join the provider's clubs, and these are missing in
   * `RetailerSettings.loyaltyClubs`. The screen `app.loyaltyClub` still offers them.
   */
  isActive?: boolean;
  /** Shoppers can connect an existing card, but can't join. */
  isLookupOnly?: boolean;
  isRegisterOnly?: boolean;
  /** The ids of the provider's clubs. */
  loyaltyClubIds?: number[];
  loyaltyFullDetailsUrl?: string;
  /**
   * The components of the premium page, by the id of the shopper's club. The key 0 is for shoppers who aren't members.
   */
  loyaltyPageDesign?: Record<number, PageComponent[]>;
  clientConfig?: LoyaltyClientConfig;
}

/** The retailer's settings for the clubs of one provider. */
export interface LoyaltyClientConfig {
  /** The settings of each club, by club id. */
  loyaltyClubs?: Record<number, LoyaltyClubConfig>;
  /** How many decimal places a number of points has at the checkout and on the premium page, if it isn't whole. */
  pointsDecimalRound?: number;

  /** Shoppers join on the screen `app.extendedLoyaltyClub`. */
  extendedLoyaltyClub?: boolean;
  /** Shoppers have to join the club before they can order. */
  isRegisterToClubObligation?: boolean;
  isRenewActive?: boolean;
  /** The app asks the back end to make logged-in shoppers members automatically. */
  isAutoConnectActive?: boolean;
  joinClubActive?: boolean;
  connectClubActive?: boolean;
  /** The member's card shows a barcode. */
  addBarcodeOnLoyaltyMobile?: boolean;
  showCashbackLabel?: boolean;
  /**
   * If the cart costs more than this, and members would pay less for it, the app opens the club's screen for
   * non-members, at most once after each start.
   */
  alertRegisterIfCartAbove?: number;
  /** Shoppers who register in the login dialog also join the club. */
  shouldAllowLoginOrRegistrationToBothSiteAndLoyalty?: boolean;
  /** The id of the club whose `unifiedAuth` settings the login dialog uses if shoppers also join the club there. */
  selectedClubForUnifiedAuth?: number;

  joinClub?: ByLanguage;
  connectClub?: ByLanguage;
  promotionSentence?: string;
  extendedLoyaltyClubMainTitle?: string;
  extendedLoyaltyClubMainTitleColor?: string;
  extendedLoyaltyClubDescription?: string;
  extendedLoyaltyClubDescriptionColor?: string;
  extendedLoyaltyClubBackgroundColor?: string;
  url?: { registrationUrl?: string };
  product?: { registerRetailerProductId?: number; renewRetailerProductId?: number; renewProductPrice?: number };
  text?: Partial<
    Record<
      | 'joinOrConnectMainTitle'
      | 'joinOrConnectSubtitle'
      | 'preActivationLabel'
      | 'registerClubText'
      | 'postActivationLabel'
      | 'registrationCompletedSuccessfully'
      | 'connectedSuccessfully'
      | 'postCheckout'
      | 'customerSavingLabel'
      | 'customerCouldSaveLabel'
      | 'loyaltyFormText',
      string
    >
  >;
  /** URLs of pictures. */
  banners?: Partial<
    Record<
      | 'loyaltyClubPicture'
      | 'mobileConnectToCardMembership'
      | 'mobileRegistrationMembership'
      | 'mobileRegistrationCheckout'
      | 'mobileConnectToCardCheckout'
      | 'mobileExtendedLoyaltyClubRegister'
      | 'mobileExtendedLoyaltyClubCardLogo'
      | `mobileLpd${
          | 'MainComponent'
          | 'MarketingComponent'
          | 'StoresComponent'
          | 'PotentialCouponsComponent'
          | 'SpecialCarousel'
          | 'ExternalServicesComponent'}`,
      string
    >
  >;
  bannersMap?: {
    mobileConnectToCardMembershipBanner?: HotSpot[];
    mobileRegistrationMembershipBanner?: HotSpot[];
  };
}

/** A part of a picture that is a link. Its position and size are in pixels of the original picture. */
export interface HotSpot {
  url: string;
  x: number;
  y: number;
  width: number;
  height: number;
  originalWidth: number;
  originalHeight: number;
}

/** The settings of one club. */
export interface LoyaltyClubConfig {
  /** Whether the club's points can be redeemed for money. */
  pointsToCashback?: boolean;
  /** How much money one point is worth. */
  pointsToCashbackRatio?: number;
  /** The value of points at the checkout: this many points are worth `cashbackAmount`. */
  pointsToCashbackAmount?: number;
  cashbackAmount?: number;
  /** How much money a member has to spend to earn one point. */
  moneyToPointRatio?: number;
  minPointsNum?: number;
  isMinPointsRequired?: boolean;
  banners?: Record<string, string | undefined>;
  /** The legal text of the club's credit card company, which is shown with the club's specials. */
  creditCardLegalText?: { isActive?: boolean; text?: ByCulture };
  loyaltyPages?: {
    homepage?: {
      isActive?: boolean;
      /** The content of the club's box for each kind of visitor. The keys are values of `USER_LOYALTY_TYPES`. */
      userType?: Record<number, HomepageCard>;
    };
    visibility?: { tex?: ByCulture; clubPointIcon?: string };
    accumulatedPointElementInCartComponent?: {
      isActive?: boolean;
      textNames?: ByCulture;
      textColor?: string;
      backgroundColor?: string;
    };
    paymentDetailsPage?: {
      isActive?: boolean;
      beforeRedemption?: ByCulture<Record<string, string>>;
      afterRedemption?: ByCulture<Record<string, string>>;
    };
    purchaseSummary?: ByCulture<{ cashbackLabel?: string }>;
    lmsPage?: Partial<
      Record<
        'cashbackRedemptionComponent' | 'pointsAccumulationComponent',
        { isActive?: boolean; textNames?: ByCulture; textColor?: string }
      >
    >;
    menu?: LoyaltyMenu;
  };
  unifiedAuth?: UnifiedAuth;
}

/** The club's box on the home screen, for one kind of visitor. */
export interface HomepageCard {
  backgroundImgs?: { mobileImg?: string };
  title?: { text?: ByCulture; textColor?: string };
  subTitle?: { text?: ByCulture; textColor?: string };
  progressBar?: { text?: ByCulture; textColor?: string; barColor?: string; progressColor?: string };
  specialsAndCouponsBtns?: {
    btnTextColor?: string;
    btnBackgroundColor?: string;
  } & Partial<
    Record<'loyaltyCouponsBtn' | 'loyaltySpecialsBtn', { isActive?: boolean; icon?: string; text?: ByCulture }>
  >;
  /** The button to join the club. */
  button?: { text?: ByCulture; textColor?: string; backgroundColor?: string };
  externalRegistration?: { isActive?: boolean; link?: string };
}

/** A component of a club's premium page. Its type is a value of `LOYALTY_PAGE_COMPONENT_TYPES.BY_NAME`. */
export interface PageComponent {
  type: number;
  sort?: number;
  isActive?: boolean;
  content?: PageContent;
}

type Fields<Name extends string, Value> = Partial<Record<Name, Value>>;

/**
 * The texts, colours and settings of a component on the premium page. Each type of component uses some of these fields.
 */
export interface PageContent
  extends
    Fields<
      | `${'title' | 'subTitle' | 'signInButton' | 'button' | 'description' | 'popup' | 'btn'}Text`
      | `${'externalServicesTitle' | 'externalServicesButton' | 'redeemButton'}Text`
      | `${'notEligibleTitle' | 'notEligibleDescription' | 'afterRedeemedTitle' | 'afterRedeemedButton'}Text`
      | `${'popupTitle' | 'markTitle' | 'notAccumulate'}Text`
      | 'text1'
      | 'text2'
      | 'textDesc'
      | 'externalServicesHtml',
      ByCulture
    >,
    Fields<
      | `${'title' | 'subTitle' | 'button' | 'buttonBackground' | 'background' | 'componentBackground' | 'popup'}Color`
      | `${'text1' | 'text2' | 'textDesc' | 'slider' | 'progressBar' | 'indicator' | 'btnBg' | 'btnText'}Color`
      | `${'externalServicesTitle' | 'externalServicesButton' | 'redeemButton' | 'redeemButtonBackground'}Color`
      | `${'notEligibleTitle' | 'notEligibleDescription' | 'afterRedeemedTitle' | 'afterRedeemedButton'}Color`
      | 'progressBarBackground'
      | `mobile${'MainBanner' | 'MarketingBanner' | 'StoresBanner' | 'CouponsBanner' | 'ExternalServicesImage'}Accessibility`
      | 'link',
      string
    >,
    Fields<
      | `is${'Title' | 'SubTitle' | 'Description' | 'Button' | 'Popup' | 'NotEligibleTitle' | 'NotEligibleDescription'}TextOn`
      | `is${'AfterRedeemedTitle' | 'MarkTitle'}TextOn`
      | `is${'TextDesc' | 'Text1' | 'Text2' | 'TextualButton' | 'PopupTitle' | 'NotAccumulateIcon' | 'NotAccumulateTitleText'}On`
      | 'isExternalServicesCodeActive'
      | 'isDuplicate',
      boolean
    >,
    Fields<'minValue' | 'maxValue' | 'sliderIncrements' | 'calculationClubId', number> {
  /** The types of components after which the button to join is repeated. */
  duplicateAfter?: number[];
  externalRegistration?: { isActive?: boolean; link?: string; text?: ByCulture; textColor?: string };
  questionsList?: ByCulture<{ question?: string; answer?: string }[]>;
}

/** What the side menu shows to members of the club. */
export interface LoyaltyMenu {
  isActive?: boolean;
  backgroundColor?: string;
  textColor?: string;
  icon?: string;
  personalMessageText?: ByCulture;
  pointsAccumulationText?: { textZeroPoints?: ByCulture; textAccumulatedPoints?: ByCulture };
}

/** How many points a member has earned in one month, and how much money they have redeemed. */
export interface LoyaltyMonth {
  Date: string;
  TotalPointsTotalLoad: number;
  TotalApprovedSum: number;
  Transactions: { ActivityDate: string; SupplierName: string; PointsTotalLoad: number; ApprovedSum: number }[];
}

/** One of the shopper's personal coupons. */
export interface UserCoupon {
  id: number;
  couponName?: string;
  localName?: string;
  description?: string;
  /** The terms as HTML. */
  terms?: string;
  couponEndDate?: string;
  remainingredemptions?: number;
  /** How many points the coupon costs. */
  pointrequirement?: number;
  notEnoughPoints?: boolean;
  isclipped?: boolean;
  tags?: string[];
  showReminder?: boolean;
  reminderTitle?: string;
  reminderDescription?: string;
  special?: Pick<
    Special,
    'id' | 'endDate' | 'loyaltyClubsIds' | 'icons' | 'showProductsFrom' | 'hasMultipleBuckets'
  > & { localId?: string };
}

/** The shopper's coupons, and the options for filtering them. */
export interface CouponsAnswer {
  coupons: UserCoupon[];
  totalCoupons: number;
  /** How many points the shopper has. */
  points: number;
  tags: { id: string; name: string; count?: number }[];
  categories: { id: number; names?: PerLanguage<string>; count?: number }[];
}
