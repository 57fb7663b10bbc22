import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { Session } from '../account/session';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { RESTORE_AREA } from '../frame/config/config';
import { Events } from '../frame/events';
import { fill } from '../frame/hook';
import { onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { BranchChoice } from './branch-choice';
import { ChosenArea } from './chosen-area';
import { ShopperArea } from './shopper-area';
import { renewTypedPlace } from './typed-place';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  fill(RESTORE_AREA, () => {
    renewTypedPlace(inject(ChosenArea));
    return inject(BranchChoice).restore();
  }),
  provideAppInitializer(() => {
    // What these need isn't made sooner: `Config` begins with the language, of which all have to hear.
    const injector = inject(Injector);
    const events = inject(Events);
    // Who has yet to order has chosen their area before they logged in.
    events.on('login', async () => {
      const [chosen, user] = [injector.get(ChosenArea), injector.get(User)];
      const settings = await quietly(user.getKnownUserSettings());
      const area = chosen.isChosenArea && settings && !settings.areaId && chosen.getBranchArea();
      if (area) await injector.get(ShopperArea).keepOnRecord(area);
    });
    // Who has ordered elsewhere does so here once they put something in, not by looking around. After the login their cart
    // has to be found first, for which the back end is asked in that branch.
    const follow = () => {
      const chosen = injector.get(ChosenArea);
      const isNews = onDevice.getItem('guestsArea') === 'used' && !!injector.get(User).settings.id;
      if (!isNews || !chosen.branch || chosen.isVisiting || injector.get(Cart).editOrderId) return;
      const area = injector.get(Session).isOrganizationBranch(chosen.branch.id) && chosen.getBranchArea();
      if (area) void injector.get(ShopperArea).keepOnRecord(area);
    };
    events.on('cart.update.complete', follow);
    events.on('cart.checked', () => {
      if (!onDevice.getItem('guestsArea') || !injector.get(Cart).getLines().length) return;
      onDevice.setItem('guestsArea', 'used');
      follow();
    });
  }),
];
