import { Injectable, inject } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { ifFree } from '../../frame/one-tab';
import { OrderAttempt } from './order-attempt';
import { OrderEnd } from './order-end';

/** One order is placed or looked for at a time, in all tabs. */
export const PLACING = 'order';

/** Finds out what has become of an order whose answer was lost, and tells the shopper. */
@Injectable({ providedIn: 'root' })
export class OrderLookup {
  private readonly attempt = inject(OrderAttempt);
  private readonly design = inject(MDesign);
  private readonly end = inject(OrderEnd);

  /** By itself, or because the shopper is about to go on: then they hear of it when nobody can say. */
  async look(isAsked = false): Promise<void> {
    void this.attempt.release();
    if (!this.attempt.open) return;
    const found = await ifFree(PLACING, () => this.settle()).catch(() => 'unknown' as const);
    if (isAsked && found === 'unknown') await this.tell();
  }

  /** Another device has ordered the cart that was about to be ordered here. */
  async show(id: number, cartId: number): Promise<void> {
    await ifFree(PLACING, () => this.end.show({ id, isCreditCardLoyalty: null, orderExists: true }, { cartId }));
  }

  /** True when the order is placed: its screen shows. Fails when nobody can say. */
  async settle(): Promise<boolean> {
    const { open } = this.attempt;
    const id = await this.attempt.find();
    if (id) await this.end.show({ id, isCreditCardLoyalty: null, orderExists: true }, open);
    return !!id;
  }

  async tell(): Promise<void> {
    const content = "Your last order is being looked for: we don't know yet whether it has arrived.";
    const isAgain = await this.design.confirm({ content, ok: 'Retry', cancel: 'close' });
    if (isAgain) await this.look(true);
  }
}
