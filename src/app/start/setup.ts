import { EnvironmentProviders, ErrorHandler, Provider, provideAppInitializer } from '@angular/core';
import { SET_PARAMETERS } from '../frame/api/api-provider';
import { setParameters } from './requests/set-parameters';
import { fill } from '../frame/hook';
import { Errors } from './errors';
import { start } from './start';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  { provide: ErrorHandler, useClass: Errors },
  fill(SET_PARAMETERS, setParameters),
  provideAppInitializer(start),
];
