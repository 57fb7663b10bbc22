import { Injectable, inject } from '@angular/core';
import { CONFIRMED_AGE_KEY } from '../account/enums';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import { Cart } from './cart';
import type { CartLine } from './types';

/** Stored instead of the confirmed age when the age dialog opens, until the shopper answers it. */
const ASKING = '0';

const isAboveConfirmedAge = ({ product }: CartLine): boolean =>
  (product.branch?.ageRestriction ?? 0) > Number(onDevice.getItem(CONFIRMED_AGE_KEY));

/**
 * Asks shoppers to confirm their age, for example when they add an age-restricted product. If they say "no", the
 * product is removed.
 */
@Injectable({ providedIn: 'root' })
export class AgeCheck {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly events = inject(Events);

  /**
   * Settles when all age dialogs have closed. They open one after another. Await this before opening another screen.
   * Otherwise, that would close the dialog for a product that was just added, and the product would be removed.
   */
  allAnswered: Promise<unknown> = Promise.resolve();

  /** Begins to ask for the shopper's age when age-restricted products are added to the cart. */
  startChecking(): void {
    const lines = Object.values(this.cart.lines);
    const oldest = Math.max(0, ...lines.map(({ product }) => product.branch?.ageRestriction ?? 0));
    const confirmed = onDevice.getItem(CONFIRMED_AGE_KEY);
    // The last age dialog wasn't answered, for example because the page was closed.
    if (confirmed === ASKING) this.askForAge(lines);
    // This device doesn't know the shopper's age yet. Assumes that they have confirmed it, perhaps on another device,
    // for the products that are already in the cart.
    else if (!confirmed && oldest) onDevice.setItem(CONFIRMED_AGE_KEY, String(oldest));
    this.events.on('cart.lines.add', ({ lines, isNew }) => {
      // Lines that aren't new mostly come from another device. The shopper has to confirm their age for them only
      // before ordering.
      if (isNew || this.isInCheckout) this.askForAge(lines, isNew);
    });
    this.events.on('cart.checked', () => {
      if (this.isInCheckout) this.askForAge(Object.values(this.cart.lines));
    });
  }

  private get isInCheckout(): boolean {
    return this.destination.isAtOrGoingTo('app.cart.checkout.process');
  }

  /**
   * Opens the age dialog for each line that needs it. If the shopper answers "no", the line is removed. If they close
   * the dialog without an answer, only a new line is removed.
   */
  askForAge(lines: CartLine[], isNew = false): void {
    for (const line of lines) this.allAnswered = this.allAnswered.then(() => this.confirmAgeOrRemove(line, isNew));
  }

  /**
   * Opens the dialog for each product in the cart that needs a higher age than the shopper has confirmed. Returns
   * whether the cart may be ordered. It may not if a dialog has closed without an answer, for example because its code
   * couldn't be loaded.
   */
  async confirmCart(): Promise<boolean> {
    this.askForAge(this.cart.getLines());
    await this.allAnswered;
    return !this.cart.getLines().some(isAboveConfirmedAge);
  }

  private async confirmAgeOrRemove(line: CartLine, isNew: boolean): Promise<void> {
    const ageLimit = line.product.branch?.ageRestriction;
    const confirmed = onDevice.getItem(CONFIRMED_AGE_KEY);
    // The line may have been removed while the dialog for another line was open.
    if (!this.cart.lines[line.id] || !isAboveConfirmedAge(line)) return;
    const load = () => import('./dialogs/age-restriction').then(m => m.AgeRestrictionDialog);
    onDevice.setItem(CONFIRMED_AGE_KEY, ASKING);
    const options = { clickOutsideToClose: isNew, escapeToClose: isNew };
    const answer = await quietly(this.design.dialog<unknown, boolean>({ load, inputs: { ageLimit }, ...options }));
    if (answer) return onDevice.setItem(CONFIRMED_AGE_KEY, String(ageLimit));
    // The dialog has closed without an answer, for example because its code couldn't be loaded. A product that was in
    // the cart before stays there, and the dialog opens again before the order. A new product is removed below, unless
    // the shopper has confirmed their age in another tab.
    if (answer === undefined && (!isNew || !isAboveConfirmedAge(line))) return;
    this.cart.removeLine(line, true);
    if (Number(confirmed)) return onDevice.setItem(CONFIRMED_AGE_KEY, confirmed!);
    // Deletes `ASKING`, unless the cart has another age-restricted product. If no value was stored, `startChecking`
    // would assume that the shopper has confirmed their age for that product.
    if (!this.cart.getLines().some(isAboveConfirmedAge)) onDevice.removeItem(CONFIRMED_AGE_KEY);
  }
}
