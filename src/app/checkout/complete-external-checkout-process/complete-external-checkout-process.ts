import { Component, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { quietly } from '../../frame/quietly';
import { createScreenReplacer } from '../../frame/routing/giving-way';
import { Outcome } from '../outcome';

/** The screen to which a wallet sends the shopper back. Notifies the back end, and opens the screen with the result. */
@Component({
  selector: 'qv-complete-external-checkout-process',
  imports: [Outcome],
  template: '<order-outcome [isLoading]="true" />',
})
export class BitCompleteExternalCheckoutCtrl {
  private readonly api = inject(Api);
  private readonly config = inject(Config);

  constructor() {
    const { externalPaymentKey, userId } = inject(UIRouterGlobals).params;
    const goOn = createScreenReplacer('app.externalCheckoutFinish', { externalPaymentKey });
    void this.complete(externalPaymentKey, userId).then(goOn);
  }

  private async complete(externalPaymentKey: string, userId?: string): Promise<void> {
    await this.config.waitForInit();
    const uid = userId ? encodeURIComponent(userId) : ':uid';
    const url = `/retailers/:rid/users/${uid}/_bit-completed-checkout`;
    // A failure doesn't matter, because the next screen asks the back end for the result of the payment.
    const http = { method: 'POST', url, params: { externalPaymentKey }, takesLong: true };
    await quietly(this.api.request(http, { fireAndForgot: true }));
  }
}
