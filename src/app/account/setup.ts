import { EnvironmentProviders, Provider } from '@angular/core';
import { URL_DIALOG_DATA_QUERY_PARAMS } from '../frame/dialogs/params';
import { urlDialog } from '../frame/dialogs/url-dialogs';
import { unbuiltDialog } from '../frame/unbuilt/unbuilt';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  urlDialog({
    queryParams: ['loginOrRegister'],
    dataQueryParams: URL_DIALOG_DATA_QUERY_PARAMS.LOGIN,
    show: unbuiltDialog('Login'),
  }),
  urlDialog({ queryParams: ['emailVerification'], dataQueryParams: ['code'], show: unbuiltDialog('Verify account') }),
  urlDialog({ queryParams: ['invitedUser'], dataQueryParams: ['code'], show: unbuiltDialog('Register') }),
];
