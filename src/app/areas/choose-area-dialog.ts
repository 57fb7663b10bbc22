import { Injectable, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { isAtPaymentScreen } from './asked-later';
import { Cart } from '../cart/cart';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import { succeeds } from '../frame/succeeds';
import { AreaChoice, GivenArea } from './choose-area/area-choice';
import type { ChooseArea } from './choose-area/choose-area';
import type { ChooseAreaAdvanced } from './choose-area-advanced/choose-area-advanced';
import type { ChooseAreaLocals } from './choose-area/choose-area-ctrl';
import { loadChooseArea } from './choose-area-look';
import { DeliveryWithinDaysWarningDialog } from './delivery-within-days-warning-dialog';
import { wait } from '../frame/wait';
import { OrderEdit } from '../orders/edit/order-edit';

export interface ChooseAreaOptions extends Omit<ChooseAreaLocals, 'queryAreaName'> {
  /** Chooses this area at once, without a dialog. */
  area?: GivenArea;
}

/** Opens the dialog in which the shopper chooses an area for delivery or pickup. */
@Injectable({ providedIn: 'root' })
export class ChooseAreaDialog {
  private readonly cart = inject(Cart);
  private readonly choice = inject(AreaChoice);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly edit = inject(OrderEdit);
  private readonly router = inject(UIRouterGlobals);
  private readonly withinDays = inject(DeliveryWithinDaysWarningDialog);

  /** While this is true, `show()` opens no second dialog. */
  isPresent = false;

  /**
   * Opens the dialog. The promise resolves after the dialog has closed, even if the shopper chose no area. It rejects
   * if an order is being edited. Returns undefined if the dialog is already open, or if the shopper is tracking a
   * shipment.
   */
  show({ area, ...options }: ChooseAreaOptions = {}): Promise<void> | undefined {
    const queryAreaName = this.destination.readAndRemoveParam('hubChildrenSearchText');
    if (this.edit.isOn) return this.rejectDuringEdit();
    if (this.isPresent || this.destination.isAtOrGoingTo('app.shipment-tracking')) return undefined;
    this.isPresent = true;
    return this.open({ ...options, queryAreaName }, area);
  }

  /** Asks for an area on behalf of a screen that needs one. If the app reloads, the same screen opens again. */
  async askAndReopenScreen(): Promise<void> {
    const { current, params } = this.router;
    await quietly(this.destination.openAfter([current.name!, { ...params }], async () => this.show()));
  }

  private async rejectDuringEdit(): Promise<never> {
    await this.design.alert('You in the middle of editing order. Changing store is impossible');
    throw new Error('Cannot change area when editing order');
  }

  private async open(locals: ChooseAreaLocals, area?: GivenArea): Promise<void> {
    await this.waitForPaymentEnd();
    await this.config.waitForInit();
    const before = this.choice.underWay;
    const isDone = await succeeds(
      area ? this.choice.switchToArea(area, { text: area.name, isDefault: true }) : this.choose(locals),
    );
    this.isPresent = false;
    // If the shopper has closed the dialog during the change of area, wait until the change has ended.
    const isTaken = await succeeds(Promise.resolve(this.choice.underWay));
    if (!isDone || !isTaken) return;
    // The limit of products depends on the area, so it needs no check if the shopper chose no area.
    if (this.choice.underWay !== before) quietly(this.cart.validateDeliveryItemsLimit());
    quietly(this.withinDays.show());
  }

  private choose(locals: ChooseAreaLocals): Promise<void> {
    return this.design.dialog<ChooseArea | ChooseAreaAdvanced, void>({
      load: () => loadChooseArea(this.config.advancedAreaAvailabilityEnabled),
      inputs: { locals },
      clickOutsideToClose: !!locals.allowClosing,
      escapeToClose: false,
      comesAgain: !locals.allowClosing,
      focusOnOpen: false,
      multiple: false,
    });
  }

  /** Waits until the shopper has left the payment screens, so that the dialog doesn't cover the result of a payment. */
  private async waitForPaymentEnd(): Promise<void> {
    if (!isAtPaymentScreen(this.destination)) return;
    while (isAtPaymentScreen(this.destination)) await this.destination.nextArrival();
    await wait(1000);
  }
}
