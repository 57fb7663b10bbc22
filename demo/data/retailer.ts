import type { PaymentMethodId, PaymentMethodName } from '../../src/app/payments/methods.ts';
import { type Branch, branches } from './branches.ts';
import { driver } from './loyalty.ts';
import { GREEN, PICTURES } from './pictures.ts';
import { texts } from './texts.ts';

/** The retailer's configuration. Only fields that the back end itself reads have a type. */
export interface Retailer extends Record<string, unknown> {
  id: number;
  branches: Branch[];
  /** All values are texts: switches are "true" or "false", and records are JSON. */
  settings: Record<string, string>;
}

/**
 * Creates the sample retailer with other settings and fields. Settings may be booleans, numbers and records, which
 * become texts.
 */
export function createRetailer(settings: Record<string, unknown> = {}, fields: Record<string, unknown> = {}): Retailer {
  const all = Object.entries({ ...sampleSettings, ...settings }).filter(([, value]) => value != null);
  return {
    ...structuredClone(sample),
    ...fields,
    settings: Object.fromEntries(
      all.map(([name, value]) => [name, typeof value === 'string' ? value : JSON.stringify(value)]),
    ),
  };
}

/** Returns a text for the retailer's settings, where texts are HTML. */
export const page = (...paragraphs: string[]) => paragraphs.map(text => `<p>${text}</p>`).join('');

export const expressDelivery = (isActive: boolean) => ({
  isActive,
  deliveryModeToggle: 1,
  scheduledDelivery: { text: texts('Delivery & pickup', 'משלוח ואיסוף') },
  expressDelivery: { icon: '', text: texts('Express within the hour', 'אקספרס תוך שעה') },
});

interface Payment {
  name: PaymentMethodName;
  paymentMethodId: PaymentMethodId;
  isPrimary: boolean;
  isStandAlone?: boolean;
}

/** Returns the payment methods for all delivery types: each can pay for any order. */
export const waysToPay = (...ways: Payment[]) =>
  [1, 2, 3, 5].flatMap(branchDeliveryTypeId => ways.map(way => ({ ...way, branchDeliveryTypeId })));

export const samplePayments: Payment[] = [
  { name: 'CreditCard', paymentMethodId: 2, isPrimary: true },
  { name: 'CallCustomer', paymentMethodId: 1, isPrimary: true, isStandAlone: true },
  // Gift cards: one only needs its number, one also its CVV, and one is entered on its provider's page.
  { name: 'BuyMe', paymentMethodId: 34, isPrimary: false },
  { name: 'Nofshonit', paymentMethodId: 30, isPrimary: false },
  { name: 'MaxGiftCard', paymentMethodId: 18, isPrimary: false },
];

/** The highest number of products in an express delivery, and what the app says about it. */
export const expressLimit = {
  isActive: false,
  itemLimitExceededWarning: {
    maxProduct: 20,
    cartMessage: texts('Express orders hold up to 20 items', 'הזמנת אקספרס כוללת עד 20 פריטים'),
  },
  itemLimitExceededMessageAtCheckout: {
    popUpTitle: texts('Too many items for express', 'יותר מדי פריטים לאקספרס'),
    popUpMessage: texts('Take some out, or choose a scheduled delivery.', 'הסירו פריטים או בחרו במשלוח מתוזמן.'),
    adjustCartButton: texts('Change the cart', 'עריכת הסל'),
    scheduledDeliveryButton: texts('Scheduled delivery', 'משלוח מתוזמן'),
  },
};

const sampleSettings: Record<string, unknown> = {
  appName: 'Green Basket',
  siteColor: '0A7A4B',
  shopTitle: { en: 'Green Basket', he: 'גרין בסקט' },
  searchText: texts('What are you looking for?', 'מה תרצו לחפש?'),
  mobileLogoAccessibilityText: 'Green Basket',
  activeLanguages: [2, 1],
  countriesIsoSearch: [{ isoCode: 'IL' }],
  defaultShippingCountry: 'IL',

  isNewPromotionDesignEnabled: true,
  isShowOriginalPrice: false,
  showCouponsSpecials: false,
  showPriceWithoutBottleDeposit: false,
  disclaimerOnCartPages: texts('Price includes the bottle deposit', 'המחיר כולל פיקדון על הבקבוק'),
  displayedPriceMeasureNormalizer: '1',
  showUnavailableProducts: true,
  isOutOfStockDuration: false,
  showInStoreProductLocation: true,
  enablePersonalReplacement: true,
  defaultUnitWeight: 'unit',
  sortCartByCategories: true,
  bannerSliderInterval: '8',
  homePageImageHeight: '3',

  chooseAreaOnEnterSite: false,
  deliveryMethodDefault: '1',
  mobileExpressDelivery: expressDelivery(false),
  productLimitInCart: expressLimit,
  includeDeliveryFeeInCart: false,
  minimumOrderPrice: '60',

  creditCardMode: 'TOKEN',
  specialsCalculationTime: '3',
  useDeliveryAddressAsBilling: true,
  autocompleteAddressField: false,
  enableDefaultCountry: true,
  receiptDefault: '1',
  availableSubstitutePreferences: { 1: true, 2: true, 3: true },
  isUserVerificationActive: false,
  isLoginViaOtpActive: false,
  numberOfDigitsForOTP: '6',
  userEmailVerificationExpirationMinutes: '30',

  allowUpdateOrder: true,
  updateOrderType: '2',
  maxHourForOrderUpdate: '4',
  minutesBeforeTimeSlot: '240',
  allowUpdateAfterOrderClosed: false,
  changeTimeSlot: { isActive: false, canUpdateBeforeHours: 4, maxPostponeDays: 7 },

  isUseContactPage: false,
  discountClubActive: false,
  loyaltyClubPointsName: 'points',
  showPointBalance: true,
  enablePersonalizedCoupons: true,
  disclaimer: 'Pictures are for illustration only. Green Basket Ltd reserves the right to correct errors.',
  afterOrderFinishedText: '<p>Thank you! We start packing a few hours before your delivery.</p>',
  legalTermsDeliveryText: '<p>Someone has to be at home to receive the order.</p>',
  aboutUsText: page(
    'Two shops, forty growers and one idea: good food that has not travelled far.',
    'We have brought groceries to front doors since 1998, first by bicycle, now mostly by electric van.',
  ),
  contactUsText: page('Call 03-555-0142 on weekdays from 8:00 to 20:00, or write to us.'),
  agreementText: page(
    'Prices hold on the day of delivery. Products sold by weight are charged by what was really packed.',
  ),
  privacyText: page('We use your details to bring your order, and for nothing that you did not agree to.'),
  loyaltyPrivacyText: page('Points are credited the day after your order arrives. A hundred of them are worth ₪5.'),
  accessibilityStatement: page('Our shops and this app are meant for everybody. Tell us what is in the way.'),
};

const sample = {
  id: 1,
  name: 'Green Basket',
  title: 'Green Basket',
  shopTitle: texts('Green Basket', 'גרין בסקט'),
  metaTitle: 'Green Basket',
  metaDescription: 'Fresh groceries from growers nearby, delivered to your door.',
  keywords: 'groceries, supermarket, delivery, fruit, vegetables',
  domain: 'greenbasket.example',
  culture: 'en',
  languageId: 2,
  languages: [{ languageId: 2 }, { languageId: 1 }],
  countryIso: 'IL',
  timeZoneOffset: -120,
  status: 2,
  policyEnforcementModeId: 1,
  contactPhone: '03-555-0142',
  logoUrl: `${PICTURES}/logo.svg`,
  mobileLogoUrl: `${PICTURES}/logo.svg`,
  appIcon: `${PICTURES}/icon.svg`,
  companyDetails: { domain: 'zentaro.example', logoOnLight: '', names: texts('Zentaro', 'זנטרו') },

  currencySymbol: '₪',
  currencyCode: 'ILS',
  currencyMinorUnit: 0.01,
  priceRoundModeId: 1,
  isRegularPriceWithTax: true,
  includeTaxInPrice: true,
  defaultWeightUnitNames: texts('kg', 'ק"ג'),
  displayedPriceMeasureUnit: 100,
  shouldNormalizePrice: true,
  enableSwitchUnitWeight: true,

  allowCoupons: true,
  notIncludeSpecials: false,
  allowGiftCardsInCheckout: false,
  searchAutocompleteIsActive: true,
  isSmartListDisplayEnabled: true,
  isPermanentViewFiltersActive: true,
  permanentViewFiltersTexts: {
    1: {
      sideFiltersTitle: 'תזונה',
      popupMainText: 'מה סגנון החיים שלכם?',
      popupSubText: 'הבחירה תחול על כל החנות',
      buttonMainText: 'מה סגנון החיים שלכם?',
      buttonSubText: 'סינון כל החנות',
    },
    2: {
      sideFiltersTitle: 'Diet',
      popupMainText: 'How do you eat?',
      popupSubText: 'Your choice filters the whole shop',
      buttonMainText: 'How do you eat?',
      buttonSubText: 'Filter the whole shop',
    },
  },
  allowSupervisionFilter: true,
  showSpecialsValidity: true,
  showSaleExperations: true,
  disableLazyLoading: false,
  isAccessibilityOn: false,
  isSeniorCitizenActive: false,
  isCookieWallEnabled: false,
  allowSendPromotionsDefault: false,
  allowTermsAndConditionsDefault: false,
  delivery: true,
  pickup: true,
  twoHourLaw: false,
  isDeliveryWithinDaysByTag: false,
  isExpressDeliveryByTag: true,
  isLeaveByTheDoorEnabled: true,
  deliveryCustomerDisplayDays: 7,
  deliveryAreaMethod: 2,
  deliveryAreaPrecision: 2,
  enableFloorApartment: false,
  creditCard3DSModes: [],
  creditCardWindowType: 1,
  creditCardSupportsExternalPaymentFlow: false,
  checkoutPaymentMethods: waysToPay(...samplePayments),
  // 16: points can pay for orders, and the club has a page in the retailer's own design.
  premiumFeaturesEnabled: [16],
  productPageCarouselContent: 1,
  productPageMessages: [
    { languageId: 1, text: 'לא מרוצים מהמוצר? ספרו לנו בתוך יומיים, ונחזיר לכם את הכסף.' },
    { languageId: 2, text: 'Not happy with it? Tell us within two days and you get your money back.' },
  ],

  homePageImages: ['market', 'breakfast', 'dinner'].map(name => ({
    serviceId: 3,
    url: `${PICTURES}/scenes/${name}.pattern.jpg`,
  })),
  homePageVideos: [],
  homePageMessages: [
    {
      languageId: 1,
      title: 'תות השדה הגיע',
      titleColor: GREEN,
      text: 'נקטף הבוקר בשרון, אצלכם עד הערב.',
    },
    {
      languageId: 2,
      title: 'Strawberries are here',
      titleColor: GREEN,
      text: 'Picked this morning, at your door tonight.',
    },
  ],
  banners: [
    {
      url: `${PICTURES}/scenes/fresh.jpg`,
      href: '/categories/100/products',
      alt: 'Fruit and vegetables of the season',
    },
    { url: `${PICTURES}/scenes/specials.jpg`, href: '/specials', alt: 'This week’s specials' },
    { url: `${PICTURES}/scenes/barbecue.jpg`, href: '/product-tags/20/products', alt: 'Everything for the barbecue' },
  ].map((banner, sort) => ({ ...banner, sort, isActive: true })),
  toolbar: [
    {
      id: 1,
      name: 'Our growers',
      url: 'https://greenbasket.example/growers',
      location: 1,
      embedded: false,
      imageUrl: '',
    },
    { id: 2, name: 'Careers', url: 'https://greenbasket.example/careers', location: 0, embedded: false, imageUrl: '' },
    { id: 3, name: 'Our poster', url: `${PICTURES}/scenes/fresh.jpg`, location: 0, embedded: true, imageUrl: '' },
  ],
  publishedWebPages: [
    { id: 1, name: 'How we deliver', iconUrl: '', locationInWebsite: 1 },
    { id: 2, name: 'Returns', iconUrl: '', locationInWebsite: 2 },
  ],
  chooseAreaText: [
    {
      languageId: 1,
      title: 'לאן להביא?',
      explanation: 'המבחר וזמני המשלוח תלויים באזור שלכם.',
      placeholder: 'עיר או מיקוד',
    },
    {
      languageId: 2,
      title: 'Where shall we bring it?',
      explanation: 'What we offer and when we come depends on your area.',
      placeholder: 'City or postal code',
    },
  ],
  shippingNoAvailableSlotsMessages: [
    { languageId: 1, title: 'אין משלוחים פנויים', text: 'כל חלונות המשלוח לאזור שלכם מלאים. נסו שוב מחר.' },
    {
      languageId: 2,
      title: 'No free deliveries',
      text: 'Every delivery to your area is taken. Please try again tomorrow.',
    },
  ],
  advancedAreaAvailabilitySettings: [],
  promotion: null,
  externalLoginSettings: { isActive: false },
  debuggingProviders: {},
  loyaltyClubDriver: driver,
  loyaltyClubDrivers: [driver],
  branches,
};
