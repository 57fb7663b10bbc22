import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { Cart } from '../cart/cart';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(() => {
    const injector = inject(Injector);
    const sync = async (force?: boolean) => {
      const { MembershipSync } = await import('./membership-sync');
      await injector.get(MembershipSync).syncLoyaltyMembership(force);
    };
    // A retailer that comes with the page is there already.
    if (inject(Config).retailer) sync().catch(() => undefined);
    inject(Events).on('login', () => void sync(true).catch(() => undefined));
    inject(Events).on('cart.update.complete', async sent => {
      if (!Object.keys(injector.get(Cart).specialReminders.onCoupons ?? {}).length) return;
      const { CouponFollowUp } = await import('./coupon-follow-up');
      void injector.get(CouponFollowUp).show(Object.keys(sent));
    });
  }),
];
