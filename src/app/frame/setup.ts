import { EnvironmentProviders, Provider, inject, provideAppInitializer } from '@angular/core';
import { QvDialogUrlManager } from './dialogs/url-dialogs';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(() => void inject(QvDialogUrlManager)),
];
