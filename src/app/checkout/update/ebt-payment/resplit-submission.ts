import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../../../areas/chosen-area';
import { DELIVERY_TYPES } from '../../../areas/enums';
import { Cart } from '../../../cart/cart';
import type { UpdateFailure } from '../../../payments/already-placed';
import { OrderAttempt, OutcomeUnknown } from '../../../payments/order-attempt';
import { OrderEdit } from '../../../orders/edit/order-edit';
import { OrderUpdates, UpdateRequest } from '../../../orders/edit/order-updates';
import type { Order } from '../../../orders/types';
import type { PayOptions } from '../../../payments/types';
import { EbtPins } from '../../../payments/ebt-pins';
import { type After, OrderLookup } from '../../submission/order-lookup';
import { branchAddress } from '../../../payments/payment-pages';
import { TotalCheck } from '../../../payments/total-check';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';
import { type Resplit, updateSums } from './resplit';

/** Updates an order that an EBT card pays a part of. Only what the card pays more takes its PIN. */
@Injectable()
export class ResplitSubmission {
  private readonly attempt = inject(OrderAttempt);
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly draft = inject(UpdateDraft);
  private readonly edit = inject(OrderEdit);
  private readonly lookup = inject(OrderLookup);
  private readonly pins = inject(EbtPins);
  private readonly steps = inject(UpdateSteps);
  private readonly totals = inject(TotalCheck);
  private readonly updates = inject(OrderUpdates);

  /** Answers whether the order is updated; what went wrong has been told. */
  async submit(resplit: Resplit): Promise<boolean> {
    const { draft, steps } = this;
    if (steps.isSending || !steps.checkOrder()) return false;
    steps.isSending = true;
    const after = await this.lookup.alone(() => this.update(resplit)).finally(() => (steps.isSending = false));
    await after?.();
    return !draft.order;
  }

  private async update(resplit: Resplit): Promise<After> {
    const { attempt, cart, draft, edit, steps, totals, updates } = this;
    const { entered, order, summary } = resplit;
    const total = () => updateSums(order, cart.total, entered, cart.getEBTEligible()).summary.finalTotal;
    const check = () => totals.check(summary.finalTotal, total);
    let request: UpdateRequest;
    try {
      await check();
      request = await this.prepare(resplit);
      if (request.payments) await check();
    } catch {
      // A PIN page was left, or the order costs something else by now: nothing was sent.
      attempt.failed();
      // What the cards pay of another total, the shopper says anew.
      return () => (total() === summary.finalTotal ? undefined : steps.goTo('ebt-payment'));
    }
    try {
      const { ebtBalance } = await updates.send(order, request);
      draft.order = null;
      draft.resplit = { ...resplit, ebtBalance };
      await edit.end('saved');
    } catch (failure) {
      if (failure instanceof OutcomeUnknown) throw failure;
      return () => edit.tell(failure as UpdateFailure);
    }
    return () => steps.goTo('ebt-finish', { isCorrection: true });
  }

  /** Asks for the PINs. */
  private async prepare({ changes, order, summary }: Resplit): Promise<UpdateRequest> {
    const payments = changes.map(change => ({ ...change }));
    const { finalTotal, ebtSnapTaxSaved, ebtWeightDeposit, creditCardReminder } = summary;
    const request: UpdateRequest = {
      ...this.updates.request(order.id),
      payments: payments.length ? payments : null,
      totalUpdateOrderAmount: finalTotal,
      ...{ ebtSnapTaxSaved, ebtWeightDeposit, creditCardReminder },
      ...this.updates.newSlot(),
    };
    const charges = payments.filter(({ chargeType }) => chargeType === 'charge');
    await this.pins.approve(charges, this.pinOptions(order), () => this.updates.note(order, request));
    return request;
  }

  private pinOptions({ addressText, city, zipCode, branchDeliveryTypeId }: Order): PayOptions {
    const isPickup = branchDeliveryTypeId === DELIVERY_TYPES.PICKUP;
    const home = branchDeliveryTypeId === DELIVERY_TYPES.DELIVERY ? { addressText, city, zipCode } : undefined;
    return { address: isPickup ? branchAddress(this.chosen) : home, isPickup };
  }
}
