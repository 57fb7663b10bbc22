import { Injectable, inject } from '@angular/core';
import { CONFIRMED_AGE_KEY } from '../account/enums';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import { Cart } from './cart';
import type { CartLine } from './types';

/** In place of an age: the question has no answer yet. */
const ASKING = '0';

/** Asks who adds a product for grown-ups how old they are; without a yes it leaves the cart. */
@Injectable({ providedIn: 'root' })
export class AgeCheck {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly events = inject(Events);

  /** One question after another. */
  private questions: Promise<unknown> = Promise.resolve();

  /** Who adds lines and leads to another screen waits for this: leaving would close the question, which is a no. */
  get answered(): Promise<unknown> {
    return this.questions;
  }

  /**
   * Whoever has a restricted product in the cart already has confirmed it, perhaps on another device, unless the page was left
   * at the question.
   */
  start(): void {
    const lines = Object.values(this.cart.lines);
    const oldest = Math.max(0, ...lines.map(({ product }) => product.branch?.ageRestriction ?? 0));
    const confirmed = onDevice.getItem(CONFIRMED_AGE_KEY);
    if (confirmed === ASKING) this.ask(lines);
    else if (!confirmed && oldest) onDevice.setItem(CONFIRMED_AGE_KEY, String(oldest));
    this.events.on('cart.lines.add', ({ lines, isSecondTime }) => {
      // What the server's cart brings was put in elsewhere. Who orders it here is asked on the way.
      const isNew = isSecondTime === undefined;
      if (isNew || this.isOrdering) this.ask(lines, isNew);
    });
    this.events.on('cart.checked', () => {
      if (this.isOrdering) this.ask(Object.values(this.cart.lines));
    });
  }

  private get isOrdering(): boolean {
    return this.destination.isFor('app.cart.checkout.process');
  }

  /** Who waves the question away doesn't put the product in. One that was in the cart before leaves it only by a no. */
  ask(lines: CartLine[], isNew = false): void {
    for (const line of lines) this.questions = this.questions.then(() => this.check(line, isNew));
  }

  private async check(line: CartLine, isNew: boolean): Promise<void> {
    const ageLimit = line.product.branch?.ageRestriction;
    const confirmed = onDevice.getItem(CONFIRMED_AGE_KEY);
    // It may have left the cart while another question was open.
    if (!this.cart.lines[line.id] || !ageLimit || ageLimit <= Number(confirmed)) return;
    const load = () => import('./dialogs/age-restriction').then(m => m.AgeRestrictionDialog);
    onDevice.setItem(CONFIRMED_AGE_KEY, ASKING);
    const options = { clickOutsideToClose: isNew, escapeToClose: isNew };
    const answer = await quietly(this.design.dialog<unknown, boolean>({ load, inputs: { ageLimit }, ...options }));
    if (answer) return onDevice.setItem(CONFIRMED_AGE_KEY, String(ageLimit));
    // "Back" may have closed it with a dialog below, or its code be out of reach: it is asked again before the order.
    if (answer === undefined && !isNew) return;
    this.cart.removeLine(line, true);
    if (Number(confirmed)) onDevice.setItem(CONFIRMED_AGE_KEY, confirmed!);
    else onDevice.removeItem(CONFIRMED_AGE_KEY);
  }
}
