import { Component, inject } from '@angular/core';
import { StateService, UIView } from '@uirouter/angular';
import { QvDeliveryTimesService } from '../areas/delivery-times';
import { CartCtrl } from './cart-screen/cart-screen';
import { CartUnreachable } from '../cart/cart-unreachable';
import { MDesign } from '../frame/dialogs/m-design';
import { TranslatePipe } from '../frame/filters/translate';
import { quietly } from '../frame/quietly';
import { Address } from '../frame/routing/address';
import { LoadFailed } from '../frame/widgets/load-failed';
import { Orders } from '../orders/orders';
import { dropDetails } from './address/given-details';
import { CHECKOUT_METHODS } from '../areas/enums';
import { DraftOrigin } from './draft-origin';
import { OrderDraft } from './order-draft';
import { CHECKOUT, PROCESS } from './step-order';

/** Stands around all screens of the checkout, and leads to the first one. */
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
  private readonly address = inject(Address);
  private readonly design = inject(MDesign);
  private readonly draft = inject(OrderDraft);
  private readonly orders = inject(Orders);
  protected readonly state = inject(StateService);
  private readonly times = inject(QvDeliveryTimesService);
  protected hasFailed = false;

  /** The branch delivers in several ways: the shopper says first which. */
  hasBeforeState = false;

  constructor() {
    inject(CartCtrl).showCheckoutView = true;
    inject(DraftOrigin).forgetOutdated();
    void this.enter();
  }

  protected async enter(): Promise<void> {
    this.hasFailed = false;
    const types = await quietly(this.times.init({ ownLoading: true }));
    await this.design.allClosed();
    const isHere = this.state.is(CHECKOUT);
    if (!types) return void (this.hasFailed = !!isHere);
    const [only, ...others] = Object.keys(types);
    this.hasBeforeState = !only || others.length > 0;
    if (!isHere) return;
    const single = this.hasBeforeState ? undefined : CHECKOUT_METHODS.BY_DELIVERY_TYPE[Number(only) as 1];
    // What is scanned in the store has its own way in, and this cart is another.
    const method = (this.draft.isPickAndGo ? undefined : this.draft.method) ?? single;
    this.state.go(method ? PROCESS : `${CHECKOUT}.before`, { method }, { location: 'replace' });
  }

  /** Leaves the checkout, which begins anew the next time. */
  async exit(): Promise<void> {
    const { isPickAndGo } = this.draft;
    const screen = isPickAndGo ? 'app.pickAngGo' : 'app.cart';
    await this.design.allClosed();
    const isBack = await this.address.returnTo(this.state.href(screen));
    // No sooner: on the way the step still shows.
    if (isPickAndGo) this.orders.barcode = null;
    dropDetails();
    this.draft.begin();
    if (!isBack) this.state.go(screen, undefined, { location: 'replace' });
  }
}
