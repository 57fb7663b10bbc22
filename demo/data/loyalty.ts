import type { RegistrationField, UnifiedAuth } from '../../src/app/account/login-or-register-v2/unified-auth.ts';
import type { LoyaltyDriver, LoyaltyMonth } from '../../src/app/loyalty/types.ts';
import { homeCards, pageDesign, pagePictures } from './loyalty-page.ts';
import { GREEN, PICTURES } from './pictures.ts';
import { texts } from './texts.ts';

/** The id of the sample retailer's club. Some specials are only for its members. */
export const CLUB = 1;

/** Ids of the products that stand for a membership in the cart. */
export const MEMBERSHIP_PRODUCTS = { join: 9011, renewal: 9012 };

const named = (en: string, he: string) => ({ en, he });
const colours = { textColor: '#1d2320', backgroundColor: `${GREEN}1a` };

const field = (model: string, en: string, he: string, rest: Partial<RegistrationField> = {}): RegistrationField => ({
  model,
  label: en,
  title: texts(en, he),
  type: 'text',
  isMandatory: true,
  isRequired: true,
  ...rest,
});

/** The dialog in which shoppers log in, register and join the club: its texts, fields and one-time codes. */
const unifiedAuth: UnifiedAuth = {
  loginForm: { title: texts('Good to see you', 'טוב לראות אותך') },
  signupForm: {
    subtitle: texts('One form for the shop and the club', 'טופס אחד לחנות ולמועדון'),
    selectedRegistrationFormFields: [
      field('firstName', 'First name', 'שם פרטי'),
      field('lastName', 'Last name', 'שם משפחה'),
      field('email', 'Email', 'דוא״ל', { type: 'email' }),
      field('phoneNumber', 'Mobile phone', 'טלפון נייד', { isMandatory: false }),
      field('birthDate', 'Birth date', 'תאריך לידה', { type: 'date', isMandatory: false }),
      field('gender', 'Gender', 'מגדר', {
        type: 'radio',
        isMandatory: false,
        isRequired: false,
        options: [
          { label: 'Female', value: 2 },
          { label: 'Male', value: 1 },
          { label: 'Other', value: 3 },
        ],
      }),
      field('password', 'Password', 'סיסמה', { type: 'password' }),
      field('confirmPassword', 'Confirm Password', 'אימות סיסמה', { type: 'password' }),
    ],
  },
  loginAndRegistrationWithOTP: {
    shouldUnifyOTPFieldForEmailAndPhone: false,
    shouldEnableOTPBySMSVerification: true,
    shouldEnableOTPByEmailVerification: true,
    maxOTPAttempts: 3,
    durationForMaxOTPAttemptsInMinutes: 15,
  },
};

/** The sample retailer's own club: a hundred points are worth five shekels. */
export const driver: LoyaltyDriver = {
  id: 11,
  loyaltyClubDriverId: 3,
  name: 'Green Basket Club',
  isActive: true,
  isLookupOnly: false,
  isRegisterOnly: false,
  loyaltyClubIds: [CLUB],
  loyaltyFullDetailsUrl: '/loyalty-terms',
  loyaltyPageDesign: pageDesign,
  clientConfig: {
    pointsDecimalRound: 2,
    isRenewActive: true,
    addBarcodeOnLoyaltyMobile: true,
    showCashbackLabel: true,
    joinClub: texts('Join the club', 'הצטרפות למועדון'),
    connectClub: texts('Connect my card', 'חיבור הכרטיס שלי'),
    promotionSentence: 'Member prices every week, and points on every order',
    product: {
      registerRetailerProductId: MEMBERSHIP_PRODUCTS.join,
      renewRetailerProductId: MEMBERSHIP_PRODUCTS.renewal,
      renewProductPrice: 29,
    },
    text: {
      joinOrConnectMainTitle: 'Green Basket Club',
      joinOrConnectSubtitle: 'Member prices every week, and points on every order.',
      customerSavingLabel: 'You earn with the club <b>${0.02}</b>',
      customerCouldSaveLabel: 'Club members earn <b>${0.02}</b>',
    },
    banners: { loyaltyClubPicture: `${PICTURES}/scenes/fresh.jpg`, ...pagePictures },
    bannersMap: {},
    loyaltyClubs: {
      [CLUB]: {
        pointsToCashback: true,
        pointsToCashbackRatio: 0.05,
        pointsToCashbackAmount: 100,
        cashbackAmount: 5,
        moneyToPointRatio: 1,
        minPointsNum: 100,
        isMinPointsRequired: true,
        banners: {},
        unifiedAuth,
        loyaltyPages: {
          homepage: { isActive: true, userType: homeCards },
          visibility: { tex: named('points', 'נקודות'), clubPointIcon: `${PICTURES}/icons/seedling.svg` },
          accumulatedPointElementInCartComponent: {
            isActive: true,
            textNames: named('With this order', 'בהזמנה הזו'),
            ...colours,
          },
          paymentDetailsPage: { isActive: true },
          purchaseSummary: { en: { cashbackLabel: 'Club points' }, he: { cashbackLabel: 'נקודות מועדון' } },
          menu: {
            isActive: true,
            ...colours,
            icon: `${PICTURES}/icons/seedling.svg`,
            personalMessageText: named('Hello {first name}', 'שלום {first name}'),
            pointsAccumulationText: {
              textZeroPoints: named('Your first points come with your next order', 'הנקודות הראשונות בהזמנה הבאה'),
              textAccumulatedPoints: named('You have {points amount} points', 'צברת {points amount} נקודות'),
            },
          },
        },
      },
    },
  },
};

/**
 * Returns the fields of the retailer's configuration for its own club, with a single login for the club and the shop.
 * `otp` overrides settings of the one-time codes.
 */
export function unifiedLogin(otp: UnifiedAuth['loginAndRegistrationWithOTP'] = {}) {
  const unified = structuredClone(driver);
  const { clientConfig } = unified;
  clientConfig!.shouldAllowLoginOrRegistrationToBothSiteAndLoyalty = true;
  const club = clientConfig!.loyaltyClubs![CLUB];
  Object.assign(club.unifiedAuth!.loginAndRegistrationWithOTP!, otp);
  // "Join" opens the club's page instead of the long registration form, which asks for an identity number.
  club.loyaltyPages!.homepage!.userType![3].externalRegistration = { isActive: true, link: '/loyalty-club' };
  return { loyaltyClubDriver: unified, loyaltyClubDrivers: [unified] };
}

/** Returns a member's gained and redeemed points of the last three months. */
export function transactions(now: Date): LoyaltyMonth[] {
  return [0, 1, 2].map(ago => {
    const month = new Date(Date.UTC(now.getUTCFullYear(), now.getUTCMonth() - ago));
    const day = (date: number) => new Date(month.getTime() + (date - 1) * 86_400_000).toISOString().slice(0, 19);
    const gained = 180 - ago * 40;
    return {
      Date: day(1),
      TotalPointsTotalLoad: gained,
      TotalApprovedSum: ago === 1 ? 5 : 0,
      Transactions: [
        { ActivityDate: day(1), SupplierName: 'Green Basket Tel Aviv', PointsTotalLoad: gained, ApprovedSum: 0 },
        ...(ago === 1
          ? [{ ActivityDate: day(2), SupplierName: 'Green Basket online', PointsTotalLoad: 0, ApprovedSum: 5 }]
          : []),
      ],
    };
  });
}
