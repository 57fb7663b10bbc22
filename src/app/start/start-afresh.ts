import { Injectable, inject } from '@angular/core';
import { PLACING, isPaying } from '../cart/paying';
import { MDesign } from '../frame/dialogs/m-design';
import { onDevice } from '../frame/kept';
import { isUnderway } from '../frame/one-tab';
import { PENDING_PAYMENT, Reload } from '../frame/reload';
import { Destination } from '../frame/routing/destination';

/** It keeps what was chosen in it, and goes on from there. */
const CHECKOUT = 'app.cart.checkout.process';

/** The app begins anew by itself where the shopper is, but never at their cost. */
@Injectable({ providedIn: 'root' })
export class StartAfresh {
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly reload = inject(Reload);

  /**
   * Does nothing while there is something that would get lost: whoever calls tries again later. Answers whether the page is
   * on its way; another try would break it off. `isOver` says that nothing can be ordered any more as it was begun.
   */
  async start({ isOver = false } = {}): Promise<boolean> {
    // An order may be on its way, or its payment at the bank, wherever the shopper is.
    if (await isUnderway(PLACING)) return false;
    // Who pays in a wallet's own window comes back to hear that the order is placed.
    const isGivenUp = isOver && this.destination.isFor(CHECKOUT) && !onDevice.getItem(PENDING_PAYMENT);
    if (isGivenUp ? this.isBusy : this.isHalfDone) return false;
    this.reload.reload();
    return true;
  }

  /** The shopper has begun what isn't kept, or not all of it. */
  get isHalfDone(): boolean {
    const { destination } = this;
    return (isPaying(destination) && !destination.isFor('app.cart.checkout.finish')) || this.isBusy;
  }

  private get isBusy(): boolean {
    return this.design.isAsking || isWorking() || isTyping();
  }
}

/** What was pressed is being done: a button says so. */
const isWorking = (): boolean => !!document.querySelector('button[aria-busy=true]');

/** Something has been typed that wasn't sent: forms mark their fields, and take the mark away once they are saved. */
function isTyping(): boolean {
  const { activeElement } = document;
  const fields = [...document.querySelectorAll<HTMLInputElement>('.ng-dirty:not(form, fieldset)')];
  if (activeElement?.matches(':read-write')) fields.push(activeElement as HTMLInputElement);
  return fields.some(({ value }) => value !== '');
}
