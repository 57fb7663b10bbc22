import type { ContactUsPageDesign } from './contact-us-design';
import type { LanguageId } from '../../translations/enums';
import type { Culture } from '../../translations/languages';
import { RetailerStatus } from '../enums';
import { ByLanguage, Settings } from './settings';

/** The back end's description of the retailer. Add the fields that you read. */
export interface RetailerSettings {
  id: number;
  settings: Settings;
  branches: Branch[];
  /** Anything but ACTIVE keeps shoppers out in one way or another. */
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
  /** The home screen begins with specials, or with products chosen for that. */
  isHomePageSuggestionsActive?: boolean;
  homePageSuggestionsDisplayName?: string;
  /** The shopper may also scan products in the shop. */
  pickAndGo?: boolean;
  /** 2: a product's page shows what else is in its special, not what is like it. */
  productPageCarouselContent?: number;
  productPageMessages?: { languageId: LanguageId; text?: string }[];
  toolbar?: { id: number; name: string; url?: string; location?: number; embedded?: boolean; imageUrl?: string }[];
  publishedWebPages?: { id: number; name: string; iconUrl?: string; locationInWebsite?: number }[];

  currencySymbol?: string;
  currencyCode?: string;
  currencyMinorUnit?: number;
  priceRoundModeId?: number;
  isRegularPriceWithTax?: boolean;
  /** Products also show what 100 grams or a litre cost. */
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
  /** Shoppers may filter the whole shop by product tags. */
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
  /** JSON text: the retailer's own header and bottom bar. */
  mobileNavbarSettings?: string | null;
  isAccessibilityOn?: boolean;
  isSeniorCitizenActive?: boolean;
  isCookieWallEnabled?: boolean;
  /** The container that the retailer's marketing has with the tag manager. */
  googleTagManagerId?: string;
  /** The measurement id, "G-" and what follows. */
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
  /** Addresses have a floor and an apartment. */
  enableFloorApartment?: boolean;
  chooseAreaText?: { languageId: LanguageId; title?: string; explanation?: string; placeholder?: string }[];
  /** How many days ahead the shopper may choose. */
  deliveryCustomerDisplayDays?: number | null;
  /** The shopper may ask for the delivery to come sooner, if possible. */
  isAsapActive?: boolean;
  isLeaveByTheDoorEnabled?: boolean;
  /** Stands in the cart for what every order costs besides its products. */
  serviceFeeProduct?: { id: number };
  shippingTermsAndConditions?: { id?: number; typeId: number; languageId: number; title: string }[];
  shippingNoAvailableSlotsMessages?: { languageId: LanguageId; title?: string; text?: string }[];
  advancedAreaAvailabilitySettings?: (Record<string, unknown> & { languageId: LanguageId; id?: number })[];

  /** What gift cards may not pay, by the id of their payment method: categories, or one family of theirs. */
  giftCardExclusion?: {
    items?: Partial<Record<number, { id: number; familyId?: number }[]>>;
    message?: Partial<Record<Culture, string>>;
  };
  creditCardWindowType?: number;
  creditCardSupportsExternalPaymentFlow?: boolean;
  /** Branches whose orders others pick, and those others. */
  linkedStores?: { id: number; pickingBranchId?: number }[];
  pickingStores?: { id: number; retailerId?: number }[];
  /** Whether the boxes of a registration begin ticked. */
  allowSendPromotionsDefault?: boolean;
  allowTermsAndConditionsDefault?: boolean;
  /** What who shares a phone number with others is asked about the e-mail address. */
  customSingleEmailAddressesSelectionData?: ByLanguage<{ title?: string; subtitle?: string }>;
  isCustomRegistrationActive?: boolean;
  facebookAppId?: string;
  externalLoginSettings?: { isActive?: boolean; registrationIframeURL?: string };
  /** By language and then by text, or the other way round. */
  seniorCitizenTexts?: ByLanguage<{ title?: string; explanation?: string }> & {
    title?: ByLanguage;
    explanation?: ByLanguage;
  };
  promotion?: Promotion;
  contactUsPageDesign?: ContactUsPageDesign;
}

/** A retailer's own rules for phone numbers, which are then given in parts. */
export interface CustomPhoneValidation {
  isActive?: boolean;
  countryCodes?: (string | number)[];
  areaCodes?: (string | number)[];
  /** How long the number may be without its codes. */
  phoneNumberRange?: { min?: number; max?: number };
}

/** A shop of the retailer's. */
export interface Branch {
  id: number;
  name?: string;
  areas?: Area[];
  isDisabled?: boolean;
  isOnline?: boolean;
  isDefault?: boolean;
  /** Only for organisations that list it. */
  isInstitutional?: boolean;
  location?: string;
  city?: string;
  zipCode?: string;
  phone?: string;
  email?: string;
  /** Markup, as is `accessibility`. */
  openHours?: string;
  accessibility?: string;
  lat?: number | string;
  lon?: number | string;
  logoUrl?: string;
  settings?: Partial<Settings>;
  creditCardWindowType?: number;
  creditCardSupportsExternalPaymentFlow?: boolean;
  /** How many of its areas are for pickup; counted when first needed. */
  pickupAreasCount?: number;
  foundScheduledDeliveryOrPickupArea?: Area | null;
  foundExpressDeliveryArea?: Area | null;
}

/** Where a branch delivers, or one of its pickup points. */
export interface Area {
  id: number;
  name?: string;
  /** The places, zip codes or cities by which the shopper finds it. */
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
  /** Of an advertisement. */
  adId?: number;
  url: string;
  alt?: string;
  /** Where a tap leads; without it the banner is only a picture. */
  href?: string;
  sort?: number;
  isActive?: boolean;
  activeStartDate?: string;
  activeEndDate?: string;
}

export interface HomePagePicture {
  serviceId: number | string;
  url: string;
  /** Of a video: its still. */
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
