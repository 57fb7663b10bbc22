import type { LanguageId } from '../../translations/enums';
import type { Culture } from '../../translations/languages';

/** A text for each language. */
export type ByLanguage<T = string> = Partial<Record<LanguageId, T>>;

/**
 * The retailer's settings, as converted by `parseSettings`. Some texts contain JSON, which has to be parsed with
 * `tryParseJson` where it is needed.
 */
export type Settings = ParsedSettings & Partial<Record<Switch, boolean>> & Partial<Record<TextSetting, string>>;

export interface ParsedSettings {
  specialNameReplacement?: ByLanguage;
  creditCardTextReplacement?: ByLanguage;
  specificAddressDetails?: ByLanguage<{
    cityDescription?: string;
    addressDescription?: string;
    zipCodeDescription?: string;
    moreDetailsDescription?: string;
  }>;
  joinConnectTextReplacement?: ByLanguage;
  cvvTextReplacement?: ByLanguage;
  /** The retailer's own names for payment methods, by the id of the method. */
  giftCardNamesSettings?: Partial<Record<number, ByLanguage>>;
  cvvDescriptionTextReplacement?: ByLanguage;
  disclaimerOnProductPages?: ByLanguage;
  disclaimerOnCartPages?: ByLanguage;
  changeTimeSlot?: {
    isActive?: boolean;
    canUpdateBeforeHours?: number;
    maxPostponeDays?: number;
    orderUpdatePopup?: OrderUpdatePopup;
  };

  activeZipProvider?: { name?: string; isLockedAddress?: boolean };
  creditCard3DSModes?: (number | string)[];
  availableSubstitutePreferences?: Record<number, boolean>;
  /**
   * If a branch has no default area, the app chooses one for delivery. With the number 1 here, it may also choose one
   * for pickup. The text "1" has no effect.
   */
  deliveryMethodDefault?: number | string;
}

/** The retailer's own texts and pictures for changing an order. */
export interface OrderUpdatePopup {
  icon?: string;
  title?: CultureTexts;
  latestTimeToUpdateText?: CultureTexts;
  cancelOrderText?: CultureTexts;
  updateOrderBtn?: { text?: CultureTexts; icon?: string };
  updateDeliveryBtn?: { text?: CultureTexts; icon?: string };
  updatePickupBtn?: { text?: CultureTexts; icon?: string };
}
type CultureTexts = Partial<Record<Culture, string>>;

/**
 * The settings that are switches. Add new ones here. A switch that isn't set counts as off, except for these:
 * - `isCvvShownForCheckout`, `isDataLayerPageviewEventActive` and `isDataLayerSelectContentActive` count as on.
 * - `chooseAreaOnEnterSite` depends on the number of branches.
 * - `hidePromotionCheckboxOnUserDetails` is on if the retailer has its own login page.
 * - Without `enableAddressFiltering`, the address form comes from the back end.
 */
export const SWITCHES = [
  'addSpecificAddressDetails',
  'advancedAreaAvailabilityEnabled',
  'allowLoginByEmailVerification',
  'allowLoginBySmsVerification',
  'allowUpdateAfterOrderClosed',
  'allowUpdateOrder',
  'autocompleteAddressField',
  'chooseAreaOnEnterSite',
  'cvvUpdateConfirm',
  'discountClubActive',
  'doNotRemoveTemporarilyMissingItems',
  'enableAddressFiltering',
  'enableDefaultCountry',
  'enablePersonalizedCoupons',
  'enablePersonalReplacement',
  'enableSendingExternalUserId',
  'hideInstallAppBanner',
  'hidePromotionCheckboxOnUserDetails',
  'includeDeliveryFeeInCart',
  'isAddressVerificationEnabled',
  'isAgProductsOriginFromPOSActive',
  'isAgProductsOriginLegalTextActive',
  'isCvvShownForCheckout',
  'isDataLayerEventActive',
  'isDataLayerPageviewEventActive',
  'isDataLayerSelectContentActive',
  'isDataLayerServerPurchaseEventActive',
  'isEnableDeliveryDisclaimerPopUp',
  'isExternalLoyaltyClubRegistrationEnabled',
  'isFlexibleUnitNormalization',
  'isGoogleMapDropPinAllow',
  'isGoogleMapDropPinValidateHouseNumAndStreet',
  'isHiddenBranchName',
  'isHiddenCrmActive',
  'isLoginViaOtpActive',
  'isNewPromotionDesignEnabled',
  'isOutOfStockDuration',
  'isPhoneNumberMandatoryWhileRegistering',
  'isReceiptOption',
  'isShowImagesGiftCards',
  'isShowOriginalPrice',
  'isSingleEmailSelection',
  'isUseContactPage',
  'isUserMigrationEnabled',
  'isUserVerificationActive',
  'paymentOnUpdateOrder',
  'preventUpdatingAnalyticsAfterCollection',
  'registrationDomainsEnabled',
  'shippingNoAvailableSlotsPopupEnable',
  'shippingTermsPopupEnable',
  'shouldUseMultiLanguageURLPath',
  'showCouponsSpecials',
  'showInStoreProductLocation',
  'showPointBalance',
  'showPriceWithoutBottleDeposit',
  'showUnavailableProducts',
  'sortCartByCategories',
  'useDeliveryAddressAsBilling',
] as const;
type Switch = (typeof SWITCHES)[number];

/** The settings that are texts. Add new ones here. */
type TextSetting =
  | 'aboutUsText'
  | 'accessibilityStatement'
  | 'activeLanguages'
  | 'addCouponText'
  | 'addressFiltering'
  | 'addressFormSettings'
  | 'addressPrecision'
  | 'addressVerificationText'
  | 'addressVerificationTextDroppinOff'
  | 'afterOrderFinishedText'
  | 'agProductsOriginLegalText'
  | 'agreementText'
  | 'androidBundleId'
  | 'appleAppId'
  | 'appName'
  | 'bannerSliderInterval'
  | 'checkoutDisplaySettings'
  | 'checkoutSummaryText'
  | 'chooseAreaPopupDisabledUrls'
  | 'closedSiteText'
  | 'contactUsText'
  | 'countriesIsoSearch'
  | 'creditCardDisplay'
  | 'creditCardMode'
  | 'dataLayerEventMode'
  | 'defaultShippingCountry'
  | 'defaultUnitWeight'
  | 'deliveryDisclaimerPopUpMessage'
  | 'deliveryDisclamerPopupColor'
  | 'deliveryExpressMessageUnderToggle'
  | 'disclaimer'
  | 'displayedPriceMeasureNormalizer'
  | 'eBTAllowedUsers'
  | 'eBTBranchSettings'
  | 'externalLoyaltyClubRegistrationUrl'
  | 'giftCardAccessibilities'
  | 'giftCardDisplay'
  | 'giftCardExclusionButtonContinue'
  | 'giftCardExclusionButtonReturn'
  | 'giftCardOrders'
  | 'homePageImageHeight'
  | 'legalTermsDeliveryText'
  | 'loyaltyClubPointsName'
  | 'loyaltyPointsIcon'
  | 'loyaltyPrivacyText'
  | 'mainLoginPage'
  | 'maxHourForOrderUpdate'
  | 'measureMetersForLengthUnit'
  | 'migrationMessageColor'
  | 'minimumOrderPrice'
  | 'minutesBeforeTimeSlot'
  | 'mixPanelProjectToken'
  | 'mobileExpressDelivery'
  | 'mobileLogoAccessibilityText'
  | 'multiDomainsPicker'
  | 'noDeliveriesTodayText'
  | 'numberOfDigitsForOTP'
  | 'onOpenSiteAlertText'
  | 'orderFinishedText'
  | 'otpUserBlockAttempts'
  | 'otpUserBlockMinutes'
  | 'paymentOnUpdateOrderMinSum'
  | 'paymentsNumber'
  | 'privacyText'
  | 'productLimitInCart'
  | 'receiptAfterFirstOrder'
  | 'receiptDefault'
  | 'removeTipsOnPickUpText'
  | 'searchCouponText'
  | 'searchText'
  | 'setCartNameToBasket'
  | 'shopTitle'
  | 'siteColor'
  | 'specialsCalculationTime'
  | 'tavPlusSiteUrl'
  | 'updateOrderType'
  | 'userEmailVerificationExpirationMinutes'
  | `migration${'Message' | 'MobileImage' | 'PhonePrefix' | 'PhoneNumber'}${string}`;
