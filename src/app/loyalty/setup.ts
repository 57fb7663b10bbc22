import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { fetchPart } from '../frame/fetch-part';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import { Loyalty } from './loyalty';

declare module '../frame/events' {
  interface AppEvents {
    /** The shopper joined or left a loyalty club. */
    loyaltyLogin: void;
    /** What is known of the shopper and the retailer has been read again since. */
    loyaltyLoginActionsFinished: void;
  }
}

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(() => {
    const injector = inject(Injector);
    const sync = async (force?: boolean) => {
      const { MembershipSync } = await fetchPart(() => import('./membership-sync'));
      await injector.get(MembershipSync).syncLoyaltyMembership(force);
    };
    const [config, events, loyalty, user] = [inject(Config), inject(Events), inject(Loyalty), inject(User)];
    // A retailer that comes with the page is there already.
    if (config.retailer) quietly(sync());
    // The app may have loaded anew while somebody was paying who is to be led to the club after that.
    void inject(Destination)
      .arrival()
      .then(() => loyalty.followEnd());
    events.on('login', () => void quietly(sync(true)));
    events.on('loyaltyLogin', async () => {
      await Promise.allSettled([user.getUserSettings(true), user.getRetailerData(true)]);
      events.emit('loyaltyLoginActionsFinished');
    });
    events.on('cart.update.complete', async sent => {
      if (!Object.keys(injector.get(Cart).specialReminders.onCoupons ?? {}).length) return;
      const { CouponFollowUp } = await fetchPart(() => import('./coupon-follow-up'));
      void injector.get(CouponFollowUp).show(Object.keys(sent));
    });
  }),
];
