import type { ContactUsPageDesign } from './contact-us-design';
import type { LanguageId } from '../../translations/enums';
import type { Culture } from '../../translations/languages';
import { RetailerStatus } from '../enums';
import { ByLanguage, Settings } from './settings';

/**
 * The retailer's configuration from the back end. Contains only the fields that the app reads, so add new ones here.
 */
export interface RetailerSettings {
  id: number;
  settings: Settings;
  branches: Branch[];
  /** With any other status than ACTIVE, the shop is closed, or open only to some shoppers. */
  status?: RetailerStatus;

  name?: string;
  title?: string;
  shopTitle?: ByLanguage;
  metaTitle?: string;
  metaDescription?: string;
  keywords?: string;
  domain?: string;
  culture?: string;
  languageId?: LanguageId;
  languages?: { languageId: LanguageId }[];
  countryIso?: string;
  contactPhone?: string;
  timeZoneOffset?: number;
  logoUrl?: string;
  mobileLogoUrl?: string;
  appIcon?: string;
  androidNotificationIconColor?: string;
  companyDetails?: { domain?: string; logoOnLight?: string; names?: ByLanguage };
  homePageImages?: HomePagePicture[];
  homePageVideos?: HomePagePicture[];
  homePageActiveVideo?: HomePagePicture;
  homePageMessages?: { languageId: LanguageId; title?: string; titleColor?: string; text?: string }[];
  banners?: Banner[];
  /** Whether the home screen begins with a strip of specials, or of products that the retailer has chosen. */
  isHomePageSuggestionsActive?: boolean;
  homePageSuggestionsDisplayName?: string;
  /** Whether shoppers can also shop in a branch itself, by scanning the products there. */
  pickAndGo?: boolean;
  /** If this is 2, the page of a product in a special shows that special's products instead of similar ones. */
  productPageCarouselContent?: number;
  productPageMessages?: { languageId: LanguageId; text?: string }[];
  toolbar?: { id: number; name: string; url?: string; location?: number; embedded?: boolean; imageUrl?: string }[];
  publishedWebPages?: { id: number; name: string; iconUrl?: string; locationInWebsite?: number }[];

  currencySymbol?: string;
  currencyCode?: string;
  currencyMinorUnit?: number;
  priceRoundModeId?: number;
  isRegularPriceWithTax?: boolean;
  /** Whether products also show a unit price, such as the price per 100 grams or per 100 ml. */
  shouldNormalizePrice?: boolean;
  includeTaxInPrice?: boolean;
  defaultWeightUnitNames?: ByLanguage;
  displayedPriceMeasureUnit?: string;
  enableSwitchUnitWeight?: boolean;

  allowCoupons?: boolean;
  notIncludeSpecials?: boolean;
  isCouponPriceZero?: boolean;
  showSpecialsValidity?: boolean;
  showSaleExperations?: boolean;
  allowGiftCardsInCheckout?: boolean;
  searchAutocompleteIsActive?: boolean;
  allowSupervisionFilter?: boolean;
  /** Whether shoppers can filter the whole shop by product tags. */
  isPermanentViewFiltersActive?: boolean;
  permanentViewFiltersTexts?: ByLanguage<{
    sideFiltersTitle?: string;
    popupMainText?: string;
    popupSubText?: string;
    buttonMainText?: string;
    buttonSubText?: string;
  }>;
  isSmartListDisplayEnabled?: boolean;
  disableLazyLoading?: boolean;
  /** The retailer's settings for the header and the bottom bar, as a JSON text. */
  mobileNavbarSettings?: string | null;
  isAccessibilityOn?: boolean;
  isSeniorCitizenActive?: boolean;
  isCookieWallEnabled?: boolean;
  /** Id of the retailer's container in the tag manager. */
  googleTagManagerId?: string;
  /** The measurement id, including "G-" at its beginning. */
  googleAnalyticsId?: string;
  isUserPurchasesPersonalizationActive?: boolean;
  premiumFeaturesEnabled?: number[];
  debuggingProviders?: Record<number, Record<number, { isActive?: boolean; extraData?: string }>>;

  delivery?: boolean;
  pickup?: boolean;
  twoHourLaw?: boolean;
  isDeliveryWithinDaysByTag?: boolean;
  isExpressDeliveryByTag?: boolean;
  expressDeliveryProductsLimit?: number;
  customPhoneValidation?: CustomPhoneValidation;
  /** Whether the app's standard form for addresses has fields for the floor and the apartment. */
  enableFloorApartment?: boolean;
  chooseAreaText?: { languageId: LanguageId; title?: string; explanation?: string; placeholder?: string }[];
  /** For how many days from today on shoppers can choose a slot. */
  deliveryCustomerDisplayDays?: number | null;
  /** Whether shoppers can ask for a delivery before the chosen slot, if that is possible. */
  isAsapActive?: boolean;
  isLeaveByTheDoorEnabled?: boolean;
  /** The product that represents the service fee in the cart. */
  serviceFeeProduct?: { id: number };
  shippingTermsAndConditions?: { id?: number; typeId: number; languageId: number; title: string }[];
  shippingNoAvailableSlotsMessages?: { languageId: LanguageId; title?: string; text?: string }[];
  advancedAreaAvailabilitySettings?: (Record<string, unknown> & { languageId: LanguageId; id?: number })[];

  /**
   * Products that gift cards can't pay for, by the id of the gift card's payment method. An item excludes a category,
   * or only the products of one family in it.
   */
  giftCardExclusion?: {
    items?: Partial<Record<number, { id: number; familyId?: number }[]>>;
    message?: Partial<Record<Culture, string>>;
  };
  creditCardWindowType?: number;
  creditCardSupportsExternalPaymentFlow?: boolean;
  /** Branches whose orders another store packs. `pickingStores` contains these other stores. */
  linkedStores?: { id: number; pickingBranchId?: number }[];
  pickingStores?: { id: number; retailerId?: number }[];
  /** Whether the checkboxes of the registration form are ticked at first. */
  allowSendPromotionsDefault?: boolean;
  allowTermsAndConditionsDefault?: boolean;
  /** Texts for a shopper who has to choose between several e-mail addresses when logging in. */
  customSingleEmailAddressesSelectionData?: ByLanguage<{ title?: string; subtitle?: string }>;
  isCustomRegistrationActive?: boolean;
  facebookAppId?: string;
  externalLoginSettings?: { isActive?: boolean; registrationIframeURL?: string };
  /**
   * The texts are grouped by language, as in `{ 2: { title: 'Seniors' } }`, or by field, as in
   * `{ title: { 2: 'Seniors' } }`. The numbers are ids of languages.
   */
  seniorCitizenTexts?: ByLanguage<{ title?: string; explanation?: string }> & {
    title?: ByLanguage;
    explanation?: ByLanguage;
  };
  promotion?: Promotion;
  contactUsPageDesign?: ContactUsPageDesign;
}

/** A retailer's own rules for phone numbers. If they are active, shoppers enter the codes and the number separately. */
export interface CustomPhoneValidation {
  isActive?: boolean;
  countryCodes?: (string | number)[];
  areaCodes?: (string | number)[];
  /** How many digits the number may have, without the codes. */
  phoneNumberRange?: { min?: number; max?: number };
}

/** A shop of the retailer. */
export interface Branch {
  id: number;
  name?: string;
  areas?: Area[];
  isDisabled?: boolean;
  isOnline?: boolean;
  isDefault?: boolean;
  /** Whether only shoppers of certain organisations can see and choose the branch. */
  isInstitutional?: boolean;
  location?: string;
  city?: string;
  zipCode?: string;
  phone?: string;
  email?: string;
  /** HTML, like `accessibility`. */
  openHours?: string;
  accessibility?: string;
  lat?: number | string;
  lon?: number | string;
  logoUrl?: string;
  settings?: Partial<Settings>;
  creditCardWindowType?: number;
  creditCardSupportsExternalPaymentFlow?: boolean;
  /** The number of the branch's pickup areas. Undefined until the app has counted them. */
  pickupAreasCount?: number;
  foundScheduledDeliveryOrPickupArea?: Area | null;
  foundExpressDeliveryArea?: Area | null;
}

/** An area to which a branch delivers, or one of the branch's pickup points. */
export interface Area {
  id: number;
  name?: string;
  /** The names by which shoppers find the area: places, zip codes or cities. */
  names?: { name: string }[];
  isDefault?: boolean;
  deliveryItemsLimit?: number;
  deliveryProviderId?: number;
  providerName?: string;
  deliveryProduct_Id?: number;
  deliveryMinimumCost?: number;
  retailerBranchProductDeliveryPrice?: number;
  retailerProductDeliveryPrice?: number;
}

/** A picture of the home screen's slider. */
export interface Banner {
  id?: number;
  /** Id of the advertisement, if the banner is one. */
  adId?: number;
  url: string;
  alt?: string;
  /** The URL that a tap opens. Without it, the banner is only a picture. */
  href?: string;
  sort?: number;
  isActive?: boolean;
  activeStartDate?: string;
  activeEndDate?: string;
}

export interface HomePagePicture {
  serviceId: number | string;
  url: string;
  /** For a video: URL of a still picture from it. */
  sasUrl?: string;
}

export interface Promotion {
  id: number;
  eventType?: number;
  name?: string;
  names?: ByLanguage<{ long?: string }>[];
  description?: string;
  isReference?: boolean;
  invitationPromotionDescription?: string;
}
