import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { Session } from '../account/session';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { isProduct } from '../cart/line';
import { RESTORE_AREA } from '../frame/config/config';
import { Events } from '../frame/events';
import { provideHook } from '../frame/hook';
import { onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { BranchChoice } from './branch-choice';
import { ChosenArea } from './chosen-area';
import { ShopperArea } from './shopper-area';
import { renewTypedPlaceOnLeave } from './typed-place';

/**
 * Restores the shopper's branch and area when the app starts. After a guest has logged in, decides whether their area
 * replaces the one in the account.
 */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideHook(RESTORE_AREA, () => {
    renewTypedPlaceOnLeave(inject(ChosenArea));
    return inject(BranchChoice).restoreBranchAndArea();
  }),
  provideAppInitializer(() => {
    // Don't inject the other services yet. They create `Config`, which emits its language before all listeners exist.
    const injector = inject(Injector);
    const events = inject(Events);
    // A new shopper's account has no area yet. Store the one that they chose as a guest.
    events.on('login', async () => {
      const [chosen, user] = [injector.get(ChosenArea), injector.get(User)];
      const settings = await quietly(user.getKnownUserSettings());
      const area = chosen.isChosenArea && settings && !settings.areaId && chosen.getBranchArea();
      if (area) await injector.get(ShopperArea).storeInAccount(area);
    });
    // If the account already has an area, it is replaced by the area that the shopper chose as a guest, but only if
    // they put a product into the cart. This function marks the guest's area as "used" in that case.
    const markGuestsAreaUsed = () => {
      if (injector.get(Cart).editOrderId || injector.get(ChosenArea).isVisiting) return;
      if (onDevice.getItem('guestsArea')) onDevice.setItem('guestsArea', 'used');
    };
    events.on('cart.lines.add', ({ lines, isNew }) => {
      if (isNew && lines.some(isProduct)) markGuestsAreaUsed();
    });
    events.on('cart.lines.quantityChanged.click', ({ lines }) => {
      if (lines.some(({ quantity, oldQuantity }) => quantity > oldQuantity)) markGuestsAreaUsed();
    });
    // Stores the guest's area in the account only after the cart was loaded. Before that, the app may need the
    // account's previous area, because it may have to look for the shopper's cart in the branch of that area.
    events.on('cart.update.complete', () => {
      const chosen = injector.get(ChosenArea);
      const isNews = onDevice.getItem('guestsArea') === 'used' && !!injector.get(User).settings.id;
      if (!isNews || !chosen.branch || chosen.isVisiting || injector.get(Cart).editOrderId) return;
      const area = injector.get(Session).isOrganizationBranch(chosen.branch.id) && chosen.getBranchArea();
      if (area) void injector.get(ShopperArea).storeInAccount(area);
    });
  }),
];
