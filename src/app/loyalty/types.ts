import type { Culture } from '../translations/languages';
import type { ByLanguage } from '../frame/config/settings';
import type { UnifiedAuth } from '../account/login-or-register-v2/unified-auth';
import type { PerLanguage } from '../product/product';
import type { Special } from '../product/special';
import type { LoyaltyClubDriver as DriverType } from './enums';

declare module '../frame/config/types' {
  interface RetailerSettings {
    /** The main one: of every flow without a chosen driver. */
    loyaltyClubDriver?: LoyaltyDriver;
    loyaltyClubDrivers?: LoyaltyDriver[];
    /** By club id, of every active driver. */
    loyaltyClubs?: Record<number, LoyaltyClubConfig>;
  }
}

export type ByCulture<T = string> = Partial<Record<Culture, T>>;

/**
 * A loyalty club provider that the retailer works with. It has two ids: requests and paths take the row's `id`; the
 * shopper's memberships and the screens' addresses name it by its type, `loyaltyClubDriverId`.
 */
export interface LoyaltyDriver {
  id: number;
  loyaltyClubDriverId?: DriverType;
  name?: string;
  /** Its clubs count, and its automatic flows run. */
  isActive?: boolean;
  /** Shoppers can only identify as members. */
  isLookupOnly?: boolean;
  isRegisterOnly?: boolean;
  /** The clubs that it serves. */
  loyaltyClubIds?: number[];
  loyaltyFullDetailsUrl?: string;
  /** The designed page by the shopper's club; under 0 for who isn't a member. */
  loyaltyPageDesign?: Record<number, PageComponent[]>;
  clientConfig?: LoyaltyClientConfig;
}

/** How the app behaves for a driver's clubs. */
export interface LoyaltyClientConfig {
  /** By club id. */
  loyaltyClubs?: Record<number, LoyaltyClubConfig>;
  /** Digits after the point of a balance that isn't whole. */
  pointsDecimalRound?: number;

  /** Joining goes through the extended registration. */
  extendedLoyaltyClub?: boolean;
  /** Nobody checks out without being in the club. */
  isRegisterToClubObligation?: boolean;
  isRenewActive?: boolean;
  /** The back end is asked to connect the shopper at login. */
  isAutoConnectActive?: boolean;
  joinClubActive?: boolean;
  connectClubActive?: boolean;
  /** The member's card shows a barcode. */
  addBarcodeOnLoyaltyMobile?: boolean;
  showCashbackLabel?: boolean;
  /** A cart above this that would get the club's discounts leads to the club's page. */
  alertRegisterIfCartAbove?: number;
  /** The login dialog registers to the shop and the club together. */
  shouldAllowLoginOrRegistrationToBothSiteAndLoyalty?: boolean;
  /** The club whose `unifiedAuth` it uses then. */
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
  /** Addresses of pictures. */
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

/** A part of a picture that is a link, in the pixels of the picture as designed. */
export interface HotSpot {
  url: string;
  x: number;
  y: number;
  width: number;
  height: number;
  originalWidth: number;
  originalHeight: number;
}

/** What the app shows and reckons for one club. */
export interface LoyaltyClubConfig {
  /** Its points are worth money. */
  pointsToCashback?: boolean;
  /** Money a point. */
  pointsToCashbackRatio?: number;
  /** The same in the checkout: so many points are worth that much. */
  pointsToCashbackAmount?: number;
  cashbackAmount?: number;
  /** Money spent for a point. */
  moneyToPointRatio?: number;
  minPointsNum?: number;
  isMinPointsRequired?: boolean;
  banners?: Record<string, string | undefined>;
  /** What the credit company behind the club wants to be said of its specials. */
  creditCardLegalText?: { isActive?: boolean; text?: ByCulture };
  loyaltyPages?: {
    homepage?: {
      isActive?: boolean;
      /** By a value of `USER_LOYALTY_TYPES`. */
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

/** What the home screen's card says to one kind of visitor. */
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
  /** Joins. */
  button?: { text?: ByCulture; textColor?: string; backgroundColor?: string };
  externalRegistration?: { isActive?: boolean; link?: string };
}

/** A part of a club's designed page: its type is a value of `LOYALTY_PAGE_COMPONENT_TYPES`. */
export interface PageComponent {
  type: number;
  sort?: number;
  isActive?: boolean;
  content?: PageContent;
}

type Fields<Name extends string, Value> = Partial<Record<Name, Value>>;

/** All that the parts of a designed page can say; each type of part has its own of these. */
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
  /** The types after which the way to join shows again. */
  duplicateAfter?: number[];
  externalRegistration?: { isActive?: boolean; link?: string; text?: ByCulture; textColor?: string };
  questionsList?: ByCulture<{ question?: string; answer?: string }[]>;
}

/** How a club greets its members in the side menu. */
export interface LoyaltyMenu {
  isActive?: boolean;
  backgroundColor?: string;
  textColor?: string;
  icon?: string;
  personalMessageText?: ByCulture;
  pointsAccumulationText?: { textZeroPoints?: ByCulture; textAccumulatedPoints?: ByCulture };
}

/** A month of gained and spent points. */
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
  /** Markup. */
  terms?: string;
  couponEndDate?: string;
  remainingredemptions?: number;
  /** The points that it costs. */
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

/** The shopper's coupons, and by what they can be narrowed. */
export interface CouponsAnswer {
  coupons: UserCoupon[];
  totalCoupons: number;
  /** The shopper's balance. */
  points: number;
  tags: { id: string; name: string; count?: number }[];
  categories: { id: number; names?: PerLanguage<string>; count?: number }[];
}
