import { inject } from '@angular/core';
import { Retailer } from '../frame/config/retailer';
import type { RetailerSettings } from '../frame/config/types';
import { MDesign } from '../frame/dialogs/m-design';
import { URL_DIALOG_DATA_QUERY_PARAMS } from '../frame/dialogs/params';
import { urlDialog } from '../frame/dialogs/url-dialogs';
import { takeLoginFromAddress } from './sign-on-link';

/** The login dialog is open while the address names it, so that a link opens it and a reload keeps it. */
export const loginDialog = urlDialog<RetailerSettings | undefined>({
  queryParams: ['loginOrRegister'],
  dataQueryParams: URL_DIALOG_DATA_QUERY_PARAMS.LOGIN,
  paramResolve: () => (takeLoginFromAddress() ? undefined : inject(Retailer).getRetailerSettings()),
  show: async ({ value: retailerData, params }) => {
    if (!retailerData) return undefined;
    return inject(MDesign).dialog({
      load: () => import('./login-or-register/login-or-register').then(m => m.LoginOrRegisterCtrl),
      inputs: { retailerData, params },
      fullscreen: true,
      multiple: true,
      clickOutsideToClose: false,
      dontPreventRouteChange: true,
    });
  },
});
