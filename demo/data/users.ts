import type { UserSettings } from '../../src/app/account/types.ts';
import { CLUB } from './loyalty.ts';

export interface Shopper extends UserSettings {
  id: number;
  email: string;
  password: string;
  /** Whether the account is from the retailer's former shop, and the shopper hasn't set a new password yet. */
  isOfFormerShop?: boolean;
  /** Whether the shopper has requested the deletion of the account. */
  isBeingDeleted?: boolean;
  /** Why the shopper can't log in. */
  barred?: 'locked' | 'unverified';
}

/** Members of the club without an account in the shop. */
export const clubMembers = [
  {
    firstName: 'Rivka',
    lastName: 'Mizrahi',
    email: 'rivka@greenbasket.example',
    phoneNum: '0505550109',
    birthDate: '1961-09-03',
    personalId: '012345678',
    houseNum: '7',
    city: 'Haifa',
    street: 'Hillel St',
  },
];

const address = (
  street: string,
  houseNumber: string | number,
  city: string,
  zipCode: string,
  lat: number,
  lng: number,
) => ({
  text1: `${street} ${houseNumber}`,
  text2: '',
  street,
  houseNumber,
  city,
  zipCode,
  country: 'Israel',
  countryCode: 'IL',
  lat,
  lng,
});

const common = {
  password: 'basket123',
  allowSendPromotions: false,
  policyApprovalTime: '2025-01-01T08:00:00.000Z',
  verificationStatusId: 3,
  isSeniorCitizen: false,
  isCreditCustomer: false,
  points: 0,
  eligiblePromotions: [],
  organization: null,
  loyaltyClubs: [],
  creditCards: [],
  ebtCards: [],
  paypalAccounts: [],
} as const;

/**
 * The sample shoppers, who all have the same password. One buys for their home, one for an office, and one for an
 * office that is closed. One has stored cards, one is in the club, and one is from the retailer's former shop. Of the
 * last four, two can't log in, and two share a phone number.
 */
export const shoppers = (): Shopper[] =>
  [
    {
      ...common,
      id: 501,
      email: 'dana@greenbasket.example',
      firstName: 'Dana',
      lastName: 'Levi',
      dateOfBirth: '1988-04-12T00:00:00.000Z',
      gender: 2,
      areaId: 101,
      areaName: 'Tel Aviv',
      phones: [{ typeVal: 3, phoneNumber: '0505550101', countryCode: '972' }],
      addresses: [
        { ...address('Bograshov St', 14, 'Tel Aviv', '6357107', 32.0772, 34.7692), text2: 'Floor 2, apartment 5' },
      ],
    },
    {
      ...common,
      id: 502,
      email: 'office@orangestudio.example',
      firstName: 'Noam',
      lastName: 'Shapira',
      areaId: 102,
      areaName: 'Ramat Gan',
      organization: {
        id: 70,
        name: 'Orange Studio',
        isActive: true,
        organizationType: 2,
        roleId: 2,
        branches: [{ id: 1 }],
      },
      isCreditCustomer: true,
      creditCustomerRemainingSum: 1840.5,
      phones: [{ typeVal: 2, phoneNumber: '035550102', countryCode: '972' }],
      addresses: [address('Bialik St', '76', 'Ramat Gan', '5252007', 32.0833, 34.8139)],
    },
    {
      ...common,
      id: 510,
      email: 'former@bluestudio.example',
      firstName: 'Gil',
      lastName: 'Stern',
      organization: {
        id: 71,
        name: 'Blue Studio',
        isActive: false,
        organizationType: 2,
        roleId: 2,
        branches: [{ id: 1 }],
      },
      phones: [{ typeVal: 2, phoneNumber: '035550110', countryCode: '972' }],
      addresses: [],
    },
    {
      ...common,
      id: 503,
      email: 'yael@greenbasket.example',
      firstName: 'Yael',
      lastName: 'Ben Ami',
      isSeniorCitizen: true,
      areaId: 201,
      areaName: 'Haifa',
      phones: [{ typeVal: 3, phoneNumber: '0505550103', countryCode: '972' }],
      addresses: [{ ...address('Moriah Ave', 88, 'Haifa', '3461600', 32.7971, 34.9871), floor: 3 }],
      creditCards: [
        { id: 31, lastFourDigits: '4242', isActive: true, isDefault: true, cardType: 0 },
        { id: 32, lastFourDigits: '1881', isActive: true, isDefault: false, cardType: 0 },
      ],
      paypalAccounts: [{ id: 41, email: 'yael@greenbasket.example', billingAgreement: 'B-41' }],
    },
    {
      ...common,
      id: 504,
      email: 'maya@greenbasket.example',
      firstName: 'Maya',
      lastName: 'Cohen',
      areaId: 101,
      areaName: 'Tel Aviv',
      phones: [{ typeVal: 3, phoneNumber: '0505550104', countryCode: '972' }],
      addresses: [address('Nordau Blvd', '31', 'Tel Aviv', '6260116', 32.0905, 34.7768)],
      points: 340,
      loyaltyClubCardId: '70010000504',
      loyaltyClubExpiration: '2099-12-31T00:00:00.000Z',
      loyaltyClubs: [
        {
          id: 8801,
          loyaltyClubId: CLUB,
          loyaltyClubDriverId: 3,
          loyaltyCardId: '70010000504',
          loyaltyClubExpiration: '2099-12-31T00:00:00.000Z',
          loyaltyVerificationStatus: 2,
        },
      ],
    },
    {
      ...common,
      id: 505,
      email: 'ruth@greenbasket.example',
      firstName: 'Ruth',
      lastName: 'Amir',
      isOfFormerShop: true,
      phones: [{ typeVal: 3, phoneNumber: '0505550105', countryCode: '972' }],
      addresses: [address('Allenby St', '50', 'Tel Aviv', '6332510', 32.0697, 34.7706)],
    },
    ...(
      [
        ['locked', 'Lior', '0505550107', 'locked'],
        ['unverified', 'Uri', '0505550106', 'unverified'],
        ['tamar', 'Tamar', '0505550108'],
        ['tomer', 'Tomer', '0505550108'],
      ] as const
    ).map(([name, firstName, phoneNumber, barred], index) => ({
      ...common,
      id: 506 + index,
      email: `${name}@greenbasket.example`,
      barred,
      firstName,
      lastName: 'Peretz',
      phones: [{ typeVal: 3, phoneNumber, countryCode: '972' }],
      addresses: [],
    })),
    // Clones each shopper separately. If the list was cloned as a whole, all shoppers would share one list of stored
    // cards.
  ].map(shopper => structuredClone<unknown>(shopper) as Shopper);

/** Responses about the links in activation emails, by the codes in the links. */
export const activationLinks: Record<string, Record<string, unknown>> = {
  welcome: { isEmailVerifiedInPast: false, isThisUserVerificationTimeLimited: false },
  office: { isEmailVerifiedInPast: true, isThisUserVerificationTimeLimited: true },
  old: { code: 'userActivationCodeExpired', error: 'Activation code expired', email: 'dana@greenbasket.example' },
};

/** People whom the retailer has invited, by the codes in their links. */
export const invitations: Partial<Record<string, { email: string; phone: string }>> = {
  friend: { email: 'friend@greenbasket.example', phone: '0505550199' },
};
