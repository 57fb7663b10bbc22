import { EnvironmentProviders, Provider, inject, provideAppInitializer } from '@angular/core';
import { Config } from '../frame/config/config';
import { Root } from '../frame/root';
import { QV_UNITS } from './units/table';

/** What a product's parts start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(() => {
    const [config, root] = [inject(Config), inject(Root)];
    void config.waitForInit().then(() => {
      const name = config.defaultWeightUnitNames[config.retailerLanguage.id];
      root.defaultWeighableUnit = QV_UNITS.BY_NAME[name?.toLowerCase() ?? ''];
    });
  }),
];
