import { Injectable, inject } from '@angular/core';
import { AREA_KEY, ChosenArea } from '../chosen-area';
import { Cart } from '../../cart/cart';
import { Loading } from '../../frame/api/loading';
import { Config } from '../../frame/config/config';
import { OF_RETAILER } from '../../frame/kept';
import { quietly } from '../../frame/quietly';
import { Reload } from '../../frame/reload';
import { wait } from '../../frame/wait';
import { changeNote, editNote } from '../../orders/edit/edit-note';
import { BranchChoice } from '../branch-choice';
import { QvDeliveryAreasService } from '../delivery-areas';
import { DeliveryMode, MODE_KEY } from '../delivery-mode';
import { DELIVERY_MODE_TOGGLE, DELIVERY_TYPES } from '../enums';
import { ShopperArea } from '../shopper-area';
import { storeTypedPlace } from '../typed-place';
import type { AddressComponent, IndexedArea } from '../types';

const { EXPRESS_DELIVERY, SCHEDULED_DELIVERY_PICKUP } = DELIVERY_MODE_TOGGLE;

const IN_SILENCE = { hideError: true };
const WITHDRAWN = 'The shopper has withdrawn the choice';
/**
 * The longest time, in milliseconds, that a change of area within the branch waits for the cart to be saved. Saving may
 * take long, because a dialog may ask the shopper about the cart.
 */
const PATIENCE = 10_000;

/** The parts of an area that `AreaChoice` needs. */
export type GivenArea = Pick<IndexedArea, 'id' | 'name' | 'deliveryTypeId' | 'branch' | 'retailer'>;

/** How the area was found. */
export interface Search {
  text?: string;
  addressComponents?: AddressComponent[];
  /** Whether the area's branch also has express delivery now. */
  hasExpress?: boolean;
  /**
   * Whether the app has chosen the area instead of the shopper. If so, the area isn't stored in the shopper's account,
   * and `text` isn't stored as a text that they have typed.
   */
  isDefault?: boolean;
}

/** Moves the shopper to an area. */
@Injectable({ providedIn: 'root' })
export class AreaChoice {
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly branches = inject(BranchChoice);
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly delivery = inject(DeliveryMode);
  private readonly loading = inject(Loading);
  private readonly reload = inject(Reload);
  private readonly shopperArea = inject(ShopperArea);

  /** The latest call of `switchToArea`. It may still be in progress when the choose-area dialog has closed. */
  underWay?: Promise<boolean>;

  isAvailable({ id, branch, retailer }: GivenArea): boolean {
    return !!this.branches.findUsableBranch(branch.id, retailer.id)?.areas?.some(area => area.id === id);
  }

  /**
   * Moves the shopper to the area, after any earlier call has ended. Returns true if the app is about to reload,
   * because the branch has changed.
   *
   * Rejects if the area isn't available, if a request fails, or if `isWanted` returns false. The shopper then stays in
   * their current area.
   */
  switchToArea(area: GivenArea, search: Search = {}, isWanted = () => true): Promise<boolean> {
    const before = quietly(this.underWay);
    return (this.underWay = before.then(isReloading => isReloading || this.performSwitch(area, search, isWanted)));
  }

  private async sendToBackEnd(area: GivenArea, isWanted: () => boolean): Promise<void> {
    const before = this.chosen.branch && this.chosen.getBranchArea();
    await this.areas.setRetailerIdCookie(area.retailer.id, IN_SILENCE);
    if (!isWanted()) throw new Error(WITHDRAWN);
    // The cart stays with the current retailer, so it mustn't get the delivery fee of another retailer's area.
    if (area.retailer.id !== this.config.retailerId) return;
    // Send this request last. It changes the delivery fee in the cart, which must stay the same if the shopper has
    // withdrawn the choice, or if the request above fails.
    await this.shopperArea.setUserArea(area, undefined, IN_SILENCE);
    if (isWanted()) return;
    // The shopper has withdrawn the choice during the request. Restore the delivery fee of the previous area.
    if (before) await this.shopperArea.setUserArea(before, undefined, IN_SILENCE);
    throw new Error(WITHDRAWN);
  }

  private async performSwitch(
    area: GivenArea,
    { text, addressComponents, hasExpress, isDefault }: Search,
    isWanted: () => boolean,
  ): Promise<boolean> {
    if (!this.isAvailable(area)) throw new Error(`The area ${area.id} can't be chosen`);
    const { config } = this;
    // Save the cart first. Otherwise, a reload could lose unsent changes, or a pending request could still add the
    // delivery fee of the previous area.
    if (this.chosen.branch && !this.cart.isSynced) {
      const sent = quietly(this.cart.init());
      await (area.branch.id === this.chosen.branch.id ? Promise.race([sent, wait(PATIENCE)]) : sent);
    }
    try {
      await this.sendToBackEnd(area, isWanted);
    } catch (failure) {
      // Restore the cookie. Otherwise, the next start of the app would open the other retailer's shop.
      if (area.retailer.id !== config.retailerId)
        quietly(this.areas.setRetailerIdCookie(config.retailerId, IN_SILENCE));
      throw failure;
    }
    const isKept = !isDefault && area.retailer.id === config.retailerId && this.shopperArea.storeInAccount(area);
    // A change of branch reloads the app, which would cancel the request to store the area. So wait for that request.
    if (area.branch.id !== this.chosen.branch?.id) await isKept;

    this.chosen.makeBranchOwn();
    // After the edit of an order or after Pick & Go, the app brings the shopper back to their own branch and area.
    // Prevent that, because they have now chosen another area.
    if (editNote().ownPlace) changeNote({ ownPlace: undefined });
    const { foundScheduledDeliveryOrPickupArea: scheduled, foundExpressDeliveryArea: express } =
      this.chosen.branch ?? {};
    const isExpress = area.deliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY;
    const mode = isExpress ? EXPRESS_DELIVERY : SCHEDULED_DELIVERY_PICKUP;
    if (area.retailer.id !== config.retailerId) {
      this.reload.clearLocalStorage(OF_RETAILER);
      this.chosen.setLocalStorageItem(MODE_KEY, mode);
    } else if (this.delivery.isOffered) this.delivery.setMode(mode);
    if (!isDefault) storeTypedPlace(this.chosen, { area: text, components: addressComponents });
    this.chosen.setLocalStorageItem(AREA_KEY, area.id);
    this.delivery.isSupported = !!(hasExpress || (scheduled && express));

    const options = { typedArea: text || undefined, newRetailerId: area.retailer.id, leadsHome: true };
    const isReloading = await this.branches.changeBranch(area.branch.id, area.id, options);
    // `changeBranch` does nothing if the shopper is in this area already. It may have been a default, so mark it as
    // chosen.
    this.chosen.setIsChosenArea(true);
    if (isReloading) this.loading.counter(null, 1);
    if (this.chosen.branch?.id === area.branch.id) {
      if (area.deliveryTypeId === DELIVERY_TYPES.DELIVERY) this.chosen.branch.foundScheduledDeliveryOrPickupArea = area;
      if (area.deliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY) this.chosen.branch.foundExpressDeliveryArea = area;
    }
    return isReloading;
  }
}
