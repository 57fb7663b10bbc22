import { inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { ChosenArea } from '../areas/chosen-area';
import { Retailer } from '../frame/config/retailer';
import type { RetailerSettings } from '../frame/config/types';
import { URL_DIALOG_DATA_QUERY_PARAMS } from '../frame/dialogs/params';
import { showUrlDialog, provideUrlDialog } from '../frame/dialogs/url-dialogs';
import { RETAILER_STATUSES } from '../frame/enums';
import { inTab, onDevice } from '../frame/kept';
import { Reload } from '../frame/reload';
import { SENT_CODE_KEY, STATE_ON_HOLD_KEY } from './enums';
import type { LoginOrRegisterCtrl } from './login-or-register/login-or-register';
import type { LoginOrRegisterCtrlV2 } from './login-or-register-v2/login-or-register-v2';
import { Session } from './session';

/** Whether shoppers log in to the shop and its loyalty club with one dialog. */
export const isLoginUnified = (retailer?: RetailerSettings): boolean =>
  !!retailer?.loyaltyClubDriver?.clientConfig?.shouldAllowLoginOrRegistrationToBothSiteAndLoyalty;

/**
 * Whether the dialog must stay open until the shopper logs in: guests can't enter this shop, or an order has to be
 * confirmed.
 */
const isLoginRequired = ({ status }: RetailerSettings, params: { userConfirmationLogin?: string }): boolean =>
  status === RETAILER_STATUSES.REGISTERED_ONLY ||
  status === RETAILER_STATUSES.ORGANIZATION_ONLY ||
  !!params.userConfirmationLogin;

/**
 * The login dialog is open while the URL contains its parameter. So links can open it, and it is still open after a
 * reload.
 */
export const loginDialog = provideUrlDialog<RetailerSettings>({
  queryParams: ['loginOrRegister'],
  dataQueryParams: URL_DIALOG_DATA_QUERY_PARAMS.LOGIN,
  paramResolve: async () => {
    const [chosen, retailer, { params }] = [inject(ChosenArea), inject(Retailer), inject(UIRouterGlobals)];
    // Waits until a branch is known. If the shopper still has to choose an area, the login dialog would cover the area
    // dialog. Shoppers who confirm an order aren't asked for an area.
    if (!params['userConfirmationLogin']) await chosen.waitForBranchId();
    return retailer.getRetailerSettings();
  },
  show: async ({ value: retailerData, params }) => {
    // Shoppers who are already logged in can get here by "forward" or in a second tab. They can always close the
    // dialog.
    const canClose = !!inject(Session).getUserLoginData() || !isLoginRequired(retailerData, params);
    const result = showUrlDialog<LoginOrRegisterCtrl | LoginOrRegisterCtrlV2>({
      load: isLoginUnified(retailerData)
        ? () => import('./login-or-register-v2/login-or-register-v2').then(m => m.LoginOrRegisterCtrlV2)
        : () => import('./login-or-register/login-or-register').then(m => m.LoginOrRegisterCtrl),
      inputs: { retailerData, params, canClose },
      fullscreen: 'column',
      clickOutsideToClose: false,
      escapeToClose: canClose,
    });
    const reloader = inject(Reload);
    // A login in another tab is valid here, too, so this tab reloads without the dialog. If there was a login before,
    // `Session` reloads this tab if necessary.
    const reloadAfterLogin = ({ key, oldValue }: StorageEvent) => {
      if (key !== 'userLoginData' || oldValue) return;
      reloader.reloadWithout(['loginOrRegister', ...URL_DIALOG_DATA_QUERY_PARAMS.LOGIN]);
    };
    addEventListener('storage', reloadAfterLogin);
    // When the dialog closes, removes the stored name of the next screen, and the phone number or e-mail address to
    // which a code was sent. A later login must not use them.
    return result.finally(() => {
      removeEventListener('storage', reloadAfterLogin);
      onDevice.removeItem(STATE_ON_HOLD_KEY);
      inTab.removeItem(SENT_CODE_KEY);
    });
  },
});
