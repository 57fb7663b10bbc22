import { EnvironmentProviders, Provider, inject, provideAppInitializer } from '@angular/core';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { UrlParam, urlDialog } from '../frame/dialogs/url-dialogs';
import { unbuiltDialog } from '../frame/unbuilt/unbuilt';
import { Tree } from './tree';

const isNumber = ({ paramValue }: UrlParam) => paramValue !== '' && Number.isFinite(Number(paramValue));

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  urlDialog({ queryParams: ['catalogProduct', 'product'], canShow: isNumber, show: unbuiltDialog }),
  urlDialog({ queryParams: ['recipe'], dataQueryParams: ['showProductsOnly'], show: unbuiltDialog }),
  urlDialog({
    queryParams: ['special'],
    dataQueryParams: ['showFrom'],
    canShow: isNumber,
    show: ({ value, params: { showFrom } }) =>
      inject(MDesign).dialog({
        load: () => import('./special-details/special-details').then(m => m.SpecialDetailsCtrl),
        inputs: { specialId: Number(value), showProductsFrom: showFrom },
        multiple: true,
        escapeToClose: false,
        dontPreventRouteChange: true,
        fullscreen: true,
      }),
  }),
  provideAppInitializer(() => {
    const [config, tree] = [inject(Config), inject(Tree)];
    // Whoever needs it asks again after a failure.
    void config.waitForInit().then(() => tree.getTree().catch(() => undefined));
  }),
];
