import { Injectable, Injector, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { fullName } from '../../account/full-name';
import { Session } from '../../account/session';
import type { UserSettings } from '../../account/types';
import { User } from '../../account/user';
import { DataLayer } from '../../analytics/data-layer';
import { Cart } from '../../cart/cart';
import { CART_LINE_TYPES } from '../../cart/enums';
import { lineKey } from '../../cart/line';
import { Api } from '../../frame/api/api';
import type { ApiOptions, RequestError } from '../../frame/api/types';
import { outageText } from '../../frame/api/outage';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { translate } from '../../frame/filters/translate';
import { loadWithRetries } from '../../frame/later';
import { quietly } from '../../frame/quietly';
import { succeeds } from '../../frame/succeeds';
import { LOYALTY_CLUB_DRIVERS, LoyaltyClubDriver } from '../enums';
import { hasExpired } from '../membership-expiry';
import type { LoyaltyDriver } from '../types';
import type { LoyaltyValues } from './club-fields/club-fields';

declare module '../../frame/events' {
  interface AppEvents {
    /**
     * The shopper has joined a club on its provider's page, or put a membership into the cart. The payload is the
     * shopper's id.
     */
    loyaltyClubRegistration: number;
  }
}

/**
 * Registers shoppers with a loyalty club, or connects their existing card. How that works depends on the club's
 * provider. Failures are shown here, so the caller needn't do that.
 */
@Injectable({ providedIn: 'root' })
export class MembershipConnection {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly dataLayer = inject(DataLayer);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly user = inject(User);

  /**
   * Whether the shopper has a valid card of this club. Reloads the account, because they may have joined on another
   * device.
   */
  async reloadAndCheckMember(driver: LoyaltyDriver): Promise<boolean> {
    await this.user.refresh();
    return isMember(this.user.settings, driver);
  }

  /**
   * Asks the shopper to add the club's credit card, which makes them a member. The page for the card accepts other
   * cards, too, so tells the shopper if the new card isn't one of the club.
   */
  async addClubCreditCard(driver: LoyaltyDriver): Promise<void> {
    const { text } = driver.clientConfig ?? {};
    const { PaymentsService } = await loadWithRetries(() => import('../../payments/payments-service'));
    await this.holdBackReloadDuring(async () => {
      const known = new Set((await this.user.getUserSettings(true)).creditCards?.map(({ id }) => id));
      await this.injector.get(PaymentsService).addCreditCard({ isLoyalty: true, club: driver.clientConfig });
      const settings = await this.user.getUserSettings(true);
      const added = settings.creditCards?.filter(({ id }) => !known.has(id)) ?? [];
      if (!added.length) return;
      const hasJoined = added.some(({ isLoyalty }) => isLoyalty) || isMember(settings, driver);
      const welcome = text?.postActivationLabel || 'You can now enjoy the club specials';
      await this.design.alert(hasJoined ? welcome : { content: NOT_REGISTERED });
    });
  }

  /**
   * Searches for the shopper among the club's members, and connects their card. Returns whether they want to see the
   * list of clubs next.
   */
  async connectCardAndWelcome(
    driver: LoyaltyDriver,
    values: LoyaltyValues,
    recaptchaHash: string | null,
  ): Promise<boolean> {
    await this.api.request({
      method: 'PUT',
      url: '/retailers/:rid/users/:uid/loyalty',
      params: { branchId: this.chosen.branch?.id, recaptchaHash },
      data: { ...values, retailerLoyaltyClubDriverId: driver.id },
    });
    return this.welcomeAndLeave({
      title: translate('after_register_title', '!'),
      content: 'You can now enjoy the club specials',
      ok: 'to_home_page',
      cancel: 'BACK TO LOYALTY CLUBS',
    });
  }

  /**
   * Registers the shopper with the club. Returns whether they want to see the list of clubs next. Rejects after a
   * failure, of which the shopper has already been told.
   */
  async register(driver: LoyaltyDriver, values: LoyaltyValues, isValid: boolean): Promise<boolean> {
    this.dataLayer.recordButtonClick('Register club membership');
    const { url, product } = driver.clientConfig ?? {};
    if (url?.registrationUrl) {
      await this.registerAtProvider(driver, url.registrationUrl);
      return false;
    }
    if (!isValid) {
      await this.design.alert({ content: NOT_REGISTERED });
      return false;
    }
    const data = { ...values, branchId: this.chosen.branch?.id, retailerLoyaltyClubDriverId: driver.id };
    try {
      if (!product?.registerRetailerProductId) return await this.registerNow(data);
      await this.addToCartAndLeave(data, product.registerRetailerProductId);
    } catch (failure) {
      await this.design.alert(failureText(failure));
      throw failure;
    }
    return false;
  }

  /**
   * Confirms the membership at the back end, if the provider requires that. Returns the reloaded account of the
   * shopper.
   */
  async confirmAndReloadUser(driverType?: LoyaltyClubDriver, apiOptions?: ApiOptions): Promise<UserSettings> {
    if (driverType === LOYALTY_CLUB_DRIVERS.CLUB_365) {
      await this.cart.createCart();
      const data = { actionType: 1, cartId: this.cart.serverCartId };
      await this.api.request({ method: 'POST', url: '/v2/retailers/:rid/users/:uid/loyalty', data }, apiOptions);
    }
    return this.user.getUserSettings(true, apiOptions);
  }

  private async registerAtProvider({ loyaltyClubDriverId, clientConfig }: LoyaltyDriver, page: string): Promise<void> {
    const load = () => import('./registration-frame').then(m => m.RegistrationFrame);
    const inputs = { url: `${page}${this.session.getUserLoginData()?.uid}` };
    const isClosed = await succeeds(this.design.dialog({ load, inputs, clickOutsideToClose: false }));
    if (!isClosed) return;
    await this.holdBackReloadDuring(async () => {
      const { id, loyaltyClubs } = await this.confirmAndReloadUser(loyaltyClubDriverId);
      const membership = loyaltyClubs?.find(each => each.loyaltyClubDriverId === loyaltyClubDriverId);
      if (!membership?.loyaltyVerificationStatus) return;
      this.events.emit('loyaltyClubRegistration', id!);
      const { registrationCompletedSuccessfully } = clientConfig?.text ?? {};
      await this.design.alert(registrationCompletedSuccessfully || 'Congradulations for joining the customers club');
    });
  }

  /** Adds the membership to the cart. It begins when the shopper places the order. */
  private async addToCartAndLeave(registerData: object, id: number): Promise<void> {
    const { uid } = this.session.getUserLoginData()!;
    const params = { isDefault: true, start: 0, max: 1, orderBy: 'Id' };
    const { clubs = [] } = await this.api.request<{ clubs?: { id: number }[] }>(
      { url: '/v2/retailers/:rid/loyalty', params },
      { hideError: true },
    );
    // The shopper has logged out meanwhile. The next one must not pay for their membership.
    if (this.session.getUserLoginData()?.uid !== uid) return;
    if (!clubs.length) throw new Error('No default loyalty club found');
    // If the membership is already in the cart, the shopper has changed their data, and the new line replaces the old
    // one.
    const before = this.cart.lines[lineKey(id)];
    if (before) void this.cart.removeLines([before], true);
    const metaData = JSON.stringify({ club: clubs[0].id, registerData });
    const line = { product: { id }, quantity: 1, type: CART_LINE_TYPES.REGISTER_LOYALTY, metaData };
    await this.cart.addLine(line, undefined, { source: 'Loyalty Club' });
    this.events.emit('loyaltyClubRegistration', uid);
    await this.design.alert('Congradulations for joining the customers club');
    await this.leaveScreenAndReloadUser(true);
  }

  private async registerNow(registerData: object): Promise<boolean> {
    await this.cart.createCart();
    const { loyaltyId } = await this.api.request<{ loyaltyId?: string | number }>(
      {
        method: 'POST',
        url: '/retailers/:rid/users/:uid/loyalty',
        data: { registerData, cartId: this.cart.serverCartId },
      },
      { hideError: true },
    );
    if (!loyaltyId) throw new Error('Failed to register to loyalty club');
    return this.welcomeAndLeave({
      title: fullName(this.user.settings) + translate('!'),
      content: [
        'Congradulations for joining the customers club',
        `${translate('Your club member number', ':')} ${loyaltyId}`,
      ],
      cancel: 'View club member details',
    });
  }

  /**
   * Shows a message to the new member, and opens the home screen if they choose that. Returns whether they have chosen
   * the list of clubs instead.
   */
  private async welcomeAndLeave(message: Parameters<MDesign['askYesOrNo']>[0]): Promise<boolean> {
    const isGoingHome = await this.design.askYesOrNo(message);
    await this.leaveScreenAndReloadUser(!!isGoingHome);
    return isGoingHome === false;
  }

  /** Emits `loyaltyLogin` last, because that reloads the account, and a new card in the account reloads the app. */
  private async leaveScreenAndReloadUser(isGoingHome: boolean): Promise<void> {
    if (isGoingHome) await quietly(this.state.go('app.home'));
    this.events.emit('loyaltyLogin');
  }

  private async holdBackReloadDuring(work: () => Promise<void>): Promise<void> {
    const reload = this.session.holdBackReload();
    await work().finally(reload);
    // If the app isn't about to reload, loads the cart again, because a second club card may have changed the prices.
    if (!this.session.isReloading) quietly(this.cart.init());
  }
}

const NOT_REGISTERED = [
  'We are not able to register your membership club account',
  'Please make sure your details are correct or try again later',
];

const isMember = ({ loyaltyClubs = [] }: UserSettings, { loyaltyClubDriverId: type }: LoyaltyDriver): boolean =>
  loyaltyClubs.some(each => each.loyaltyClubDriverId === type && !!each.loyaltyCardId && !hasExpired(each));

/** Returns the reason why the registration has failed: the message in the response, if there is one. */
function failureText(failure: unknown): string {
  const { response, statusCode } = failure as Partial<RequestError>;
  const [first] = (Array.isArray(response?.errors) ? response.errors : []) as { message?: string }[];
  if (first) return `Loyalty register failed : ${first.message ?? ''}`;
  if (response?.error) return response.error;
  return statusCode === undefined && failure instanceof Error ? failure.message : outageText(statusCode);
}
