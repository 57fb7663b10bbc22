import { EnvironmentProviders, Provider } from '@angular/core';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [];
