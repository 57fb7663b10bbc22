import demo from '../retailers/demo.json' with { type: 'json' };
import heronMarket from '../retailers/heron.json' with { type: 'json' };
import { american } from './data/american.ts';
import { type Area, EVENING, branchDetails, branches, delivery, express, pickup } from './data/branches.ts';
import { withClubs } from './data/clubs.ts';
import { contactPage } from './data/contact-page.ts';
import { homeShortcuts, homeVideo } from './data/home.ts';
import { unifiedLogin } from './data/loyalty.ts';
import { expressDelivery, expressLimit, page, samplePayments, waysToPay } from './data/retailer.ts';
import { texts } from './data/texts.ts';
import type { DemoOptions } from './server.ts';

/** Settings for the login with a one-time code, by email or text message. */
const codes = { isLoginViaOtpActive: true, allowLoginByEmailVerification: true, allowLoginBySmsVerification: true };
const tagManager = { isDataLayerEventActive: true, dataLayerEventMode: 'ga4' };

/**
 * Returns the branches. The area with this id offers express delivery among its normal slots, so that shoppers there
 * needn't choose the delivery mode first.
 */
const branchesWithExpress = (id: number) =>
  branches.map(branch => ({
    ...branch,
    areas: branch.areas.map(area => (area.id === id ? { ...area, hasExpress: true } : area)),
  }));

/** The sample retailer with all features that can be combined, such as five clubs, wallets and Pick & Go. */
export const greenBasket: DemoOptions = {
  build: { ...demo, tagManager: '/tags.js' },
  isBilingual: true,
  settings: {
    ...codes,
    ...tagManager,
    discountClubActive: true,
    isUserMigrationEnabled: true,
    mobileExpressDelivery: expressDelivery(true),
    isReceiptOption: true,
    includeDeliveryFeeInCart: true,
    afterOrderFinishedText: '',
    changeTimeSlot: { isActive: true, canUpdateBeforeHours: 4, maxPostponeDays: 7 },
    productLimitInCart: { ...expressLimit, isActive: true },
    cvvUpdateConfirm: true,
  },
  retailer: {
    ...withClubs('withOrder', 'atOnce', 'byCard', 'atProvider', 'byCreditCard'),
    googleTagManagerId: 'GTM-0000000',
    googleAnalyticsId: 'G-0000000000',
    pickAndGo: true,
    isSeniorCitizenActive: true,
    // 25: shoppers can move a placed order to another slot.
    premiumFeaturesEnabled: [25],
    branches: branchesWithExpress(101),
    checkoutPaymentMethods: waysToPay(
      ...samplePayments,
      { name: 'Bit', paymentMethodId: 8, isPrimary: true },
      { name: 'PayPal', paymentMethodId: 4, isPrimary: true },
      { name: 'TavPlus', paymentMethodId: 10, isPrimary: true },
    ),
  },
};

/** Returns an area like those of the first retailer, with its prices converted to dollars. */
const americanArea = (id: number, city: string, zipCode: string, shekels: number, more: Partial<Area> = {}): Area => {
  const found = delivery(id, city, zipCode, shekels, { deliveryMinimumCost: 20, ...more });
  const { price } = american;
  return { ...found, retailerProductDeliveryPrice: price(shekels), eveningPrice: price(shekels + EVENING) };
};

const PHONE = '734-555-0142';
const EMAIL = 'hello@heronmarket.example';
const stores = {
  ...branchDetails,
  email: EMAIL,
  openHours: 'Mon–Sat 7:00 AM – 10:00 PM, Sun 8:00 AM – 8:00 PM',
};

/**
 * A grocer in Michigan. It has the features that can't be combined with those of the first retailer, and its
 * responses have the format of an older back end.
 */
export const heron: DemoOptions = {
  build: heronMarket,
  market: american,
  dialect: 'older',
  home: [homeShortcuts],
  isBilingual: true,
  settings: {
    ...codes,
    ...tagManager,
    appName: 'Heron Market',
    siteColor: '1F5FAE',
    shopTitle: { en: 'Heron Market' },
    activeLanguages: [2, 3],
    countriesIsoSearch: [{ isoCode: 'US' }],
    defaultShippingCountry: 'US',
    minimumOrderPrice: '20',
    includeDeliveryFeeInCart: true,
    afterOrderFinishedText: '',
    disclaimerOnCartPages: { 2: 'Price includes the bottle deposit' },
    showPriceWithoutBottleDeposit: true,
    chooseAreaOnEnterSite: true,
    isAddressVerificationEnabled: true,
    isGoogleMapDropPinAllow: true,
    creditCardMode: 'ONE_TIME',
    mainLoginPage: 'otp-login',
    isUseContactPage: true,
    contactUsText: page(`Call ${PHONE} every day from 7:00 AM to 10:00 PM, or write to ${EMAIL}.`),
    paymentOnUpdateOrder: true,
  },
  retailer: {
    ...unifiedLogin(),
    id: 2,
    name: 'Heron Market',
    title: 'Heron Market',
    metaTitle: 'Heron Market',
    shopTitle: texts('Heron Market', 'הרון מרקט'),
    domain: 'heronmarket.example',
    contactPhone: PHONE,
    contactUsPageDesign: contactPage(PHONE, EMAIL),
    languages: [{ languageId: 2 }, { languageId: 3 }],
    countryIso: 'US',
    timeZoneOffset: 300,
    currencySymbol: '$',
    currencyCode: 'USD',
    isRegularPriceWithTax: false,
    includeTaxInPrice: false,
    defaultWeightUnitNames: texts('lb', 'ליברה'),
    displayedPriceMeasureUnit: null,
    googleTagManagerId: 'GTM-0000000',
    isCookieWallEnabled: true,
    allowSupervisionFilter: false,
    deliveryAreaMethod: 4,
    hasAddressSettings: true,
    homePageVideos: [homeVideo],
    homePageMessages: [
      {
        languageId: 2,
        title: 'Cherries are here',
        titleColor: '#1f5fae',
        text: 'Picked by Lake Michigan this morning.',
      },
      {
        languageId: 3,
        title: 'Llegaron las cerezas',
        titleColor: '#1f5fae',
        text: 'Recogidas esta mañana junto al lago Míchigan.',
      },
    ],
    banners: [],
    creditCardSupportsExternalPaymentFlow: true,
    creditCardWindowType: 2,
    // 16: points can pay for orders, and the club has a page in the retailer's own design.
    premiumFeaturesEnabled: [16],
    checkoutPaymentMethods: waysToPay(
      { name: 'CreditCard', paymentMethodId: 2, isPrimary: true },
      { name: 'EBT', paymentMethodId: 9, isPrimary: true },
      { name: 'ICreditMasterPass', paymentMethodId: 6, isPrimary: true },
    ),
    branches: [
      {
        ...stores,
        id: 1,
        name: 'Heron Market Ann Arbor',
        location: '120 Liberty St',
        city: 'Ann Arbor',
        zipCode: '48104',
        phone: PHONE,
        lat: 42.2808,
        lon: -83.743,
        isDefault: true,
        areas: [
          americanArea(101, 'Ann Arbor', '48104', 19.9, { isDefault: true }),
          americanArea(102, 'Ypsilanti', '48197', 24.9),
          americanArea(103, 'Saline', '48176', 29.9),
          americanArea(107, 'Marquette', '49855', 24.9, { isShipped: true }),
          americanArea(104, 'Ann Arbor', '48104', 34.9, express),
          pickup(105, 'Liberty Street store'),
        ],
      },
      {
        ...stores,
        id: 2,
        name: 'Heron Market Lansing',
        location: '51 Capitol Ave',
        city: 'Lansing',
        zipCode: '48933',
        phone: '517-555-0178',
        lat: 42.7325,
        lon: -84.5555,
        areas: [americanArea(201, 'Lansing', '48933', 19.9, { isDefault: true }), pickup(203, 'Capitol Avenue store')],
      },
    ],
  },
};
