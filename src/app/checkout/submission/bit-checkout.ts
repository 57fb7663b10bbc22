import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { Session } from '../../account/session';
import { Api } from '../../frame/api/api';
import { isIos } from '../../frame/shell/is-ios';
import { WaitingWindow } from '../../payments/waiting-window';
import { ExternalCheckout } from '../external-checkout/external-checkout';
import { CheckoutDelivery } from '../process/delivery';
import type { OrderRequest } from './types';

/** Lets the shopper pay in the Bit wallet. The back end places the order once that is done. */
@Injectable()
export class BitCheckout {
  private readonly api = inject(Api);
  private readonly chosen = inject(ChosenArea);
  private readonly delivery = inject(CheckoutDelivery);
  private readonly external = inject(ExternalCheckout);
  private readonly session = inject(Session);
  private readonly waiting = inject(WaitingWindow);

  /** Fails when the wallet doesn't open: nothing was paid then. */
  async pay(request: OrderRequest): Promise<void> {
    const url = await this.begin(request);
    if (globalThis.nativeShell) window.open(url, '_system');
    // A blocked window leaves this one: the payment's key outlives that.
    else (this.waiting.take() ?? window).location.href = url;
  }

  private async begin({ receiptOption: _, ...request }: OrderRequest): Promise<string> {
    const { uid, token } = this.session.getUserLoginData()!;
    // A window of an earlier press may still be open: nobody pays in both.
    await this.external.abandon();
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
    this.external.setStorage(answer.externalPaymentKey);
    this.external.watchCheckoutData();
    await this.delivery.keepArea();
    return isIos() ? answer.iosRedirect : answer.androidRedirect;
  }
}
