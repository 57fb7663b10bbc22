import { DestroyRef, Injectable, inject } from '@angular/core';
import { User } from '../account/user';
import { ChosenArea } from '../areas/chosen-area';
import { DeliveryMode } from '../areas/delivery-mode';
import { CHECKOUT_METHODS, CheckoutMethod } from '../areas/enums';
import { Cart } from '../cart/cart';
import { DAY, dropDetails } from './address/given-details';
import { type MadeFrom, OrderDraft } from './order-draft';

const { PICK_AND_GO } = CHECKOUT_METHODS.VALUES;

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
  /** As it was when the checkout opened, while that is open. */
  private home?: string;

  /** The checkout is open: what changes there is the shopper's doing, but for their record. */
  follow(destroyRef: DestroyRef): void {
    this.home = this.now.home;
    destroyRef.onDestroy(() => {
      if (this.draft.method) this.draft.madeFrom = { ...this.now, home: this.home! };
      this.home = undefined;
    });
  }

  /** Before the checkout opens. A cart of the store's is never the shopper's own. */
  forgetOutdated(method?: CheckoutMethod): void {
    const { draft, now } = this;
    const { madeFrom: before = now } = draft;
    const isOthers = !!method && !!draft.method && draft.isPickAndGo !== (method === PICK_AND_GO);
    if (this.home !== undefined && !isOthers) return;
    const isOver = isOthers || before.cartId !== now.cartId || now.at - before.at > DAY;
    if (isOver) dropDetails();
    if (isOver || before.place !== now.place || before.home !== now.home) draft.begin();
    else if (before.money !== now.money) draft.paymentDetails = undefined;
  }

  private get now(): MadeFrom {
    const { addresses, phones, creditCards, ebtCards, paypalAccounts, loyaltyClubs } = this.user.settings;
    const { text1, street, houseNumber, city } = addresses?.[0] ?? {};
    const points = loyaltyClubs?.map(({ redeemedPointsAmount = 0 }) => redeemedPointsAmount);
    return {
      cartId: this.cart.serverCartId,
      place: JSON.stringify([this.chosen.branchAreaId, this.mode.isExpress]),
      home: JSON.stringify([text1, street, houseNumber, city, phones]),
      money: JSON.stringify([creditCards, ebtCards, paypalAccounts, points]),
      at: Date.now(),
    };
  }
}
