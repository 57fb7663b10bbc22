/* eslint-disable @typescript-eslint/no-unused-vars */
import { Injectable } from '@angular/core';
import { DeliveryArea } from '../areas/types';
import { LoginWithOtpOption } from './enums';
import {
  NewLoginData,
  NewTicketComment,
  ReplacementSuggestion,
  SessionResponse,
  Ticket,
  UserLoginData,
  UserSettings,
} from './types';

declare module '../frame/events' {
  interface AppEvents {
    login: void;
    logout: void;
  }
}

const coming = (): never => {
  throw new Error('not there yet');
};

/** Who is logged in, and the shopper's record. */
@Injectable({ providedIn: 'root' })
export class User {
  /** The shopper's record as last read: one object for good, filled and emptied in place. */
  readonly settings: UserSettings = {};

  /** Nothing for a guest. */
  getUserLoginData(): UserLoginData | undefined {
    return undefined;
  }

  /** Nothing as `data` clears the login. `isLogin` marks a new login, of which every listener hears. */
  setUserLoginData(data?: NewLoginData, isLogin = false): void {
    coming();
  }

  /** Shows its own failures. */
  login(username: string, password: string, recaptchaHash?: string | null): Promise<SessionResponse> {
    return coming();
  }

  /** For sign-on links, and for one-time codes, which come as `token`. */
  loginWithToken(
    userId: number | undefined,
    token: string,
    otpCredentials?: string,
    otpType?: LoginWithOtpOption,
    recaptchaHash?: string | null,
    email?: string,
  ): Promise<SessionResponse> {
    return coming();
  }

  generateOtpCode(otpCredentials: string, typeOfOtp: LoginWithOtpOption, recaptchaHash?: string | null): Promise<void> {
    return coming();
  }

  getTypeOfOTPFromCredentials(credentials: string): LoginWithOtpOption {
    return coming();
  }

  logout(): Promise<void> {
    return coming();
  }

  getAuthorizationToken(): string | undefined {
    return undefined;
  }

  /** Whether the shopper's organisation, if any, may shop there. */
  isOrganizationBranch(branchId: number): boolean {
    return true;
  }

  /** While set, a changed loyalty card doesn't reload the app. */
  setIsTriggerMultiLoyalty(flag: boolean): void {
    coming();
  }

  /** Held until the next login, logout or forced reading. Rejects with "not logged in" for a guest. */
  getUserSettings(force = false): Promise<UserSettings> {
    return coming();
  }

  getData(force = false): Promise<UserSettings> {
    return this.getUserSettings(force);
  }

  isVerified(): boolean {
    return coming();
  }

  /** A reading of its own that changes nothing else. */
  getUserSettingsMultiLoyalty(): Promise<UserSettings> {
    return coming();
  }

  /** Tells the back end the shopper's area; without a user id that of the guest's cart. */
  setUserArea(
    area: DeliveryArea & { branchId?: number } & { branch?: { id: number } },
    userId?: number,
  ): Promise<unknown> {
    return coming();
  }

  updateDeliveryLineAnonymous(area: { id?: number }, deliveryTypeIds: number[]): Promise<unknown> {
    return coming();
  }

  getReplacementSuggestions<P>(
    productIds: number[],
    excludeIds: number[],
  ): Promise<ReplacementSuggestion<P>[] | undefined> {
    return coming();
  }

  updateReplacementSuggestions(selections: ReplacementSuggestion<{ id: number; approved: true }>[]): Promise<unknown> {
    return coming();
  }

  /** Marks the products that are out of stock and have replacements. */
  injectSuggestionsForProducts(
    products: {
      id: number;
      branch?: { isOutOfStock?: boolean };
      showReplacementLabel?: boolean;
      _suggestions?: unknown[];
    }[],
  ): void {
    coming();
  }

  /** The personal order of product lists. */
  getPurchasesSortBoost(): Promise<{ sortType: number; topPriority: string } | undefined> {
    return coming();
  }

  getUserTickets(getLastData?: boolean): Promise<Ticket[]> {
    return coming();
  }

  createUserTicketComment(comment: NewTicketComment): Promise<unknown> {
    return coming();
  }

  uploadTicketAttachment(file?: File): Promise<{ url: { fullUrl: string } } | undefined> {
    return coming();
  }

  resendActivationLink(email: string): Promise<unknown> {
    return coming();
  }

  setNewPassword(
    email: string,
    resetCode: string,
    password: string,
    extra?: Record<string, unknown>,
  ): Promise<unknown> {
    return coming();
  }
}
