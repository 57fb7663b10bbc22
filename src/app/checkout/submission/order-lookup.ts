import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import { MDesign } from '../../frame/dialogs/m-design';
import { ifFree } from '../../frame/one-tab';
import { OrderAttempt, OutcomeUnknown } from '../../payments/order-attempt';
import { OrderEnd } from './order-end';

/** One order is placed, changed or looked for at a time, in all tabs. */
const PLACING = 'order';

/** What is to come once the shopper may move again. */
export type After = (() => unknown) | undefined;

/** Finds out what has become of an order, or of its change, whose answer was lost, and tells the shopper. */
@Injectable({ providedIn: 'root' })
export class OrderLookup {
  private readonly attempt = inject(OrderAttempt);
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly end = inject(OrderEnd);

  /** By itself, or because the shopper is about to go on: then they hear of it when nobody can say. */
  async look(isAsked = false): Promise<void> {
    void this.attempt.release();
    if (!this.attempt.open) return;
    const found = await ifFree(PLACING, () => this.settle()).catch(() => 'unknown' as const);
    if (typeof found === 'function') await found();
    else if (isAsked && found === 'unknown') await this.tell();
  }

  /** Another device has ordered the cart that was about to be ordered here. */
  async show(id: number, cartId: number): Promise<void> {
    const show = () => this.end.show({ id, isCreditCardLoyalty: null, orderExists: true }, { cartId });
    if ((await ifFree(PLACING, async () => true)) === true) await show();
  }

  /**
   * Whatever moves money for an order goes through here: it begins when it is known how the last one ended, and no other
   * tab does the like meanwhile. When an order turns out to be placed or changed, its screen is what comes instead.
   */
  async alone(work: () => Promise<After>): Promise<After> {
    const tell = () => this.tell();
    try {
      const after = await ifFree(PLACING, async () => (await this.settle()) ?? this.try(work));
      return after === 'busy' ? tell : after;
    } catch (failure) {
      if (failure instanceof OutcomeUnknown) return tell;
      throw failure;
    }
  }

  /** Whether the way is free for another order; else the shopper has been told why not. */
  async isFree(): Promise<boolean> {
    let isFree = false;
    const after = await this.alone(async () => void (isFree = true));
    await after?.();
    return isFree;
  }

  /** A payment page may have placed the order before it was closed. */
  private async try(work: () => Promise<After>): Promise<After> {
    try {
      return await work();
    } catch (failure) {
      const show = failure instanceof OutcomeUnknown ? undefined : await this.settle();
      if (!show) throw failure;
      return show;
    }
  }

  /**
   * Answers what shows the order, if there is one. That waits for open dialogs, and other tabs shall not wait for those.
   * Fails with `OutcomeUnknown`.
   */
  private async settle(): Promise<After> {
    const { open } = this.attempt;
    const id = await this.attempt.find();
    if (!id) return undefined;
    if (open!.orderId) return () => this.end.showChange(open!);
    return () => this.end.show({ id, isCreditCardLoyalty: null, orderExists: true }, open);
  }

  private async tell(): Promise<void> {
    const content = "Your last order is being looked for: we don't know yet whether it has arrived.";
    const isAgain = await this.design.confirm({ content, ok: 'Retry', cancel: 'close' });
    if (!isAgain) return;
    await this.look(true);
    // Another tab knew, and the cart may have become that order. As long as nobody knows, it stays as it is.
    if (!this.attempt.open) this.cart.init().catch(() => undefined);
  }
}
