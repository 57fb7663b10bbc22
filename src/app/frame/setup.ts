import { EnvironmentProviders, ErrorHandler, Provider, provideAppInitializer } from '@angular/core';
import { SET_PARAMETERS } from './api/api-provider';
import { setParameters } from './api/set-parameters';
import { fill } from './hook';
import { Errors } from './start/errors';
import { start } from './start/start';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  { provide: ErrorHandler, useClass: Errors },
  fill(SET_PARAMETERS, setParameters),
  provideAppInitializer(start),
];
