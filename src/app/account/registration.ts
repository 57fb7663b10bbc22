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

/** What a registration form holds; a retailer may ask for more. */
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
  /** The shopper's cart is this one from now on. */
  cartId?: number;
}

/** Opens an account, and logs the new shopper in. */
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

  /** The shopper with that address, if it is known, has proved to be invited, until the tab is closed. */
  invite(externalUserCode: string, email: string): void {
    inTab.setItem('invitedUser', JSON.stringify({ externalUserCode, email }));
  }

  /**
   * Answers whether it worked; failures are shown. `welcome` comes before the app starts anew for who is in the club at
   * once, and so does the cart.
   */
  async register(user: NewUser, welcome: () => Promise<void>): Promise<boolean> {
    const reload = this.session.putOffReload();
    let merging: Promise<unknown> | undefined;
    try {
      const { cartId } = await this.open(user);
      if (cartId) merging = quietly(this.cart.replaceCart(cartId, true));
      await welcome();
      return true;
    } catch (failure) {
      this.countFailure(user.email, failure);
      return false;
    } finally {
      await merging;
      reload();
    }
  }

  private async open(user: NewUser): Promise<RegistrationAnswer> {
    const { email, firstName, lastName, allowSendPromotions } = user;
    this.dataLayer.click('Register to site');
    this.session.emailForReActivation = email;
    const data = {
      ...user,
      invitePromotion: invitePromotion(),
      externalUserCode: this.externalUserCodeOf(email),
      cartId: this.cart.serverCartId,
      recaptchaHash: this.captcha.getLastCaptchaVerifyHash(),
    };
    const create = () =>
      this.api.request<RegistrationAnswer>({ method: 'POST', url: 'retailers/:rid/users', data }, { hideError: true });
    const answer = await this.firstLogin.after(create, user);
    // Either invitation was for this shopper, not for who registers next.
    inTab.removeItem('invitedUser');
    for (const key of INVITATION_KEYS) onDevice.removeItem(key);
    this.dataLayer.click('Register successful');
    const id = answer?.userId ?? this.session.getUserLoginData()!.uid;
    this.events.emit('customerRegistration', { id, firstName, lastName, email, allowSendPromotions });
    onDevice.setItem(JUST_REGISTERED_KEY, 'true');
    this.dataLayer.push(EVENTS.SIGN_UP);
    return answer ?? { userId: id };
  }

  /**
   * Somebody else may register on the same device. The form to which the invitation has led is for who was invited, also
   * with another address than the retailer knew.
   */
  private externalUserCodeOf(typed: string): string | undefined {
    const invited = tryParseJson<{ externalUserCode?: string; email?: string }>(inTab.getItem('invitedUser'), {});
    const asked = queryOf(this.location.path()).get('registrationEmail') ?? '';
    const isInvited = [typed, asked].some(email => email.toLowerCase() === invited.email?.toLowerCase());
    return isInvited ? invited.externalUserCode : undefined;
  }

  /** Records that it failed, and why in the back end's words: what was sent stays out of it. */
  private countFailure(email: string, failure: unknown): void {
    this.captcha.renew();
    // Who is in has an account, whatever failed afterwards.
    if (this.session.getUserLoginData()) return;
    const { response, statusCode } = (failure ?? {}) as Partial<RequestError>;
    const error = response?.error ?? response?.code ?? statusCode;
    this.dataLayer.push(EVENTS.ERROR_SIGN_UP, { data: { email, error } });
  }
}

const INVITATION_KEYS = ['inviteId', 'promotionId'] as const;

/** What brought the shopper, where that was another's invitation. */
function invitePromotion(): { inviteId: number; promotionId: number } | undefined {
  const [inviteId, promotionId] = INVITATION_KEYS.map(key => Number(onDevice.getItem(key)));
  return inviteId && promotionId ? { inviteId, promotionId } : undefined;
}
