import { DestroyRef, Injectable, inject } from '@angular/core';
import { fullName } from '../account/full-name';
import { User } from '../account/user';
import { FIELDS } from '../areas/address-form/fields';
import { ChosenArea } from '../areas/chosen-area';
import { DeliveryMode } from '../areas/delivery-mode';
import { CHECKOUT_METHODS, CheckoutMethod } from '../areas/enums';
import { Cart } from '../cart/cart';
import { quietly } from '../frame/quietly';
import { dropDetails } from './address/given-details';
import { type MadeFrom, OrderDraft } from './order-draft';

const { PICK_AND_GO } = CHECKOUT_METHODS.VALUES;
const DAY = 24 * 60 * 60 * 1000;

/** As far as both are known. */
const isOther = (before?: string, now?: string): boolean => !!before && !!now && before !== now;

/**
 * Knows what an unfinished order was made from, so that the checkout goes on only with what still holds of it:
 *
 *     another cart, or more than a day      nothing, nor what the device has kept
 *     the shopper's area, address, phones   what was typed stands in its form again
 *     cards, accounts, points set aside     all but the payment
 */
@Injectable({ providedIn: 'root' })
export class DraftOrigin {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly draft = inject(OrderDraft);
  private readonly mode = inject(DeliveryMode);
  private readonly user = inject(User);

  /**
   * The checkout is open: until it is left, what changes is the shopper's doing there, but for their name and address. What
   * is answered finds out whether these are others by now, by another tab or device.
   */
  follow(destroyRef: DestroyRef): () => Promise<boolean> {
    const { home } = this.now;
    this.draft.madeFrom = undefined;
    destroyRef.onDestroy(() => {
      if (this.draft.method) this.draft.madeFrom = { ...this.now, home };
    });
    return async () => {
      await quietly(this.user.renew());
      return isOther(home, this.now.home);
    };
  }

  /** Before the checkout opens, for that way to deliver if it is known. The store's cart is never the shopper's own. */
  forgetOutdated(method?: CheckoutMethod): void {
    const { draft, now } = this;
    const { madeFrom: before = now } = draft;
    const isOtherCart = !!method && !!draft.method && draft.isPickAndGo !== (method === PICK_AND_GO);
    const isOver = isOtherCart || before.cartId !== now.cartId || now.at - before.at > DAY;
    if (isOver) dropDetails();
    if (isOver || before.place !== now.place || isOther(before.home, now.home)) draft.begin();
    else if (isOther(before.money, now.money)) draft.paymentDetails = undefined;
  }

  private get now(): MadeFrom {
    return {
      cartId: this.cart.serverCartId,
      place: JSON.stringify([this.chosen.branchAreaId, this.mode.isExpress]),
      // A login that expires empties the record, which says nothing of the shopper.
      ...(this.user.settings.id && this.record),
      at: Date.now(),
    };
  }

  private get record() {
    const { settings } = this.user;
    const { addresses, phones, creditCards, ebtCards, paypalAccounts, loyaltyClubs } = settings;
    // Not where it lies on the map, which the form takes out of the record.
    const address = Object.values(FIELDS).map(({ property }) => addresses?.[0]?.[property]);
    const points = loyaltyClubs?.map(({ redeemedPointsAmount = 0 }) => redeemedPointsAmount);
    return {
      home: JSON.stringify([fullName(settings), address, phones]),
      money: JSON.stringify([creditCards, ebtCards, paypalAccounts, points]),
    };
  }
}
