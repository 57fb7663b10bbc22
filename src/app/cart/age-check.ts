import { Injectable, inject } from '@angular/core';
import { CONFIRMED_AGE_KEY } from '../account/enums';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { Cart } from './cart';
import type { CartLine } from './types';

/** Asks who adds a product for grown-ups how old they are; without a yes it leaves the cart. */
@Injectable({ providedIn: 'root' })
export class AgeCheck {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);

  /** One question after another. */
  private questions: Promise<unknown> = Promise.resolve();

  /** Who adds lines and leads to another screen waits for this: leaving would close the question, which is a no. */
  get answered(): Promise<unknown> {
    return this.questions;
  }

  /** Whoever has a restricted product in the cart already has confirmed it. */
  start(): void {
    const ages = Object.values(this.cart.lines).map(({ product }) => product.branch?.ageRestriction ?? 0);
    const oldest = Math.max(0, ...ages);
    if (!localStorage.getItem(CONFIRMED_AGE_KEY) && oldest) localStorage.setItem(CONFIRMED_AGE_KEY, String(oldest));
    this.events.on('cart.lines.add', ({ lines }) => {
      for (const line of lines) this.questions = this.questions.then(() => this.check(line));
    });
  }

  private async check(line: CartLine): Promise<void> {
    const ageLimit = line.product.branch?.ageRestriction;
    // It may have left the cart while another question was open.
    if (!this.cart.lines[line.id] || !ageLimit || ageLimit <= Number(localStorage.getItem(CONFIRMED_AGE_KEY))) return;
    const load = () => import('./dialogs/age-restriction').then(m => m.AgeRestrictionDialog);
    try {
      await this.design.dialog({ load, inputs: { ageLimit } });
      localStorage.setItem(CONFIRMED_AGE_KEY, String(ageLimit));
    } catch {
      this.cart.removeLine(line, true);
    }
  }
}
