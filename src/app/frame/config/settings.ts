import type { LanguageId } from '../../translations/enums';
import type { Culture } from '../../translations/languages';

/** A text for each language. */
export type ByLanguage<T = string> = Partial<Record<LanguageId, T>>;

/**
 * The retailer's switches and texts. A switch holds "true" or "false", many others hold JSON texts; whoever reads them
 * parses them with `tryParseJson`. What is parsed when the settings arrive stands in `ParsedSettings`.
 */
export type Settings = ParsedSettings & Partial<Record<TextSetting, string>>;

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
  /** The retailer's own names of ways to pay, by their id. */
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

  useDeliveryAddressAsBilling?: boolean;
  addSpecificAddressDetails?: boolean;
  enableDefaultCountry?: boolean;
  autocompleteAddressField?: boolean;
  showPriceWithoutBottleDeposit?: boolean;
  showCouponsSpecials?: boolean;
  enablePersonalReplacement?: boolean;

  activeZipProvider?: { name?: string; isLockedAddress?: boolean };
  creditCard3DSModes?: (number | string)[];
  availableSubstitutePreferences?: Record<number, boolean>;
  /** 1 as a number; a text doesn't count. */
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

/** Add the names that you read. */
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
  | 'advancedAreaAvailabilityEnabled'
  | 'afterOrderFinishedText'
  | 'agProductsOriginLegalText'
  | 'agreementText'
  | 'allowLoginByEmailVerification'
  | 'allowLoginBySmsVerification'
  | 'allowUpdateAfterOrderClosed'
  | 'allowUpdateOrder'
  | 'androidBundleId'
  | 'appleAppId'
  | 'appName'
  | 'bannerSliderInterval'
  | 'checkoutDisplaySettings'
  | 'checkoutSummaryText'
  | 'chooseAreaOnEnterSite'
  | 'chooseAreaPopupDisabledUrls'
  | 'closedSiteText'
  | 'contactUsText'
  | 'countriesIsoSearch'
  | 'creditCardDisplay'
  | 'creditCardMode'
  | 'cvvUpdateConfirm'
  | 'dataLayerEventMode'
  | 'defaultShippingCountry'
  | 'defaultUnitWeight'
  | 'deliveryDisclaimerPopUpMessage'
  | 'deliveryDisclamerPopupColor'
  | 'deliveryExpressMessageUnderToggle'
  | 'disclaimer'
  | 'discountClubActive'
  | 'displayedPriceMeasureNormalizer'
  | 'doNotRemoveTemporarilyMissingItems'
  | 'eBTAllowedUsers'
  | 'eBTBranchSettings'
  | 'enableAddressFiltering'
  | 'enablePersonalizedCoupons'
  | 'enableSendingExternalUserId'
  | 'externalLoyaltyClubRegistrationUrl'
  | 'giftCardAccessibilities'
  | 'giftCardDisplay'
  | 'giftCardExclusionButtonContinue'
  | 'giftCardExclusionButtonReturn'
  | 'giftCardOrders'
  | 'hideInstallAppBanner'
  | 'hidePromotionCheckboxOnUserDetails'
  | 'homePageImageHeight'
  | 'includeDeliveryFeeInCart'
  | 'isAddressVerificationEnabled'
  | 'isAgProductsOriginFromPOSActive'
  | 'isAgProductsOriginLegalTextActive'
  | 'isCvvShownForCheckout'
  | 'isDataLayerEventActive'
  | 'isDataLayerPageviewEventActive'
  | 'isDataLayerSelectContentActive'
  | 'isDataLayerServerPurchaseEventActive'
  | 'isEnableDeliveryDisclaimerPopUp'
  | 'isExternalLoyaltyClubRegistrationEnabled'
  | 'isFlexibleUnitNormalization'
  | 'isGoogleMapDropPinAllow'
  | 'isGoogleMapDropPinValidateHouseNumAndStreet'
  | 'isHiddenBranchName'
  | 'isHiddenCrmActive'
  | 'isLoginViaOtpActive'
  | 'isNewPromotionDesignEnabled'
  | 'isOutOfStockDuration'
  | 'isPhoneNumberMandatoryWhileRegistering'
  | 'isReceiptOption'
  | 'isShowOriginalPrice'
  | 'isShowImagesGiftCards'
  | 'isSingleEmailSelection'
  | 'isUseContactPage'
  | 'isUserMigrationEnabled'
  | 'isUserVerificationActive'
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
  | 'paymentOnUpdateOrder'
  | 'paymentOnUpdateOrderMinSum'
  | 'paymentsNumber'
  | 'preventUpdatingAnalyticsAfterCollection'
  | 'privacyText'
  | 'productLimitInCart'
  | 'receiptAfterFirstOrder'
  | 'receiptDefault'
  | 'registrationDomainsEnabled'
  | 'removeTipsOnPickUpText'
  | 'searchCouponText'
  | 'searchText'
  | 'setCartNameToBasket'
  | 'shippingNoAvailableSlotsPopupEnable'
  | 'shippingTermsPopupEnable'
  | 'shopTitle'
  | 'shouldUseMultiLanguageURLPath'
  | 'showInStoreProductLocation'
  | 'showPointBalance'
  | 'showUnavailableProducts'
  | 'siteColor'
  | 'sortCartByCategories'
  | 'specialsCalculationTime'
  | 'tavPlusSiteUrl'
  | 'updateOrderType'
  | 'userEmailVerificationExpirationMinutes'
  | `migration${'Message' | 'MobileImage' | 'PhonePrefix' | 'PhoneNumber'}${string}`;
