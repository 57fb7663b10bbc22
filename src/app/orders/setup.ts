import { EnvironmentProviders, Provider, inject, provideAppInitializer } from '@angular/core';
import { TransitionService } from '@uirouter/angular';
import { Session } from '../account/session';
import { MAY_JOIN_EDIT } from '../cart/ordered-cart';
import { Config } from '../frame/config/config';
import { showUrlDialog, provideUrlDialog } from '../frame/dialogs/url-dialogs';
import { provideHook } from '../frame/hook';
import { quietly } from '../frame/quietly';
import { OrderEdit } from './edit/order-edit';
import { Orders } from './orders';

/** What this folder adds to the app: a hook, a dialog that a URL can open, and work at the start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(() => {
    const orders = inject(Orders);
    void inject(Config)
      .waitForInit()
      .then(() => orders.watchEditOrderId());
  }),
  provideAppInitializer(() => {
    const edit = inject(OrderEdit);
    // Pick & Go, for shoppers in a branch, uses a separate cart. Switches back to the shopper's own cart once they have
    // left Pick & Go.
    inject(TransitionService).onSuccess({}, () => void (edit.isOwnCartDue && quietly(edit.catchUpWithCart())));
  }),
  provideHook(MAY_JOIN_EDIT, (...asked) => inject(OrderEdit).joinOrEndEdit(...asked)),
  provideUrlDialog({
    queryParams: ['updateOrderV2'],
    dataQueryParams: ['step', 'orderId', 'isCancelOnClose'],
    isAskedOnce: true,
    canShow: () => !!inject(Session).getUserLoginData(),
    show: ({ params: { step, orderId, isCancelOnClose } }) =>
      showUrlDialog({
        load: () => import('../checkout/update-order-v2/update-order-v2').then(m => m.UpdateOrderV2Ctrl),
        inputs: { step, orderId: Number(orderId), isCancelOnClose: isCancelOnClose?.toLowerCase() === 'true' },
        clickOutsideToClose: false,
        escapeToClose: false,
      }),
  }),
];
