import { Component, DestroyRef, inject } from '@angular/core';
import { AnchorUISref, StateService, UIRouterGlobals, UISref } from '@uirouter/angular';
import { getAreaAddressText } from '../../areas/area-text';
import { ChosenArea } from '../../areas/chosen-area';
import { DELIVERY_TYPES } from '../../areas/enums';
import { ShopperArea } from '../../areas/shopper-area';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import type { Area } from '../../frame/config/types';
import { Events } from '../../frame/events';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { staying } from '../../frame/staying';
import { task } from '../../frame/task';
import { IconButton } from '../../frame/widgets/icon-button';
import { CheckoutCtrl } from '../checkout';
import { CHECKOUT_METHODS, CheckoutMethod } from '../../areas/enums';
import { OrderDraft } from '../order-draft';

const { DELIVERY, PICKUP } = CHECKOUT_METHODS.VALUES;

/** The screen before the steps of the checkout, where the shopper chooses between delivery and pickup. */
@Component({
  selector: 'qv-checkout-before',
  imports: [AnchorUISref, IconButton, QvIcon, TranslatePipe, UISref],
  templateUrl: './before.html',
  styleUrl: './before.scss',
})
export class CheckoutBeforeCtrl {
  protected readonly checkout = inject(CheckoutCtrl);
  protected readonly chosen = inject(ChosenArea);
  protected readonly config = inject(Config);
  private readonly globals = inject(UIRouterGlobals);
  private readonly shopperArea = inject(ShopperArea);
  private readonly state = inject(StateService);
  private readonly staying = staying();
  protected branchArea = this.chosen.getBranchArea();
  protected readonly methods = [
    { method: DELIVERY, icon: 'qv-icons-delivery', button: 'Home delivery' },
    { method: PICKUP, icon: 'qv-icons-pickup', button: 'Pickup' },
  ];

  constructor() {
    inject(OrderDraft).reset();
    void inject(Cart).save();
    // Shows the new area when it changes. Ignores a change by the button on this screen, because that button also opens
    // the next screen.
    const updateArea = () => this.change.isRunning || (this.branchArea = this.chosen.getBranchArea());
    inject(Events).on('config.branchAreaId.set', updateArea, inject(DestroyRef));
  }

  protected get isPickup(): boolean {
    return this.branchArea?.deliveryTypeId === DELIVERY_TYPES.PICKUP;
  }

  protected get icon(): string {
    const isExpress = this.branchArea?.deliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY;
    if (isExpress) return 'qv-icons-express-delivery-motorcycle';
    return this.isPickup ? 'qv-icons-pickup' : 'qv-icons-delivery';
  }

  protected getBranchLocation(area: Area): string {
    return getAreaAddressText(area, true, this.chosen.branch);
  }

  protected async changeBranchArea(): Promise<void> {
    const wanted = this.isPickup ? DELIVERY_TYPES.DELIVERY : DELIVERY_TYPES.PICKUP;
    const area = this.chosen.branch?.areas?.find(({ deliveryTypeId }) => deliveryTypeId === wanted);
    if (area) await this.shopperArea.switchArea(area);
  }

  /** Whether the shopper has tapped the link for this delivery method, and the next screen is opening. */
  protected isOpening(method: CheckoutMethod): boolean {
    return !this.change.isRunning && this.globals.transition?.params()['method'] === method;
  }

  /**
   * Changes from delivery to pickup or back, and opens the next screen. If the branch has an area for the new `method`,
   * switches to that area first.
   */
  protected readonly change = task(async (method: CheckoutMethod) => {
    await this.staying(this.changeBranchArea());
    await this.state.go('app.cart.checkout.process', { method });
  });
}
