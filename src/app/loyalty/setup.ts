import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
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
  }),
];
