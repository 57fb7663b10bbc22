import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { Session } from '../../account/session';
import { Api } from '../../frame/api/api';
import { MDesign } from '../../frame/dialogs/m-design';
import { quietly } from '../../frame/quietly';
import { isIos } from '../../frame/shell/is-ios';
import { NO_WINDOW } from '../../payments/payments-service';
import { WaitingWindow } from '../../payments/waiting-window';
import { ExternalCheckout } from '../external-checkout/external-checkout';
import { CheckoutDelivery } from '../process/delivery';
import type { OrderRequest } from './types';

/** Lets the shopper pay in the Bit wallet. The back end places the order as soon as they have paid. */
@Injectable()
export class BitCheckout {
  private readonly api = inject(Api);
  private readonly chosen = inject(ChosenArea);
  private readonly delivery = inject(CheckoutDelivery);
  private readonly design = inject(MDesign);
  private readonly external = inject(ExternalCheckout);
  private readonly session = inject(Session);
  private readonly waiting = inject(WaitingWindow);

  /** Opens the wallet. Rejects if the back end can't begin the payment. Nothing has been paid then. */
  async openWallet(request: OrderRequest): Promise<void> {
    const url = await this.startPayment(request);
    if (globalThis.nativeShell) return void window.open(url, '_system');
    try {
      // If the browser has blocked the new window, the wallet replaces this page, or the page of the hub that shows the
      // shop, because wallets don't open in frames. When the shopper comes back, the app asks for the result with the
      // payment's key, which is stored on the device.
      (this.waiting.takeWindow() ?? window.top!).location.href = url;
    } catch {
      // The hub's frame is sandboxed, and may not replace the hub's page. Forgets the payment. Otherwise, the app would
      // close the checkout when the unused payment expires.
      this.external.forgetOwnPayment();
      await this.design.alert(NO_WINDOW);
    }
  }

  private async startPayment({ receiptOption, ...request }: OrderRequest): Promise<string> {
    const { uid, token } = this.session.getUserLoginData()!;
    // The request below can't contain the kind of receipt, so the back end takes it from the shopper's account.
    const account = { method: 'PATCH', url: 'retailers/:rid/users/:uid', data: { receiptOption } };
    if (receiptOption) quietly(this.api.request(account, { fireAndForgot: true }));
    const answer = await this.api.request<{ externalPaymentKey: string; iosRedirect: string; androidRedirect: string }>(
      {
        method: 'POST',
        url: `/retailers/:rid/users/${uid}/_init-bit-checkout`,
        params: { token },
        takesLong: true,
        data: {
          branchId: this.chosen.branch?.id,
          cordovaAppId: qv.mobileData.appId,
          returnToApp: isIos(),
          ...request,
        },
      },
    );
    // The shopper has logged out meanwhile. Somebody else who uses the device must neither see nor pay this order.
    if (this.session.getUserLoginData()?.uid !== uid) throw undefined;
    this.external.setStorage(answer.externalPaymentKey);
    this.external.watchCheckoutData();
    await this.delivery.setChosenAreaFromOrder();
    return isIos() ? answer.iosRedirect : answer.androidRedirect;
  }
}
