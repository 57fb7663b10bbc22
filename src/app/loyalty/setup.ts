import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { fetchPart } from '../frame/fetch-part';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import { ClubEntry } from './club-entry';

declare module '../frame/events' {
  interface AppEvents {
    /** The shopper has filled in the form of a loyalty club, and is now a member or has the membership in the cart. */
    loyaltyLogin: void;
    /** The app has finished reloading the shopper's account and the retailer's data after `loyaltyLogin`. */
    loyaltyLoginActionsFinished: void;
  }
}

/** Updates the shopper's memberships after a login, and shows what coupons in the cart still require. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(() => {
    const injector = inject(Injector);
    const syncMembership = async (force?: boolean) => {
      // The next request for the account has to contain this. Other code may send that request before the part below
      // has loaded.
      user.refreshObligo = true;
      const { MembershipSync } = await fetchPart(() => import('./membership-sync'));
      await injector.get(MembershipSync).syncLoyaltyMembership(force);
    };
    const [club, config, events, user] = [inject(ClubEntry), inject(Config), inject(Events), inject(User)];
    // At this point, the retailer is only known if the page contains its data. Otherwise, the memberships aren't
    // updated before the next login.
    if (config.retailer) quietly(syncMembership());
    // If a shopper has lost a membership while they were paying, and the page has reloaded since, leads them to the
    // club's screen now.
    void inject(Destination)
      .nextArrival()
      .then(() => club.leadToClubAfterLoss());
    events.on('login', () => void quietly(syncMembership(true)));
    events.on('loyaltyLogin', async () => {
      await Promise.allSettled([user.getUserSettings(true), user.getRetailerData(true)]);
      events.emit('loyaltyLoginActionsFinished');
    });
    events.on('cart.update.complete', async sent => {
      if (!Object.keys(injector.get(Cart).specialReminders.onCoupons ?? {}).length) return;
      const { CouponFollowUp } = await fetchPart(() => import('./coupon-follow-up'));
      void injector.get(CouponFollowUp).showIncompleteCoupons(Object.keys(sent));
    });
  }),
];
