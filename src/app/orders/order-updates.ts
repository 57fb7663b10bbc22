import { Injectable, inject } from '@angular/core';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import type { OrderPayment } from '../checkout/payments/types';
import { Api } from '../frame/api/api';
import { isOutage } from '../frame/api/outage';
import type { RequestError } from '../frame/api/types';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { translate } from '../frame/filters/translate';
import { type UpdateFailure, alreadyPlaced } from './already-placed';
import { getNewTimeSlotData } from './edit-policy';
import { Orders } from './orders';
import type { CancelAnswer } from './types';

/** What a placed order is to become, as the back end takes it from every screen that updates orders. */
export interface UpdateRequest {
  /** The cart that holds the changed lines. */
  newCartId?: number;
  orderId?: number;
  skipActiveProductsValidation?: true;
  /** Instead of those: the shopper has approved what the store changed. */
  userConfirmationToken?: string;
  newAreaDeliveryTimeId?: number | null;
  newDate?: string | null;
  payments?: (OrderPayment & { chargeType?: 'charge' | 'refund' })[] | null;
  payment?: OrderPayment | null;
  totalUpdateOrderAmount?: number;
  ebtSnapTaxSaved?: number;
  ebtWeightDeposit?: number;
  /** What the order's credit card is left with. */
  creditCardReminder?: number;
  isEnableUpdateTimeSlot?: boolean;
  isChangeDeliveryTime?: boolean;
}

/** The updated order, and what is on the EBT card then. */
export interface UpdateAnswer extends CancelAnswer {
  id: number;
}

/** Sends the order that the cart edits as it is now, and ends the edit, whichever screen leads there. */
@Injectable({ providedIn: 'root' })
export class OrderUpdates {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly orders = inject(Orders);
  private readonly user = inject(User);

  /** Paid for and sent; whether it arrived isn't known. */
  private unanswered?: { orderId: number; data: UpdateRequest };

  constructor() {
    this.events.on('logout', () => (this.unanswered = undefined));
  }

  /**
   * An update of the order that is paid for, and whose answer was lost. It is sent again before the shopper pays in
   * another way, who would pay twice otherwise.
   */
  findUnanswered(orderId: number): UpdateRequest | undefined {
    const { unanswered, cart } = this;
    if (unanswered?.orderId !== orderId) return undefined;
    const { newCartId = cart.serverCartId } = unanswered.data;
    return newCartId === cart.serverCartId ? unanswered.data : undefined;
  }

  /** The part that all have in common. */
  request(orderId: number): UpdateRequest {
    const newCartId = this.cart.serverCartId;
    return { newCartId, orderId, skipActiveProductsValidation: true };
  }

  /** The slot chosen for the order since. */
  newSlot(orderId: number): Pick<UpdateRequest, 'newAreaDeliveryTimeId' | 'newDate'> {
    const { newAreaDeliveryTimeId = null, newDate = null } = getNewTimeSlotData(orderId, this.cart.serverCartId) ?? {};
    return { newAreaDeliveryTimeId, newDate };
  }

  /** One whose answer was lost may be sent again: the order isn't updated twice. */
  send(data: UpdateRequest): Promise<UpdateAnswer> {
    const url = '/v2/retailers/:rid/branches/:bid/users/:uid/_checkoutUpdate';
    return this.post(url, data.orderId!, data);
  }

  /** The same for what the shopper has approved. */
  async sendApproved(orderId: number, data: UpdateRequest): Promise<void> {
    await this.post(`/v2/retailers/:rid/orders/${orderId}/_finishUserConfirm`, orderId, data);
  }

  private async post(url: string, orderId: number, data: UpdateRequest): Promise<UpdateAnswer> {
    this.unanswered = undefined;
    try {
      return await this.api.request({ method: 'POST', url, data }, { hideError: true });
    } catch (error) {
      const id = alreadyPlaced(error as UpdateFailure);
      if (id) return { id };
      if (isOutage(error) && (data.payment || data.payments)) this.unanswered = { orderId, data };
      throw error;
    }
  }

  /** The cart has become the order: the shopper begins another. */
  async end(): Promise<void> {
    // The one that the screens remember is out of date.
    this.orders.orderInEdit = this.orders.lastOrder = null;
    this.orders.leaveCart(true);
    if (this.user.isCreditCustomer) await this.user.getUserSettings(true).catch(() => undefined);
  }

  /**
   * What is refused stays in edit, so that the shopper can change it, and so does what got no answer: nobody knows yet
   * what became of it. After anything else the edit has ended, and `leave` is called before the shopper is told.
   */
  async recover(failure: UpdateFailure, leave?: () => Promise<unknown>): Promise<void> {
    const { statusCode, response } = failure;
    const isOpen = statusCode === 400 || (isOutage(failure) && !response?.error);
    // The edit may have ended elsewhere, which the cart finds out.
    if (statusCode === 400) void this.cart.init();
    if (!isOpen) {
      this.unanswered = undefined;
      if (statusCode === 401) this.forgetEdit();
      else await this.giveUp();
      await leave?.();
    }
    if (response?.error && statusCode !== 300 && statusCode !== 401) {
      if (response.code === 'creditCustomerLimited') await this.cart.checkUserCreditLimited(true);
      else await this.design.alert(`${translate('Update order failed')}.\n${translate(response.error)}`);
    } else this.tell(failure);
  }

  /** By the central alert. */
  tell(failure: UpdateFailure): void {
    const apiOptions = { ...failure.apiOptions, hideError: false };
    this.events.emit('qvApi.error', { ...failure, apiOptions } as RequestError);
  }

  /** The shopper goes on with their own cart, and the order stays as it was. */
  async giveUp(orderId?: number): Promise<void> {
    try {
      await this.orders.cancelEdit(orderId);
    } catch {
      return this.forgetEdit();
    }
    this.orders.leaveCart(false);
  }

  /** The back end keeps what it still takes for an edit, and the cart finds it there again. */
  private forgetEdit(): void {
    this.orders.orderInEdit = null;
    this.orders.leaveCart(true);
  }
}
