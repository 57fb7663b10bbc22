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
import { DeliveryMode } from '../delivery-mode';
import { DELIVERY_MODE_TOGGLE, DELIVERY_TYPES } from '../enums';
import { ShopperArea } from '../shopper-area';
import { keepTypedPlace } from '../typed-place';
import type { AddressComponent, IndexedArea } from '../types';

const { EXPRESS_DELIVERY, SCHEDULED_DELIVERY_PICKUP } = DELIVERY_MODE_TOGGLE;

const IN_SILENCE = { hideError: true };
const WITHDRAWN = 'The shopper has withdrawn the choice';
/** Milliseconds that a choice within the branch waits for the cart, about which the shopper may have yet to be asked. */
const PATIENCE = 10_000;

/** What has to be known of an area to take it. */
export type GivenArea = Pick<IndexedArea, 'id' | 'name' | 'deliveryTypeId' | 'branch' | 'retailer'>;

/** How the shopper came to an area. */
export interface Search {
  text?: string;
  addressComponents?: AddressComponent[];
  /** Its branch also delivers by express now. */
  hasExpress?: boolean;
  /** Nobody has chosen it: it is no news for the shopper's record. */
  isDefault?: boolean;
}

/** Takes the shopper to an area. */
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

  /** The latest one that was begun: who asked for an area may have closed the dialog before it is theirs. */
  underWay?: Promise<boolean>;

  isPossible({ id, branch, retailer }: GivenArea): boolean {
    return !!this.branches.findUsableBranch(branch.id, retailer.id)?.areas?.some(area => area.id === id);
  }

  /**
   * Answers whether the app is about to reload, in the branch that the area belongs to. Fails, with everything as it
   * was, when the shopper can't go there, or doesn't want to any more, or the back end doesn't hear of it. A choice that
   * was begun before ends first.
   */
  take(area: GivenArea, search: Search = {}, isWanted = () => true): Promise<boolean> {
    const before = quietly(this.underWay);
    return (this.underWay = before.then(isReloading => isReloading || this.goTo(area, search, isWanted)));
  }

  private async keep(area: GivenArea, isWanted: () => boolean): Promise<void> {
    const before = this.chosen.branch && this.chosen.getBranchArea();
    await this.areas.setRetailerIdCookie(area.retailer.id, IN_SILENCE);
    if (!isWanted()) throw new Error(WITHDRAWN);
    // Last, because it changes what the cart is charged.
    await this.shopperArea.setUserArea(area, undefined, IN_SILENCE);
    if (isWanted()) return;
    if (before) await this.shopperArea.setUserArea(before, undefined, IN_SILENCE);
    throw new Error(WITHDRAWN);
  }

  private async goTo(
    area: GivenArea,
    { text, addressComponents, hasExpress, isDefault }: Search,
    isWanted: () => boolean,
  ): Promise<boolean> {
    if (!this.isPossible(area)) throw new Error(`The area ${area.id} can't be chosen`);
    const { config } = this;
    // What was put into the cart last isn't on the server yet: a reload would lose it, and its fee be for the area before.
    if (this.chosen.branch && !this.cart.isInStep) {
      const sent = quietly(this.cart.init());
      await (area.branch.id === this.chosen.branch.id ? Promise.race([sent, wait(PATIENCE)]) : sent);
    }
    try {
      await this.keep(area, isWanted);
    } catch (failure) {
      // The next start would open the other retailer's shop.
      if (area.retailer.id !== config.retailerId)
        quietly(this.areas.setRetailerIdCookie(config.retailerId, IN_SILENCE));
      throw failure;
    }
    const isKept = !isDefault && area.retailer.id === config.retailerId && this.shopperArea.keepOnRecord(area);
    // For another branch the app is about to load anew.
    if (area.branch.id !== this.chosen.branch?.id) await isKept;

    this.chosen.endLink();
    // Whom an order in edit has led elsewhere isn't led back from where they want to be now.
    if (editNote().ownPlace) changeNote({ ownPlace: undefined });
    const { foundScheduledDeliveryOrPickupArea: scheduled, foundExpressDeliveryArea: express } =
      this.chosen.branch ?? {};
    if (area.retailer.id !== config.retailerId) this.reload.clearLocalStorage(OF_RETAILER);
    if (this.delivery.isOffered) {
      const isExpress = area.deliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY;
      this.delivery.follow(isExpress ? EXPRESS_DELIVERY : SCHEDULED_DELIVERY_PICKUP);
    }
    keepTypedPlace(this.chosen, { area: text, components: addressComponents });
    this.chosen.setLocalStorageItem(AREA_KEY, area.id);
    this.delivery.isSupported = !!(hasExpress || (scheduled && express));

    const options = { typedArea: text || undefined, newRetailerId: area.retailer.id, leadsHome: true };
    const isReloading = await this.branches.changeBranch(area.branch.id, area.id, options);
    // It may be where the shopper was before without having chosen it.
    this.chosen.setIsChosenArea(true);
    if (isReloading) this.loading.counter(null, 1);
    if (this.chosen.branch?.id === area.branch.id) {
      if (area.deliveryTypeId === DELIVERY_TYPES.DELIVERY) this.chosen.branch.foundScheduledDeliveryOrPickupArea = area;
      if (area.deliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY) this.chosen.branch.foundExpressDeliveryArea = area;
    }
    return isReloading;
  }
}
