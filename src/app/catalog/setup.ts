import { EnvironmentProviders, Provider, inject, provideAppInitializer } from '@angular/core';
import { Config } from '../frame/config/config';
import { urlDialog } from '../frame/dialogs/url-dialogs';
import { unbuiltDialog } from '../frame/unbuilt/unbuilt';
import { Tree } from './tree';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  urlDialog({ queryParams: ['catalogProduct', 'product'], show: unbuiltDialog }),
  urlDialog({ queryParams: ['recipe'], dataQueryParams: ['showProductsOnly'], show: unbuiltDialog }),
  urlDialog({ queryParams: ['special'], dataQueryParams: ['showFrom'], show: unbuiltDialog }),
  provideAppInitializer(() => {
    const [config, tree] = [inject(Config), inject(Tree)];
    // Whoever needs it asks again after a failure.
    void config.waitForInit().then(() => tree.getTree().catch(() => undefined));
  }),
];
