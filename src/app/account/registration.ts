import { Location } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { DataLayer } from '../analytics/data-layer';
import { EVENTS } from '../analytics/enums';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import type { RequestError } from '../frame/api/types';
import { queryOf } from '../frame/config/start-address';
import { Events } from '../frame/events';
import { tryParseJson } from '../frame/json';
import { inTab, onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { QvCaptcha } from './captcha/qv-captcha';
import { JUST_REGISTERED_KEY } from './enums';
import { FirstLogin } from './first-login';
import { Session } from './session';

declare module '../frame/events' {
  interface AppEvents {
    customerRegistration: {
      id: number;
      firstName?: string;
      lastName?: string;
      email: string;
      allowSendPromotions?: boolean;
    };
  }
}

/** The values of a registration form. Retailers may ask for further ones. */
export interface NewUser {
  email: string;
  password: string;
  confirmPassword?: string;
  firstName?: string;
  lastName?: string;
  phoneNumber?: string;
  allowSendPromotions?: boolean;
  policyApproval?: boolean;
  [field: string]: unknown;
}

interface RegistrationAnswer {
  userId: number;
  /** Id of the cart that the shopper uses from now on. */
  cartId?: number;
}

/** Creates an account, and logs the new shopper in. */
@Injectable({ providedIn: 'root' })
export class Registration {
  private readonly api = inject(Api);
  private readonly captcha = inject(QvCaptcha);
  private readonly cart = inject(Cart);
  private readonly dataLayer = inject(DataLayer);
  private readonly events = inject(Events);
  private readonly firstLogin = inject(FirstLogin);
  private readonly location = inject(Location);
  private readonly session = inject(Session);

  /**
   * Stores a verified invitation in this tab, for the registration. `email` is empty if the retailer doesn't know the
   * shopper's e-mail address.
   */
  storeInvitation(externalUserCode: string, email: string): void {
    inTab.setItem('invitedUser', JSON.stringify({ externalUserCode, email }));
  }

  /**
   * Creates the account, logs in, and calls `welcome`. Returns false if one of these steps fails. If the new account
   * has a loyalty card, the login normally reloads the app at once. Here, the reload waits until `welcome` has ended,
   * and the cart's lines have been moved to the new account's cart.
   */
  async register(user: NewUser, welcome: () => Promise<void>): Promise<boolean> {
    const reload = this.session.holdBackReload();
    let merging: Promise<unknown> | undefined;
    try {
      const { cartId } = await this.createAccountAndLogIn(user);
      if (cartId) merging = quietly(this.cart.replaceCart(cartId, true));
      await welcome();
      return true;
    } catch (failure) {
      this.reportAndResetCaptchas(user.email, failure);
      return false;
    } finally {
      await merging;
      reload();
    }
  }

  private async createAccountAndLogIn(user: NewUser): Promise<RegistrationAnswer> {
    const { email, firstName, lastName, allowSendPromotions } = user;
    this.dataLayer.recordButtonClick('Register to site');
    this.session.emailForReActivation = email;
    const data = {
      ...user,
      invitePromotion: invitePromotion(),
      externalUserCode: this.findInvitationCode(email),
      cartId: this.cart.serverCartId,
      recaptchaHash: this.captcha.getLastCaptchaVerifyHash(),
    };
    const create = () =>
      this.api.request<RegistrationAnswer>({ method: 'POST', url: 'retailers/:rid/users', data }, { hideError: true });
    const answer = await this.firstLogin.runAndLogIn(create, user);
    // Removes the stored invitations, which the retailer or another shopper has sent. They aren't meant for the next
    // shopper who registers on this device.
    inTab.removeItem('invitedUser');
    for (const key of INVITATION_KEYS) onDevice.removeItem(key);
    this.dataLayer.recordButtonClick('Register successful');
    const id = answer?.userId ?? this.session.getUserLoginData()!.uid;
    this.events.emit('customerRegistration', { id, firstName, lastName, email, allowSendPromotions });
    onDevice.setItem(JUST_REGISTERED_KEY, 'true');
    this.dataLayer.push(EVENTS.SIGN_UP);
    return answer ?? { userId: id };
  }

  /**
   * Returns the code of the stored invitation if it is meant for the shopper who is registering: they have typed the
   * invited e-mail address, the form was opened for that address, or neither the invitation nor the form's URL has one.
   */
  private findInvitationCode(typed: string): string | undefined {
    const invited = tryParseJson<{ externalUserCode?: string; email?: string }>(inTab.getItem('invitedUser'), {});
    const asked = queryOf(this.location.path()).get('registrationEmail') ?? '';
    const isInvited = [typed, asked].some(email => email.toLowerCase() === invited.email?.toLowerCase());
    return isInvited ? invited.externalUserCode : undefined;
  }

  private reportAndResetCaptchas(email: string, failure: unknown): void {
    this.captcha.resetCaptchas();
    // Counts as a failed registration only if the shopper isn't logged in. Otherwise, a later step has failed.
    if (this.session.getUserLoginData()) return;
    const { response, statusCode } = (failure ?? {}) as Partial<RequestError>;
    const error = response?.error ?? response?.code ?? statusCode;
    this.dataLayer.push(EVENTS.ERROR_SIGN_UP, { data: { email, error } });
  }
}

const INVITATION_KEYS = ['inviteId', 'promotionId'] as const;

/** Returns the stored invitation from another shopper, if there is one. */
function invitePromotion(): { inviteId: number; promotionId: number } | undefined {
  const [inviteId, promotionId] = INVITATION_KEYS.map(key => Number(onDevice.getItem(key)));
  return inviteId && promotionId ? { inviteId, promotionId } : undefined;
}
