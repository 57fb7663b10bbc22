import { Component, inject } from '@angular/core';
import { StateService, UIView } from '@uirouter/angular';
import { QvDeliveryTimesService } from '../areas/delivery-times';
import { CartCtrl } from '../cart/cart/cart';
import { CartUnreachable } from '../cart/cart-unreachable';
import type { Product } from '../product/product';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { TranslatePipe } from '../frame/filters/translate';
import { Root } from '../frame/root';
import { LoadFailed } from '../frame/widgets/load-failed';
import { keepDetails } from './address/given-details';
import { CHECKOUT_METHODS } from './enums';
import { CHECKOUT, PROCESS } from './step-order';
import type { TimesDetails } from './types';

declare module '../frame/events' {
  interface AppEvents {
    /** The shopper gives up the checkout. */
    'app.cart.checkout.exit': void;
  }
}

/** The way into the checkout. It outlives the steps, so they leave here what the end of the checkout needs. */
@Component({
  selector: 'qv-checkout',
  imports: [CartUnreachable, LoadFailed, TranslatePipe, UIView],
  template: `
    <div id="checkout_views" tabindex="0">
      <cart-unreachable />
      @if (hasFailed) {
        <load-failed (retry)="enter()" />
      } @else if (state.is('app.cart.checkout')) {
        <p class="empty">
          <span class="spinner" role="status" [attr.aria-label]="'Loading...' | translate"></span>
        </p>
      }
      <ui-view name="checkoutView" />
    </div>
  `,
  styles: `
    #checkout_views {
      outline: none;
    }

    cart-unreachable {
      display: block;
      padding-inline: var(--s4);
    }
  `,
})
export class CheckoutCtrl {
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly root = inject(Root);
  protected readonly state = inject(StateService);
  private readonly times = inject(QvDeliveryTimesService);
  protected hasFailed = false;

  /** The branch delivers in several ways: the shopper says first which. */
  hasBeforeState = false;
  isPickAndGo = false;

  timesDetails?: TimesDetails;
  isDelivery?: boolean;
  isActiveMobileExpress?: boolean;
  /** What is to be paid. */
  summaryData?: { total: number };

  // For the event that tells analytics of the purchase.
  dataLayerCartProducts?: Product[];
  deliveryType?: string;
  taxAmount?: number;
  shippingCost?: number;
  grandTotal?: number;
  couponData?: string;

  constructor() {
    inject(CartCtrl).showCheckoutView = true;
    void this.enter();
  }

  protected async enter(): Promise<void> {
    this.hasFailed = false;
    const types = await this.times.init().catch(() => undefined);
    if (!this.root.intiDialogClosed) await this.events.next('initDialog.closed');
    const isHere = this.state.is(CHECKOUT);
    if (!types) return void (this.hasFailed = !!isHere);
    const [only, ...others] = Object.keys(types);
    this.hasBeforeState = !only || others.length > 0;
    if (!isHere) return;
    const single = this.hasBeforeState ? undefined : CHECKOUT_METHODS.BY_DELIVERY_TYPE[Number(only) as 1];
    const method = this.config.checkoutData?.method ?? single;
    this.state.go(method ? PROCESS : `${CHECKOUT}.before`, { method }, { location: 'replace' });
  }

  /** Leaves the checkout, which begins anew the next time. */
  exit(): void {
    if (this.isPickAndGo) return void this.state.go('app.pickAngGo');
    keepDetails({});
    this.events.emit('app.cart.checkout.exit');
    this.state.go('app.cart');
  }
}
