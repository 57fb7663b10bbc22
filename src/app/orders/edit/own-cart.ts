import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { ShopperPlace } from '../../areas/shopper-place';
import { Cart } from '../../cart/cart';
import { roundQuantity } from '../../cart/line';
import { beginNextCart, linesBeyond } from '../../cart/ordered-cart';
import { CartExchange } from '../../cart/sync/cart-exchange';
import { CartSync } from '../../cart/sync/cart-sync';
import { quantityInChosenUnit, serverKey, toServerLine, withQuantity } from '../../cart/sync/server-line';
import type { CartLine } from '../../cart/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { runExclusively } from '../../frame/one-tab';
import { quietly } from '../../frame/quietly';
import { succeeds } from '../../frame/succeeds';
import { type EditNote, changeNote, editNote, replaceNote } from './edit-note';

/**
 * Sets the shopper's own cart aside while the app uses another cart: for an order being edited, or for what the shopper
 * packs in the store (Pick & Go). The shopper's own cart stays at the server. It comes back together with their branch,
 * area and delivery mode.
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

  /** Sets the shopper's own cart aside. The next cart is for the edit, or for Pick & Go, as `note` says. */
  setAside(note: EditNote): void {
    const { ownCartId = this.cart.serverCartId, ownPlace = this.place.currentPlace } = editNote();
    replaceNote({ ...note, ownCartId, ownPlace });
    quietly(this.cart.clear(true));
  }

  /** Stores the shopper's branch, area and delivery mode, because the app is about to switch to those of an order. */
  notePlace(): void {
    changeNote({ ownPlace: editNote().ownPlace ?? this.place.currentPlace });
  }

  /**
   * Switches back to the shopper's own cart, and adds the products of the current cart to it. If another device has
   * ordered or merged their own cart meanwhile, the current cart becomes their own. But if `isFree` is false, the back
   * end may still be editing an order in the current cart, so its products move to a new cart.
   */
  async restorePlaceAndCart(isFree = true): Promise<void> {
    await this.waitUntilAlertsClosed();
    // If two tabs did this at the same time, both would add the products of the current cart.
    await runExclusively('ownCart', async () => {
      const { cart } = this;
      const { isInStore, ownCartId, ownPlace } = editNote();
      // If the app is about to reload in the shopper's branch, their cart comes back after that, because the order's
      // branch may not sell what is in it.
      if (ownPlace && (await this.place.restorePlace(ownPlace))) await new Promise(() => undefined);
      changeNote({ ownPlace: undefined });
      const isThere =
        !!ownCartId && ownCartId !== cart.serverCartId && (await succeeds(this.server.requestOtherCart(ownCartId)));
      // During the request, the app may have switched to the shopper's own cart by itself: if it has no cart, it asks
      // for their latest one.
      if (isThere && ownCartId !== cart.serverCartId) {
        const more = linesBeyond(cart);
        // Don't delete the Pick & Go cart, because a wallet may still be paying for it.
        const cartToDelete = isInStore && !more.length ? undefined : cart.serverCartId;
        const moved = quietly(this.sync.switchToCart(ownCartId, { cartToDelete }));
        if (more.length) cart.addLines(more, { cartLinesAddAlreadyFired: true }).catch(console.error);
        await moved;
      } else if (!isFree && !isThere) beginNextCart(cart, {});
      else quietly(cart.init());
      changeNote({ isInStore: undefined, ownCartId: undefined });
    });
  }

  /**
   * If the app has to reload for the shopper's branch, waits until the shopper has closed the alerts that tell what has
   * become of the order.
   */
  private async waitUntilAlertsClosed(): Promise<void> {
    const { branchId = this.chosen.branch?.id } = editNote().ownPlace ?? {};
    if (branchId === this.chosen.branch?.id) return;
    while (this.design.activeDialog?.options.role === 'alertdialog') await this.events.next('mDesign.closed');
  }

  /**
   * Removes the lines that the shopper has `seen` from their own cart, because they have agreed to lose them. What
   * other devices have added since then stays.
   */
  async removeSeenLines(seen: CartLine[]): Promise<void> {
    const { ownCartId } = editNote();
    // If another device has ordered the shopper's own cart meanwhile, there is nothing to remove.
    if (!ownCartId) return;
    const { cart } = await this.server.requestOtherCart(ownCartId);
    const there = new Map(cart?.lines?.map(line => [serverKey(line), line]));
    const lines = seen.flatMap(line => {
      const now = there.get(line.id);
      const more = now && roundQuantity(quantityInChosenUnit(now, line, true) - line.quantity);
      return more === undefined ? [] : withQuantity(toServerLine(line), Math.max(more, 0));
    });
    await this.server.requestOtherCart(ownCartId, lines);
  }
}
