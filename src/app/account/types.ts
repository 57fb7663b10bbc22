import type { ByLanguage } from '../frame/config/settings';
import type { CustomRegistrationTexts } from './login-or-register/custom-text';
import type { PolicyEnforcementMode } from './enums';
import type { LoyaltyClubDriver } from '../loyalty/enums';
import { OrganizationType, OrganizationsRole, PhoneType, UserVerificationStatus } from './enums';

declare module '../frame/config/types' {
  interface RetailerSettings {
    customRegistrationData?: ByLanguage<CustomRegistrationTexts>;
    policyEnforcementModeId?: PolicyEnforcementMode;
  }
}

/** Who is logged in. */
export interface UserLoginData {
  uid: number;
  email?: string;
  token: string;
  /** The organisation's id; with the three below only for an organisation that isn't SIMPLE. */
  branchKeyOrganization?: number;
  organizationRoleId?: OrganizationsRole;
  organizationTypeId?: OrganizationType;
  /** Ids of the branches where the organisation may shop. */
  organizationBranches?: number[];
  loyaltyClubCardId?: string | number;
}

/** What `setUserLoginData` makes the login data from. */
export interface NewLoginData {
  uid?: number;
  email?: string;
  token?: string;
  organizationId?: number;
  organizationTypeId?: OrganizationType;
  organizationRoleId?: OrganizationsRole;
  organizationBranches?: { id: number }[];
  loyaltyClubCardId?: string | number;
}

/** The back end's answer to a login. */
export interface SessionResponse extends Omit<NewLoginData, 'uid'> {
  userId: number;
  isPolicyApproved?: boolean;
}

export interface Organization {
  id: number;
  name?: string;
  isActive?: boolean;
  organizationType: OrganizationType;
  roleId?: OrganizationsRole;
  branches?: { id: number }[];
}

export interface Phone {
  phoneId?: number;
  typeVal: PhoneType;
  phoneNumber?: string;
  countryCode?: string;
  areaCode?: string;
  /** The number without its area code. */
  customPhoneNumber?: string;
  customValidated?: boolean;
}

export interface Address {
  id?: number;
  friendlyName?: string;
  text1?: string;
  text2?: string;
  street?: string;
  houseNumber?: string | number | null;
  entry?: string | null;
  floor?: string | number | null;
  apartment?: string;
  buildingCode?: string;
  city?: string;
  zipCode?: string;
  state?: string;
  country?: string;
  countryCode?: string;
  /** Known of an address that the maps service found or that a pin marks. */
  lat?: number | null;
  lng?: number | null;
  /** Of the maps service; a pin has none. */
  externalPlaceId?: string | null;
}

export interface CreditCard {
  id: number;
  lastFourDigits: string;
  isActive?: boolean;
  isDefault?: boolean;
  isLoyalty?: boolean;
  is3DS?: boolean;
  /** A value of `CREDIT_CARD_TYPES`. */
  cardType?: number;
}

export interface EbtCard {
  id: number;
  lastFourDigits: string;
  balance?: { snap?: number; cash?: number };
}

export interface PaypalAccount {
  id: number;
  email: string;
  payerId?: string;
  /** The shopper lets the shop charge it again. */
  billingAgreement?: string;
  isDefault?: boolean;
}

/** A membership. Paths take its own `id`, never the club's. */
export interface UserLoyaltyClub {
  id: number;
  loyaltyClubId: number;
  /** The type of the driver, not its row's id. */
  loyaltyClubDriverId?: LoyaltyClubDriver;
  /** Absent until there is a card. */
  loyaltyCardId?: string;
  loyaltyClubExpiration?: string;
  /** Nothing until it is verified; 1 while the member has yet to identify with the card. */
  loyaltyVerificationStatus?: number | null;
  /** Of the current cart. */
  redeemedPointsAmount?: number;
}

/** The shopper's record; empty for a guest and before the first reading. */
export interface UserSettings {
  id?: number;
  email?: string;
  firstName?: string;
  lastName?: string;
  dateOfBirth?: string | null;
  /** 1 male, 2 female, 3 other. */
  gender?: number | null;
  allowSendPromotions?: boolean;
  policyApprovalTime?: string | null;
  verificationStatusId?: UserVerificationStatus;
  verificationCodeExpiration?: string;
  isSeniorCitizen?: boolean;
  isNeedJoinClub?: boolean;
  foreignId?: string;
  externalForeignId?: string;
  points?: number;
  purchaseCounter?: number;
  receiptTypeId?: number;
  areaId?: number | null;
  areaName?: string | null;
  isCreditCustomer?: boolean;
  creditCustomerRemainingSum?: number;
  personalMinOrderLimit?: number | null;
  storeCreditAccountNumber?: string;
  loyaltyClubCardId?: string | number | null;
  loyaltyClubExpiration?: string;
  loyaltyVerificationStatus?: number;
  discountClubCardId?: string | number | null;
  eligiblePromotions?: number[];
  organization?: Organization | null;
  loyaltyClubs?: UserLoyaltyClub[];
  phones?: Phone[];
  addresses?: Address[];
  creditCards?: CreditCard[];
  ebtCards?: EbtCard[];
  paypalAccounts?: PaypalAccount[];
  /** With which the shopper paid last. */
  paypalAccount?: PaypalAccount;
}

export interface TicketComment {
  comment: string;
  commentById?: number;
  dbDate?: string;
  attachments?: string[];
}

export interface Ticket {
  id: number;
  subject: string;
  createdDate?: string;
  statusId: number;
  comments: TicketComment[];
}

export interface NewTicketComment {
  ticketId?: number;
  comment: string;
  attachments?: string[];
}
