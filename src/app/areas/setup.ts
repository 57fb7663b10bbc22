import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { User } from '../account/user';
import { RESTORE_AREA } from '../frame/config/config';
import { Events } from '../frame/events';
import { fill } from '../frame/hook';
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
    // Who has yet to order has chosen their area before they logged in.
    inject(Events).on('login', async () => {
      const [chosen, user] = [injector.get(ChosenArea), injector.get(User)];
      const settings = await quietly(user.getKnownUserSettings());
      const area = chosen.isChosenArea && settings && !settings.areaId && chosen.getBranchArea();
      if (area) await injector.get(ShopperArea).keepOnRecord(area);
    });
  }),
];
