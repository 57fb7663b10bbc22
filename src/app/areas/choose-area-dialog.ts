import { Injectable, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { isAskedLater } from './asked-later';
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
  /** Is taken at once, without a dialog. */
  area?: GivenArea;
}

/** Lets the shopper choose where the order goes. */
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

  /** From the moment it is asked for until it has gone. */
  isPresent = false;

  /**
   * Settles once the dialog has gone, whichever way; fails while an order is being edited. Answers nothing when no
   * dialog opens, because one is open already or the shipment is being tracked.
   */
  show({ area, ...options }: ChooseAreaOptions = {}): Promise<void> | undefined {
    const queryAreaName = this.destination.take('hubChildrenSearchText');
    if (this.edit.isOn) return this.refuse();
    if (this.isPresent || this.destination.isFor('app.shipment-tracking')) return undefined;
    this.isPresent = true;
    return this.open({ ...options, queryAreaName }, area);
  }

  /** For what needs an area first: whichever is chosen, the shopper is on the same screen then, with what they have typed. */
  async ask(): Promise<void> {
    const { current, params } = this.router;
    await quietly(this.destination.after([current.name!, { ...params }], async () => this.show()));
  }

  private async refuse(): Promise<never> {
    await this.design.alert('You in the middle of editing order. Changing store is impossible');
    throw new Error('Cannot change area when editing order');
  }

  private async open(locals: ChooseAreaLocals, area?: GivenArea): Promise<void> {
    await this.leavePayment();
    await this.config.waitForInit();
    const before = this.choice.underWay;
    const isDone = await succeeds(
      area ? this.choice.take(area, { text: area.name, isDefault: true }) : this.choose(locals),
    );
    this.isPresent = false;
    // What was chosen may still be on its way, also where the dialog was waved away. Who wants another area needn't wait.
    const isTaken = await succeeds(Promise.resolve(this.choice.underWay));
    if (!isDone || !isTaken) return;
    // The new area may take fewer products, or only some. Who has closed the question by its cross is where they were.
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

  /** The result of a payment isn't covered, nor what follows from it. */
  private async leavePayment(): Promise<void> {
    if (!isAskedLater(this.destination)) return;
    while (isAskedLater(this.destination)) await this.destination.arrival();
    await wait(1000);
  }
}
