import type { LoyaltyField } from '../../src/app/loyalty/club/club-fields/club-fields.ts';
import type { LoyaltyClientConfig, LoyaltyDriver } from '../../src/app/loyalty/types.ts';
import { CLUB, driver } from './loyalty.ts';
import { PICTURES } from './pictures.ts';

const club = (
  id: number,
  type: LoyaltyDriver['loyaltyClubDriverId'],
  name: string,
  clientConfig: LoyaltyClientConfig,
  rest: Partial<LoyaltyDriver> = {},
): LoyaltyDriver => ({
  id,
  loyaltyClubDriverId: type,
  name,
  isActive: true,
  loyaltyClubIds: [CLUB],
  clientConfig: { addBarcodeOnLoyaltyMobile: true, ...clientConfig },
  ...rest,
});
/** The main club, for shops whose points can't pay for orders. They only buy some coupons, as the home screen says. */
const withOrder = structuredClone(driver);
const points = withOrder.clientConfig!.loyaltyClubs![CLUB];
// The price of the cheapest of these coupons.
points.minPointsNum = 60;
for (const kind of [1, 2, 4]) {
  const text = { en: 'They pay for some of your coupons', he: 'אפשר לשלם בהן על חלק מהקופונים' };
  points.loyaltyPages!.homepage!.userType![kind]!.subTitle = { text };
}

const picture = (name: string) => ({ loyaltyClubPicture: `${PICTURES}/scenes/${name}.jpg` });

/**
 * One club for each way to join: with the next order, at once, with a club card, on the provider's page, and with a
 * credit card.
 */
export const clubs = {
  withOrder,
  atOnce: club(12, 8, 'Green Basket Family', {
    promotionSentence: 'For households of three and more',
    // Other languages show the app's own text.
    joinClub: { 1: 'הצטרפות למשפחה' },
    banners: picture('breakfast'),
  }),
  byCard: club(
    13,
    11,
    'Teachers’ Club',
    { promotionSentence: 'Teachers have a card already', banners: picture('coffee') },
    { isLookupOnly: true },
  ),
  atProvider: club(14, 4, 'Club 365', {
    promotionSentence: 'Every day of the year, in forty shops',
    url: { registrationUrl: '/club-365/' },
    text: { registrationCompletedSuccessfully: 'Welcome to Club 365' },
    banners: picture('dinner'),
  }),
  byCreditCard: club(
    15,
    7,
    'Basket Credit',
    {
      promotionSentence: 'The credit card that knows your groceries',
      text: {
        registerClubText: 'Add your Basket Credit card, and every order gets the prices of the club.',
        loyaltyFormText: 'A Basket Credit card begins with 4557.',
        postActivationLabel: 'Your card is in, and so are you',
      },
      banners: picture('no-waste'),
    },
    { isRegisterOnly: true },
  ),
} as const;

/** Returns the fields of the retailer's configuration for these clubs. The first one is the main club. */
export function withClubs(...names: (keyof typeof clubs)[]) {
  const drivers = names.map(name => clubs[name]);
  return { loyaltyClubDriver: drivers[0], loyaltyClubDrivers: drivers };
}

/**
 * Returns the fields of the retailer's configuration for a single club, which has a long registration form and gives
 * its members a card.
 */
export function clubWithCard() {
  const { loyaltyClubDriver: club } = withClubs('withOrder');
  const driver = { ...club, clientConfig: { ...club.clientConfig, extendedLoyaltyClub: true } };
  return { loyaltyClubDriver: driver, loyaltyClubDrivers: [driver], premiumFeaturesEnabled: [] };
}

const register: LoyaltyField[] = [
  { key: 'FirstName', name: 'First name', type: 'text', required: true, maxLength: 50 },
  { key: 'LastName', name: 'Last name', type: 'text', required: true, maxLength: 50 },
  { key: 'Email', name: 'Email', type: 'email', required: true },
  { key: 'BirthDate', name: 'Birth Date', type: 'date' },
  { key: 'Gender', name: 'Gender', options: ['male', 'female'] },
];

/** Returns the fields of two forms: one to connect a card, and one to register. `id` is that of the club's driver. */
export const fieldsOf = (id: number): { lookup: LoyaltyField[]; register: LoyaltyField[] } => ({
  lookup: [{ key: 'customerId', name: 'Member number', type: 'tel', required: true, maxLength: 11 }],
  register: id === clubs.byCreditCard.id ? [] : register,
});

/** The employee discount cards, by the personal ids of the employees. */
export const employees: Partial<Record<string, { cardId: number; name: string }>> = {
  '012345674': { cardId: 3301, name: 'Dana Levi' },
};
