import { Component, DestroyRef, OnInit, inject, input } from '@angular/core';
import { UIRouterGlobals, UIView } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { CartCtrl } from '../cart-screen/cart-screen';
import { CartUnreachable } from '../../cart/cart-unreachable';
import { Api } from '../../frame/api/api';
import { alertFailure } from '../../frame/api/tell-failure';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { TranslatePipe } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { Root } from '../../frame/root';
import { OrderEdit } from '../../orders/edit/order-edit';
import { ORDER_STATUSES } from '../../orders/enums';
import { Orders } from '../../orders/orders';
import type { Order } from '../../orders/types';
import { OrderContents } from '../order-contents';
import { isRememberCardsMode } from '../../payments/offered-methods';
import { StepFrame, setUpStepFrame } from '../step-frame/step-frame';
import type { UpdateType } from '../types';
import { UpdateDraft } from './update-draft';
import { UpdateSteps } from './update-steps';

/**
 * The frame around the steps in which the update of a placed order is paid. The shopper has edited the order in the
 * cart, or has approved changes that the store has made.
 */
@Component({
  selector: 'qv-update-order',
  imports: [CartUnreachable, OrderContents, StepFrame, TranslatePipe, UIView],
  templateUrl: './update.html',
  providers: [UpdateDraft, UpdateSteps],
})
export class UpdateOrderCtrl implements OnInit {
  private readonly api = inject(Api);
  private readonly chosen = inject(ChosenArea);
  private readonly cartScreen = inject(CartCtrl, { optional: true });
  private readonly config = inject(Config);
  private readonly destroyRef = inject(DestroyRef);
  protected readonly draft = inject(UpdateDraft);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly globals = inject(UIRouterGlobals);
  private readonly orders = inject(Orders);
  protected readonly root = inject(Root);
  protected readonly steps = inject(UpdateSteps);

  readonly updateType = input.required<UpdateType>();

  /** Whether the steps can be shown. Until then, the order is being loaded. */
  protected isReady = false;

  constructor() {
    setUpStepFrame(() => !!this.steps.step.back);
  }

  ngOnInit(): void {
    this.draft.updateType = this.updateType();
    if (this.cartScreen) this.cartScreen.showCheckoutView = true;
    void this.start();
  }

  private async start(): Promise<void> {
    const { draft, steps } = this;
    const isAt = (step: string) => this.globals.current.name!.startsWith(`${draft.updateType.stateBase}.${step}`);
    // If the app reloads on the confirmation, the order is already updated, and there is none to load.
    if (!isAt('finish')) draft.order = await (draft.isEdit ? this.edit.waitForOrder() : this.loadOrderOrFinish());
    if (this.destroyRef.destroyed) return;
    if (draft.order) {
      this.setRememberCardsMode(draft.order);
      if (!isAt('ebt-')) await steps.goTo('payment', { isCorrection: true });
    } else if (!isAt('finish')) await steps.leave({ isCorrection: true });
    // The router may still be opening a step or the confirmation, so wait for it.
    await quietly(this.globals.transition?.promise);
    this.isReady = true;
  }

  /**
   * Loads the order, with the changes that the store has made and the shopper has approved. If that fails because these
   * changes have been paid already, opens the confirmation.
   */
  private async loadOrderOrFinish(): Promise<Order | undefined> {
    const { order, userConfirmationToken } = this.globals.params;
    const orderId = Number(order);
    const url = `/v2/retailers/:rid/orders/${orderId}`;
    try {
      return await this.api.request<Order>({ url, params: { userConfirmationToken } }, { hideError: true });
    } catch (failure) {
      const now = await quietly(this.orders.getOrderStatus(orderId));
      if (now?.statusId === ORDER_STATUSES.USER_CONFIRMED) await this.steps.goTo('finish', { isCorrection: true });
      else alertFailure(this.events, failure);
      return undefined;
    }
  }

  private setRememberCardsMode({ branchDeliveryTypeId }: Order): void {
    const { chosen, config, draft } = this;
    draft.isRememberCreditCardsMode = isRememberCardsMode(config, chosen, branchDeliveryTypeId!);
  }
}
