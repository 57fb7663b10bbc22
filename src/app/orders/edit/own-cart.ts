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
import { Orders } from '../orders';
import { type EditNote, changeNote, editNote, replaceNote } from './edit-note';

/**
 * Sets the shopper's own cart aside while the app uses another cart: for an order being edited, or for Pick & Go, where
 * shoppers choose their products in a branch. The shopper's own cart stays at the back end. It comes back together with
 * their branch, area and delivery mode.
 */
@Injectable({ providedIn: 'root' })
export class OwnCart {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly orders = inject(Orders);
  private readonly place = inject(ShopperPlace);
  private readonly server = inject(CartExchange);
  private readonly sync = inject(CartSync);

  /**
   * Stores which cart, branch and area are the shopper's own, and stops using that cart. `note` tells what the next
   * cart is for: the edit of an order, or Pick & Go.
   */
  setAside(note: EditNote): void {
    const { ownCartId = this.cart.serverCartId, ownPlace = this.place.currentPlace } = editNote();
    replaceNote({ ...note, ownCartId, ownPlace });
    quietly(this.cart.clear(true));
  }

  /** Stores the shopper's branch, area and delivery mode, because the app is about to switch to those of an order. */
  notePlace(): void {
    changeNote({ ownPlace: editNote().ownPlace ?? this.place.currentPlace });
  }

  /** Whether the shopper's own branch is another one, so that the app has to reload to return there. */
  get isInOtherBranch(): boolean {
    const here = this.chosen.branch?.id;
    const { branchId = here } = editNote().ownPlace ?? {};
    return branchId !== here;
  }

  /**
   * Switches back to the shopper's own branch and cart. Adds what is left in the current cart to their own one.
   *
   * If their own cart no longer exists, for example because another device has ordered it, the shopper keeps the
   * current cart. But if `isFree` is false, the back end may still be editing an order in the current cart. The shopper
   * then gets a new cart with the same products.
   *
   * If `staysHere` is true, only the cart comes back, and the shopper's own branch stays noted for the next time.
   */
  async restorePlaceAndCart(isFree = true, staysHere = false): Promise<void> {
    if (!staysHere) await this.waitForAlertsBeforeBranchChange();
    // If two tabs switched back at the same time, both would add the current cart's products to the shopper's own cart.
    await runExclusively('ownCart', async () => {
      const { cart } = this;
      const { isInStore, ownCartId, ownPlace } = editNote();
      const place = staysHere ? undefined : ownPlace;
      // If this changes the branch, the app is about to reload, and the promise never resolves. The shopper's own cart
      // comes back after the reload, because the current branch may not sell its products.
      if (place && (await this.place.restorePlace(place))) await new Promise(() => undefined);
      if (!staysHere) changeNote({ ownPlace: undefined });
      const isThere =
        !!ownCartId && ownCartId !== cart.serverCartId && (await succeeds(this.server.patchOtherCart(ownCartId)));
      // Compares the ids again, because this device may use the shopper's own cart by now. Once a changed order is
      // sent, the device has no cart, so it looks for the shopper's latest one, perhaps during the request above.
      if (isThere && ownCartId !== cart.serverCartId) {
        const more = linesBeyond(cart);
        // A Pick & Go cart can be ordered without products. Don't delete an empty one, because a wallet may still be
        // paying for it.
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
   * If the order is from another branch than the shopper's own, the app reloads to go back there. Before that, waits
   * until the shopper has read and closed the alerts about the order, or the confirmation that it is cancelled.
   */
  private async waitForAlertsBeforeBranchChange(): Promise<void> {
    if (!this.isInOtherBranch) return;
    await quietly(this.orders.cancelling);
    while (this.design.activeDialog?.options.role === 'alertdialog') await this.events.next('mDesign.closed');
  }

  /**
   * Removes the lines `seen` from the shopper's own cart. The shopper saw them there, and agreed to lose them. What
   * other devices have added since then stays.
   */
  async removeSeenLines(seen: CartLine[]): Promise<void> {
    const { ownCartId } = editNote();
    // The shopper may have no own cart any more, because another device has just ordered it.
    if (!ownCartId) return;
    const { cart } = await this.server.patchOtherCart(ownCartId);
    const there = new Map(cart?.lines?.map(line => [serverKey(line), line]));
    const lines = seen.flatMap(line => {
      const now = there.get(line.id);
      const more = now && roundQuantity(quantityInChosenUnit(now, line, true) - line.quantity);
      return more === undefined ? [] : withQuantity(toServerLine(line), Math.max(more, 0));
    });
    await this.server.patchOtherCart(ownCartId, lines);
  }
}
