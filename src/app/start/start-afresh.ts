import { Injectable, inject } from '@angular/core';
import { PLACING, isPaying } from '../cart/paying';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { ifFree } from '../frame/one-tab';
import { Reload } from '../frame/reload';
import { Destination } from '../frame/routing/destination';
import { wait } from '../frame/wait';

const A_MOMENT = 300;

/** The app begins anew by itself where the shopper is, but never at their cost. */
@Injectable({ providedIn: 'root' })
export class StartAfresh {
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly reload = inject(Reload);
  private readonly urlDialogs = inject(QvDialogUrlManager);

  /** Does nothing while there is something that would get lost: whoever calls tries again later. */
  async start(): Promise<void> {
    // An order may be on its way, or its payment at the bank, wherever the shopper is.
    const begin = async () => (this.isHalfDone ? undefined : ifFree(PLACING, async () => this.reload.reload()));
    if ((await begin()) !== 'busy') return;
    // The cart only looks whether it is free, as it does whenever the shopper comes back.
    await wait(A_MOMENT);
    await begin();
  }

  /** The shopper has begun what isn't kept, or not all of it. A dialog that the address names opens again. */
  get isHalfDone(): boolean {
    const { design, urlDialogs, destination } = this;
    const isAsked = !!design.activeDialog && !(urlDialogs.isOnTop && design.openDialogs.length === 1);
    const isOrdering = isPaying(destination) && !destination.isFor('app.cart.checkout.finish');
    return isAsked || isOrdering || isWorking() || isTyping();
  }
}

/** What was pressed is being done: a button says so. */
const isWorking = (): boolean => !!document.querySelector('[aria-busy=true]');

/** Something has been typed that wasn't sent: forms mark their fields, and take the mark away once they are saved. */
function isTyping(): boolean {
  const { activeElement } = document;
  const fields = [...document.querySelectorAll<HTMLInputElement>('.ng-dirty:not(form, fieldset)')];
  if (activeElement?.matches(':read-write')) fields.push(activeElement as HTMLInputElement);
  return fields.some(({ value }) => value !== '');
}
