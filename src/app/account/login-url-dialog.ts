import { inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { ChosenArea } from '../areas/chosen-area';
import { Retailer } from '../frame/config/retailer';
import type { RetailerSettings } from '../frame/config/types';
import { URL_DIALOG_DATA_QUERY_PARAMS } from '../frame/dialogs/params';
import { showLinked, urlDialog } from '../frame/dialogs/url-dialogs';
import { RETAILER_STATUSES } from '../frame/enums';
import { inTab, onDevice } from '../frame/kept';
import { Reload } from '../frame/reload';
import { SENT_CODE_KEY, STATE_ON_HOLD_KEY } from './enums';
import type { LoginOrRegisterCtrl } from './login-or-register/login-or-register';
import type { LoginOrRegisterCtrlV2 } from './login-or-register-v2/login-or-register-v2';
import { Session } from './session';

/** Shoppers log in to the shop and its club at once. */
export const isLoginUnified = (retailer?: RetailerSettings): boolean =>
  !!retailer?.loyaltyClubDriver?.clientConfig?.shouldAllowLoginOrRegistrationToBothSiteAndLoyalty;

/** Whom the shop lets in only with a login, and who has to confirm an order. */
const isLoginRequired = ({ status }: RetailerSettings, params: { userConfirmationLogin?: string }): boolean =>
  status === RETAILER_STATUSES.REGISTERED_ONLY ||
  status === RETAILER_STATUSES.ORGANIZATION_ONLY ||
  !!params.userConfirmationLogin;

/** The login dialog is open while the address names it, so that a link opens it and a reload keeps it. */
export const loginDialog = urlDialog<RetailerSettings>({
  queryParams: ['loginOrRegister'],
  dataQueryParams: URL_DIALOG_DATA_QUERY_PARAMS.LOGIN,
  paramResolve: async () => {
    const [chosen, retailer, { params }] = [inject(ChosenArea), inject(Retailer), inject(UIRouterGlobals)];
    // The dialog would only cover the question for the area. Who confirms an order isn't asked.
    if (!params['userConfirmationLogin']) await chosen.waitForBranchId();
    return retailer.getRetailerSettings();
  },
  show: async ({ value: retailerData, params }) => {
    // "Forward" and a second tab lead here also who has logged in.
    const canClose = !!inject(Session).getUserLoginData() || !isLoginRequired(retailerData, params);
    const result = showLinked<LoginOrRegisterCtrl | LoginOrRegisterCtrlV2>({
      load: isLoginUnified(retailerData)
        ? () => import('./login-or-register-v2/login-or-register-v2').then(m => m.LoginOrRegisterCtrlV2)
        : () => import('./login-or-register/login-or-register').then(m => m.LoginOrRegisterCtrl),
      inputs: { retailerData, params, canClose },
      fullscreen: 'column',
      clickOutsideToClose: false,
      escapeToClose: canClose,
    });
    const reloader = inject(Reload);
    // Who has logged in in another tab is in here, too. That tab also writes while the login of this one goes on.
    const follow = ({ key, oldValue }: StorageEvent) => {
      if (key !== 'userLoginData' || oldValue) return;
      reloader.startWithout(['loginOrRegister', ...URL_DIALOG_DATA_QUERY_PARAMS.LOGIN]);
    };
    addEventListener('storage', follow);
    // However it closes, neither the screen that was to open after it nor the code is wanted by a later login.
    return result.finally(() => {
      removeEventListener('storage', follow);
      onDevice.removeItem(STATE_ON_HOLD_KEY);
      inTab.removeItem(SENT_CODE_KEY);
    });
  },
});
