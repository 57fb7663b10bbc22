import { Injectable, inject } from '@angular/core';
import { PLACING, isPaying } from '../cart/paying';
import { MDesign } from '../frame/dialogs/m-design';
import { onDevice } from '../frame/kept';
import { isUnderway } from '../frame/one-tab';
import { PENDING_PAYMENT, Reload } from '../frame/reload';
import { Destination } from '../frame/routing/destination';

/** The steps of the checkout. They store what was chosen, and continue after a reload. */
const CHECKOUT = 'app.cart.checkout.process';

/** Reloads the app without being asked by the shopper, unless they would lose something by that. */
@Injectable({ providedIn: 'root' })
export class StartAfresh {
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly reload = inject(Reload);

  /**
   * Reloads the app at the current screen, unless the shopper would lose something. Returns whether the app reloads. If
   * so, the caller mustn't call this again, because that would cancel the reload.
   *
   * Pass `isOver` if the shopper can no longer place the order that they have begun, for example because the branch has
   * closed. The app then also reloads during the checkout.
   */
  async reloadUnlessBusy({ isOver = false } = {}): Promise<boolean> {
    // The shopper may be placing an order or paying for one, on any screen and in any tab.
    if (await isUnderway(PLACING)) return false;
    // If the shopper is paying in a wallet's own window, the checkout has to stay open, because they return to it.
    const isGivenUp = isOver && this.destination.isAtOrGoingTo(CHECKOUT) && !onDevice.getItem(PENDING_PAYMENT);
    if (isGivenUp ? this.isBusy : this.wouldLoseWork) return false;
    this.reload.reload();
    return true;
  }

  /** Whether the shopper has begun something that a reload would lose, at least in part. */
  get wouldLoseWork(): boolean {
    const { destination } = this;
    return (isPaying(destination) && !destination.isAtOrGoingTo('app.cart.checkout.finish')) || this.isBusy;
  }

  private get isBusy(): boolean {
    return this.design.wouldReloadLoseDialog || isButtonBusy() || hasUnsentText();
  }
}

/** Whether the app is still doing what the shopper has tapped. The button has `aria-busy` meanwhile. */
const isButtonBusy = (): boolean => !!document.querySelector('button[aria-busy=true]');

/** Whether a changed field, or the one with the focus, contains text. The text may not have been sent yet. */
function hasUnsentText(): boolean {
  const { activeElement } = document;
  const fields = [...document.querySelectorAll<HTMLInputElement>('.ng-dirty:not(form, fieldset)')];
  if (activeElement?.matches(':read-write')) fields.push(activeElement as HTMLInputElement);
  return fields.some(({ value }) => value !== '');
}
