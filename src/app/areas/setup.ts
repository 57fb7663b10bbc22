import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { Session } from '../account/session';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { isProduct } from '../cart/line';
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
    // If the account names another area, replace it with the one that the shopper chose as a guest, but only when they put
    // a product into the cart here. Right after the login, the back end still needs the old branch to find their cart.
    const noteUse = () => {
      if (injector.get(Cart).editOrderId || injector.get(ChosenArea).isVisiting) return;
      if (onDevice.getItem('guestsArea')) onDevice.setItem('guestsArea', 'used');
    };
    events.on('cart.lines.add', ({ lines, isSecondTime }) => {
      // The delivery fee, and products that come with the server's cart or with a placed order, don't count.
      if (isSecondTime === undefined && lines.some(isProduct)) noteUse();
    });
    events.on('cart.lines.quantityChanged.click', ({ lines }) => {
      if (lines.some(({ quantity, oldQuantity }) => quantity > oldQuantity)) noteUse();
    });
    events.on('cart.update.complete', () => {
      const chosen = injector.get(ChosenArea);
      const isNews = onDevice.getItem('guestsArea') === 'used' && !!injector.get(User).settings.id;
      if (!isNews || !chosen.branch || chosen.isVisiting || injector.get(Cart).editOrderId) return;
      const area = injector.get(Session).isOrganizationBranch(chosen.branch.id) && chosen.getBranchArea();
      if (area) void injector.get(ShopperArea).keepOnRecord(area);
    });
  }),
];
