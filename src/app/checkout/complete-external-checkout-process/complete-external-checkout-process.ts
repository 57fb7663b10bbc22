import { Component, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { ImagePipe } from '../../frame/filters/image';
import { TranslatePipe } from '../../frame/filters/translate';
import { givingWayTo } from '../../frame/routing/giving-way';

/** Where the wallet brings the shopper back to: tells the back end and goes on. */
@Component({
  selector: 'qv-complete-external-checkout-process',
  imports: [ImagePipe, TranslatePipe],
  template: `
    @if (config.retailerLogo; as logo) {
      <img [alt]="config.logoAccessibilityText" [src]="logo | image" />
    }
    <span class="spinner" role="status" [attr.aria-label]="'Loading...' | translate"></span>
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--s6);
      place-content: center;
      justify-items: center;
      min-height: 100%;
      color: var(--theme-ink);
    }

    img {
      height: 56px;
    }

    .spinner {
      width: 40px;
      height: 40px;
    }
  `,
})
export class BitCompleteExternalCheckoutCtrl {
  private readonly api = inject(Api);
  protected readonly config = inject(Config);

  constructor() {
    const { externalPaymentKey, userId } = inject(UIRouterGlobals).params;
    const goOn = givingWayTo('app.externalCheckoutFinish', { externalPaymentKey });
    void this.complete(externalPaymentKey, userId).then(goOn);
  }

  private async complete(externalPaymentKey: string, userId?: string): Promise<void> {
    await this.config.waitForInit();
    const uid = userId ? encodeURIComponent(userId) : ':uid';
    const url = `/retailers/:rid/users/${uid}/_bit-completed-checkout`;
    // The next screen finds out itself what has become of the payment.
    await this.api
      .request({ method: 'POST', url, params: { externalPaymentKey } }, { fireAndForgot: true })
      .catch(() => undefined);
  }
}
