import { inject } from '@angular/core';
import { ChosenArea } from '../../../areas/chosen-area';
import { DELIVERY_TYPES } from '../../../areas/enums';
import { Cart } from '../../../cart/cart';
import { MDesign } from '../../../frame/dialogs/m-design';
import type { UpdateFailure } from '../../../orders/already-placed';
import { Unknown } from '../../../orders/order-attempt';
import { OrderUpdates, UpdateRequest } from '../../../orders/order-updates';
import type { Order } from '../../../orders/types';
import { PaymentsService } from '../../payments/payments-service';
import type { PayOptions } from '../../payments/types';
import { type After, OrderLookup } from '../../submission/order-lookup';
import { branchAddress, payWithPin } from '../../submission/payment-pages';
import { TotalCheck } from '../../submission/total-check';
import type { UpdateOrderCtrl } from '../update';
import { type EbtChange, type Resplit, updateSums } from './resplit';

/** Updates an order that an EBT card pays a part of. Only what the card pays more takes its PIN. */
export class ResplitSubmission {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly design = inject(MDesign);
  private readonly lookup = inject(OrderLookup);
  private readonly payments = inject(PaymentsService);
  private readonly totals = inject(TotalCheck);
  private readonly updates = inject(OrderUpdates);

  constructor(private readonly frame: UpdateOrderCtrl) {}

  /** Answers whether the order is updated; what went wrong has been told. */
  async submit(resplit: Resplit): Promise<boolean> {
    const { frame } = this;
    if (frame.checkoutInProgress || !frame.checkOrder()) return false;
    frame.checkoutInProgress = true;
    const after = await this.lookup.alone(() => this.update(resplit)).finally(() => (frame.checkoutInProgress = false));
    await after?.();
    return !frame.order;
  }

  private async update(resplit: Resplit): Promise<After> {
    const { cart, frame, totals, updates } = this;
    const { entered, order, summary } = resplit;
    const total = () => updateSums(order, cart.total, entered, cart.getEBTEligible()).summary.finalTotal;
    const check = () => totals.check(summary.finalTotal, total);
    let request: UpdateRequest | undefined;
    try {
      await check();
      request = await this.prepare(resplit);
      // A closed PIN page has sent nothing.
      if (!request) return undefined;
      if (request.payments) await check();
    } catch {
      // What the cards pay of another total, the shopper says anew.
      return () => (total() === summary.finalTotal ? undefined : frame.goToStep('ebt-payment'));
    }
    try {
      const { ebtBalance } = await updates.send(resplit.order, request);
      frame.order = null;
      frame.resplit = { ...resplit, ebtBalance };
      await updates.end();
    } catch (failure) {
      if (failure instanceof Unknown) throw failure;
      return () => updates.tell(failure as UpdateFailure);
    }
    return () => frame.goToState(`${frame.updateType().stateBase}.ebt-finish`, { location: 'replace' });
  }

  private async prepare({ changes, order, summary }: Resplit): Promise<UpdateRequest | undefined> {
    const payments: EbtChange[] = [];
    for (const change of changes) {
      const token = change.chargeType === 'charge' ? await this.askPin(change, order) : undefined;
      if (change.chargeType === 'charge' && !token) return undefined;
      payments.push({ ...change, token });
    }
    const { finalTotal, ebtSnapTaxSaved, ebtWeightDeposit, creditCardReminder } = summary;
    return {
      ...this.updates.request(order.id),
      payments: payments.length ? payments : null,
      totalUpdateOrderAmount: finalTotal,
      ...{ ebtSnapTaxSaved, ebtWeightDeposit, creditCardReminder },
      ...this.updates.newSlot(order.id),
    };
  }

  /** Nothing when the shopper closes the page. */
  private askPin({ typeId, creditCardId }: EbtChange, order: Order): Promise<string | undefined> {
    const { addressText, city, zipCode, branchDeliveryTypeId } = order;
    const isPickup = branchDeliveryTypeId === DELIVERY_TYPES.PICKUP;
    const home = branchDeliveryTypeId === DELIVERY_TYPES.DELIVERY ? { addressText, city, zipCode } : undefined;
    const options: PayOptions = { creditCardId, address: isPickup ? branchAddress(this.chosen) : home, isPickup };
    return payWithPin(typeId!, options, this.payments, this.design).catch(() => undefined);
  }
}
