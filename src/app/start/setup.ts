import { EnvironmentProviders, ErrorHandler, Provider, provideAppInitializer } from '@angular/core';
import { SET_PARAMETERS } from '../frame/api/api-provider';
import { setParameters } from './requests/set-parameters';
import { provideHook } from '../frame/hook';
import { Errors } from './errors';
import { start } from './start';

/** What this folder adds to the app: the error handler, a hook, and work at the start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  { provide: ErrorHandler, useClass: Errors },
  provideHook(SET_PARAMETERS, setParameters),
  provideAppInitializer(start),
];
