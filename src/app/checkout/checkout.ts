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
import { removeStoredDetails } from './address/given-details';
import { CHECKOUT_METHODS } from '../areas/enums';
import { DraftOrigin } from './draft-origin';
import { OrderDraft } from './order-draft';
import { CHECKOUT, PROCESS } from './step-order';

/** The frame around all screens of the checkout. Opens the first of them. */
@Component({
  selector: 'qv-checkout',
  imports: [CartUnreachable, LoadFailed, TranslatePipe, UIView],
  template: `
    <div id="checkout_views" tabindex="0">
      <cart-unreachable />
      @if (hasFailed) {
        <load-failed (retry)="openFirstScreen()" />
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

  /**
   * Whether the checkout has a screen for choosing between delivery and pickup. It has none if the branch has only one
   * delivery type.
   */
  hasBeforeState = false;

  constructor() {
    inject(CartCtrl).showCheckoutView = true;
    inject(DraftOrigin).resetOutdatedDraft();
    void this.openFirstScreen();
  }

  protected async openFirstScreen(): Promise<void> {
    this.hasFailed = false;
    const types = await quietly(this.times.init({ ownLoading: true }));
    await this.design.waitUntilNoneBlocks();
    const isHere = this.state.is(CHECKOUT);
    if (!types) return void (this.hasFailed = !!isHere);
    const [only, ...others] = Object.keys(types);
    this.hasBeforeState = !only || others.length > 0;
    if (!isHere) return;
    const single = this.hasBeforeState ? undefined : CHECKOUT_METHODS.BY_DELIVERY_TYPE[Number(only) as 1];
    // Don't continue an unfinished pick-and-go order here: it has another cart, and begins on a screen of its own.
    const method = (this.draft.isPickAndGo ? undefined : this.draft.method) ?? single;
    this.state.go(method ? PROCESS : `${CHECKOUT}.before`, { method }, { location: 'replace' });
  }

  /** Leaves the checkout, and drops what the shopper has entered there. */
  async exit(): Promise<void> {
    const { isPickAndGo } = this.draft;
    const screen = isPickAndGo ? 'app.pickAngGo' : 'app.cart';
    await this.design.waitUntilNoneBlocks();
    const isBack = await this.address.goBackTo(this.state.href(screen));
    // Clear the data only after going back, because the current step shows it until then.
    if (isPickAndGo) this.orders.barcode = null;
    removeStoredDetails();
    this.draft.reset();
    if (!isBack) this.state.go(screen, undefined, { location: 'replace' });
  }
}
