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

/** The current login. */
export interface UserLoginData {
  uid: number;
  email?: string;
  token: string;
  /**
   * The organisation's id. A stored login lacks this field and the next three if the organisation's type is
   * `ORGANIZATION_TYPES.SIMPLE`.
   */
  branchKeyOrganization?: number;
  organizationRoleId?: OrganizationsRole;
  organizationTypeId?: OrganizationType;
  /** Ids of the branches where the organisation may shop. */
  organizationBranches?: number[];
  loyaltyClubCardId?: string | number;
}

/** The data from which `Session.setUserLoginData` creates the stored login. */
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

/** The back end's response to a login. */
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
  /** The number without its country and area codes. */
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
  /** Set if the maps service has found the address, or the shopper has marked it with a pin. */
  lat?: number | null;
  lng?: number | null;
  /** The maps service's id for this place. Addresses from a pin have none. */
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
  /** Set if the shopper allows the shop to charge this account again. */
  billingAgreement?: string;
  isDefault?: boolean;
}

/** A membership in a loyalty club. Requests for a membership need its own `id`, not the club's. */
export interface UserLoyaltyClub {
  id: number;
  loyaltyClubId: number;
  /** A value of `LOYALTY_CLUB_DRIVERS`. */
  loyaltyClubDriverId?: LoyaltyClubDriver;
  /** Absent until there is a card. */
  loyaltyCardId?: string;
  loyaltyClubExpiration?: string;
  /** Null if the shopper still has to register, and 1 if they still have to identify with their card. */
  loyaltyVerificationStatus?: number | null;
  /** How many points are redeemed in the current cart. */
  redeemedPointsAmount?: number;
}

/** The shopper's account. Empty for a guest, and until it has been loaded. */
export interface UserSettings {
  id?: number;
  email?: string;
  firstName?: string;
  lastName?: string;
  dateOfBirth?: string | null;
  /** 1 male, 2 female, 3 prefers not to say. */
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
  /** The PayPal account with which the shopper last paid. */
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
