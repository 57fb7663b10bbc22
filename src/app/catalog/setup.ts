import { EnvironmentProviders, Provider } from '@angular/core';
import { urlDialog } from '../frame/dialogs/url-dialogs';
import { unbuiltDialog } from '../frame/unbuilt/unbuilt';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  urlDialog({ queryParams: ['catalogProduct', 'product'], show: unbuiltDialog }),
  urlDialog({ queryParams: ['recipe'], dataQueryParams: ['showProductsOnly'], show: unbuiltDialog }),
  urlDialog({ queryParams: ['special'], dataQueryParams: ['showFrom'], show: unbuiltDialog }),
];
