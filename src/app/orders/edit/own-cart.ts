import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { ShopperPlace } from '../../areas/shopper-place';
import { Cart } from '../../cart/cart';
import { cleanQuantity } from '../../cart/line';
import { beginNextCart, notOrdered } from '../../cart/ordered-cart';
import { CartExchange } from '../../cart/sync/cart-exchange';
import { CartSync } from '../../cart/sync/cart-sync';
import { amountOf, serverKey, serverLine, withAmount } from '../../cart/sync/server-line';
import type { CartLine } from '../../cart/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { inOneTab } from '../../frame/one-tab';
import { quietly } from '../../frame/quietly';
import { succeeds } from '../../frame/succeeds';
import { type EditNote, changeNote, editNote, replaceNote } from './edit-note';

/**
 * The shopper's own cart, while the shop's cart is for something else: a placed order that is edited, or what is packed in
 * the store. It stays with the server, and comes back together with the branch, the area and the way to deliver.
 */
@Injectable({ providedIn: 'root' })
export class OwnCart {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly place = inject(ShopperPlace);
  private readonly server = inject(CartExchange);
  private readonly sync = inject(CartSync);

  /** The next cart is for what is noted. */
  setAside(note: EditNote): void {
    const { ownCartId = this.cart.serverCartId, ownPlace = this.place.now } = editNote();
    replaceNote({ ...note, ownCartId, ownPlace });
    quietly(this.cart.clear(true));
  }

  /** The shopper is about to be led elsewhere. */
  notePlace(): void {
    changeNote({ ownPlace: editNote().ownPlace ?? this.place.now });
  }

  /**
   * What is in the cart by now comes along, on top of what the own one has. If that isn't there any more, as another device
   * has ordered it or merged it into this one, this is the shopper's own. Without `isFree` this one is left alone.
   */
  async bringBack(isFree = true): Promise<void> {
    await this.reading();
    // Two tabs would both take along the same.
    await inOneTab('ownCart', async () => {
      const { cart } = this;
      const { isInStore, ownCartId, ownPlace } = editNote();
      // The cart follows then, as the other branch may not sell what is in it.
      if (ownPlace && (await this.place.goBack(ownPlace))) await new Promise(() => undefined);
      changeNote({ ownPlace: undefined });
      const isThere =
        !!ownCartId && ownCartId !== cart.serverCartId && (await succeeds(this.server.askOther(ownCartId)));
      // Without a cart the app asks for the shopper's latest one meanwhile, which may be this.
      if (isThere && ownCartId !== cart.serverCartId) {
        const more = notOrdered(cart);
        // A wallet may still be paying for what is packed in the store.
        const cartToDelete = isInStore && !more.length ? undefined : cart.serverCartId;
        const moved = quietly(this.sync.moveTo(ownCartId, { cartToDelete }));
        if (more.length) cart.addLines(more, { cartLinesAddAlreadyFired: true }).catch(console.error);
        await moved;
      } else if (!isFree && !isThere) beginNextCart(cart, {});
      else quietly(cart.init());
      changeNote({ isInStore: undefined, ownCartId: undefined });
    });
  }

  /** In another branch the app starts anew: what has become of the order is read before that. */
  private async reading(): Promise<void> {
    const { branchId = this.chosen.branch?.id } = editNote().ownPlace ?? {};
    if (branchId === this.chosen.branch?.id) return;
    while (this.design.activeDialog?.options.role === 'alertdialog') await this.events.next('mDesign.closed');
  }

  /** The shopper doesn't want back what they have `seen` there. What others have put in since stays. */
  async drop(seen: CartLine[]): Promise<void> {
    const { ownCartId } = editNote();
    // Another device has ordered that cart meanwhile.
    if (!ownCartId) return;
    const { cart } = await this.server.askOther(ownCartId);
    const there = new Map(cart?.lines?.map(line => [serverKey(line), line]));
    const lines = seen.flatMap(line => {
      const now = there.get(line.id);
      const more = now && cleanQuantity(amountOf(now, line, true) - line.quantity);
      return more === undefined ? [] : withAmount(serverLine(line), Math.max(more, 0));
    });
    await this.server.askOther(ownCartId, lines);
  }
}
