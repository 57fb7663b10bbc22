import { DestroyRef, Injectable, inject } from '@angular/core';
import { fullName } from '../account/full-name';
import { User } from '../account/user';
import { FIELDS } from '../areas/address-form/fields';
import { ChosenArea } from '../areas/chosen-area';
import { DeliveryMode } from '../areas/delivery-mode';
import { CHECKOUT_METHODS, CheckoutMethod } from '../areas/enums';
import { Cart } from '../cart/cart';
import { quietly } from '../frame/quietly';
import { succeeds } from '../frame/succeeds';
import { removeStoredDetails } from './address/given-details';
import { type MadeFrom, OrderDraft } from './order-draft';

const { PICK_AND_GO } = CHECKOUT_METHODS.VALUES;
const DAY = 24 * 60 * 60 * 1000;

/** Whether the two values differ. An unknown value counts as unchanged. */
const hasChanged = (before?: string, now?: string): boolean => !!before && !!now && before !== now;

/**
 * Notes the cart, area and account for which an unfinished order was prepared. When the shopper comes back to the
 * checkout, compares them with the current ones, and drops what no longer applies:
 *
 *     what has changed                            what is dropped
 *     the cart; or more than a day has passed     the whole order, and the details stored on the device
 *     area, express mode, name, address, phones   the whole order; the stored details fill in the forms again
 *     cards, payment accounts, redeemed points    only the payment
 */
@Injectable({ providedIn: 'root' })
export class DraftOrigin {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly draft = inject(OrderDraft);
  private readonly mode = inject(DeliveryMode);
  private readonly user = inject(User);

  /**
   * The name, address and phones in the account when the checkout opens. If they change before it closes,
   * `resetOutdatedDraft` has to notice that, too.
   */
  private home?: string;

  /**
   * Call this when the checkout opens. When it closes with an unfinished order, notes the cart, area and account for
   * which the order was prepared. `resetOutdatedDraft` later compares them with the current ones.
   *
   * Returns a function that reloads the account, and returns whether name, address or phones have changed since the
   * checkout opened.
   */
  trackDraftBasis(destroyRef: DestroyRef): () => Promise<boolean> {
    this.home = this.currentBasis.home;
    this.draft.madeFrom = undefined;
    destroyRef.onDestroy(() => {
      if (this.draft.method) this.draft.madeFrom = { ...this.currentBasis, home: this.home };
    });
    return async () => {
      await quietly(this.user.reloadInBackground());
      return hasChanged(this.home, this.currentBasis.home);
    };
  }

  /**
   * Call this when the checkout itself has changed the address or phones in the account. Reloads the account, so that
   * the change doesn't count as one of another device.
   */
  async acceptOwnChange(): Promise<void> {
    this.home = undefined;
    if (await succeeds(this.user.reloadInBackground())) this.home = this.currentBasis.home;
  }

  /**
   * Drops what no longer applies to the unfinished order. Call this before the checkout opens. Also drops everything if
   * the shopper switches between pick-and-go and another `method`, because pick-and-go orders have a cart of their own.
   */
  resetOutdatedDraft(method?: CheckoutMethod): void {
    const { draft, currentBasis } = this;
    const { madeFrom: before = currentBasis } = draft;
    const isOtherCart = !!method && !!draft.method && draft.isPickAndGo !== (method === PICK_AND_GO);
    const isOver = isOtherCart || before.cartId !== currentBasis.cartId || currentBasis.at - before.at > DAY;
    if (isOver) removeStoredDetails();
    if (isOver || before.place !== currentBasis.place || hasChanged(before.home, currentBasis.home)) draft.reset();
    else if (hasChanged(before.money, currentBasis.money)) draft.paymentDetails = undefined;
  }

  private get currentBasis(): MadeFrom {
    return {
      cartId: this.cart.serverCartId,
      place: JSON.stringify([this.chosen.branchAreaId, this.mode.isExpress]),
      // After the login has expired, the account is empty. Leaves its values out then, so that they count as unchanged.
      ...(this.user.settings.id && this.accountValues),
      at: Date.now(),
    };
  }

  private get accountValues() {
    const { settings } = this.user;
    const { addresses, phones, creditCards, ebtCards, paypalAccounts, loyaltyClubs } = settings;
    // Leaves out the coordinates. The address form may delete them from the stored address, and that mustn't count as a
    // change.
    const address = Object.values(FIELDS).map(({ property }) => addresses?.[0]?.[property]);
    const points = loyaltyClubs?.map(({ redeemedPointsAmount = 0 }) => redeemedPointsAmount);
    return {
      home: JSON.stringify([fullName(settings), address, phones]),
      money: JSON.stringify([creditCards, ebtCards, paypalAccounts, points]),
    };
  }
}
