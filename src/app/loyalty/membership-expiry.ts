import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import type { UserLoyaltyClub, UserSettings } from '../account/types';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { CART_LINE_TYPES } from '../cart/enums';
import { lineKey } from '../cart/line';
import { Loading } from '../frame/api/loading';
import { Retailer } from '../frame/config/retailer';
import { MDesign } from '../frame/dialogs/m-design';
import { STATE_NAMES } from '../frame/enums';
import { translate } from '../frame/filters/translate';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import { hasMembershipInCart } from './joining';
import { Loyalty } from './loyalty';
import type { ExpiryAnswer } from './membership-expired';
import type { LoyaltyDriver } from './types';

/** Asks shoppers with an expired membership to renew it or to end it before they pay. */
@Injectable({ providedIn: 'root' })
export class MembershipExpiry {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly loading = inject(Loading);
  private readonly loyalty = inject(Loyalty);
  private readonly retailer = inject(Retailer);
  private readonly state = inject(StateService);
  private readonly user = inject(User);

  /**
   * Asks the shopper what to do about expired memberships. Rejects if the checkout must not open. For example, if the
   * shopper has ended a membership, the club's discounts no longer apply, so they first have to see the new prices.
   */
  async validateLoyaltyExpirationDate(): Promise<void> {
    const [known, { loyaltyClubDrivers = [] }] = await Promise.all([
      this.user.getUserSettings(),
      this.retailer.getRetailerSettings(),
    ]);
    // The membership may have been renewed on another device since the account was loaded.
    if (known.loyaltyClubs?.some(hasExpired)) await this.user.refresh();
    const userData = await this.user.getUserSettings();
    for (const userLoyalty of [...(userData.loyaltyClubs ?? [])]) {
      const driver = loyaltyClubDrivers.find(
        ({ loyaltyClubDriverId }) => loyaltyClubDriverId === userLoyalty.loyaltyClubDriverId,
      );
      const mayAsk = hasExpired(userLoyalty) && !driver?.clientConfig?.extendedLoyaltyClub;
      // Doesn't ask if the retailer no longer has this club, or if the cart already contains the renewal.
      if (driver && mayAsk && !this.isRenewalInCart(driver)) {
        // Hides the loading indicator of the checkout while the dialog is open.
        const path = this.loading.counter(null, -1);
        await this.askAndHandleExpired(userData, userLoyalty, driver).finally(() =>
          this.loading.counter(null, 1, { path }),
        );
      }
    }
  }

  /** Whether the cart contains a renewal of the membership in this provider's club. */
  isRenewalInCart({ clientConfig }: LoyaltyDriver): boolean {
    const id = clientConfig?.product?.renewRetailerProductId;
    return !!id && lineKey(id) in this.cart.lines;
  }

  /**
   * Reloads the account, and returns whether the membership has been renewed meanwhile, for example on another device.
   */
  private async reloadAndCheckRenewal({ id, loyaltyClubExpiration: before }: UserLoyaltyClub): Promise<boolean> {
    await this.user.refresh();
    const { loyaltyClubs } = await this.user.getUserSettings();
    return !!loyaltyClubs?.some(now => now.id === id && now.loyaltyClubExpiration !== before && !hasExpired(now));
  }

  private async askAndHandleExpired(
    userData: UserSettings,
    userLoyalty: UserLoyaltyClub,
    driver: LoyaltyDriver,
  ): Promise<void> {
    const load = () => import('./membership-expired').then(m => m.MembershipExpired);
    const answer = await this.design
      .dialog<unknown, ExpiryAnswer>({ load, inputs: { userData, userLoyalty, driver } })
      .catch(async reason => {
        // The shopper stays on the current screen. If they have opened the checkout by its URL, there is no screen yet,
        // or only the home screen as a placeholder. In these cases, opens the cart.
        const { name } = this.state.current;
        if (!name) await this.state.go('app.cart', {}, { location: 'replace' });
        else if (name === STATE_NAMES.HOME && this.destination.wantedScreen) await this.state.go('app.cart');
        throw reason;
      });
    if (answer === 'renew') {
      if (driver.clientConfig?.product?.renewRetailerProductId) return this.addRenewalToCart(userLoyalty, driver);
      // The shop sells no renewals, so the shopper has to join again. The new membership may already be in the cart.
      if (hasMembershipInCart(this.cart)) return;
      await quietly(this.state.go('app.loyaltyClub'));
      throw true;
    }
    if (answer !== 'findCustomer' && answer !== 'deleteLoyalty') return;
    if (await this.reloadAndCheckRenewal(userLoyalty)) return;
    await this.loyalty.deleteMembership(userLoyalty.id);
    // First opens the club's screen, because loading the account may reload the app. (The app reloads if the account no
    // longer has the loyalty card.) The club's screen is then open after the reload, too.
    if (answer === 'findCustomer') await quietly(this.state.go('app.loyaltyClub', { showLookupForm: true }));
    await this.user.getUserSettings(true);
    // Updates the prices, because the club's discounts no longer apply.
    for (const line of Object.values(this.cart.lines)) this.cart.quantityChanged(line);
    throw true;
  }

  /**
   * Adds a renewal of the membership to the cart. Does nothing if the retailer sells none, or if the membership has
   * been renewed on another device.
   */
  async addRenewalToCart(membership: UserLoyaltyClub, driver: LoyaltyDriver): Promise<void> {
    const id = driver.clientConfig?.product?.renewRetailerProductId;
    if (!id || (await this.reloadAndCheckRenewal(membership))) return;
    const renewData = { customerId: membership.loyaltyCardId, retailerLoyaltyClubDriverId: driver.id };
    await this.cart.addLine({
      product: { id },
      quantity: 1,
      type: CART_LINE_TYPES.REGISTER_LOYALTY,
      metaData: JSON.stringify({ club: membership.loyaltyClubId, renewData }),
    });
    const texts = [
      'Your membership has been renewed successfully',
      'You can enjoy from the club benefits in this order',
    ];
    await this.design.alert(texts.map(text => `${translate(text)}.`).join('\n'));
    await this.user.getUserSettings(true);
  }
}

export const hasExpired = ({ loyaltyClubExpiration: end }: UserLoyaltyClub): boolean =>
  !!end && Date.parse(end) < Date.now();
