import { EnvironmentProviders, Provider, inject } from '@angular/core';
import { RESTORE_AREA } from '../frame/config/config';
import { fill } from '../frame/hook';
import { BranchChoice } from './branch-choice';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [fill(RESTORE_AREA, () => inject(BranchChoice).restore())];
