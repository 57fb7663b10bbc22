import { Injectable, inject } from '@angular/core';
import { AreaFinder } from '../../areas/area-finder';
import { BranchChoice } from '../../areas/branch-choice';
import { AREA_KEY, ChosenArea } from '../../areas/chosen-area';
import { Session } from '../../account/session';
import { ShopperArea } from '../../areas/shopper-area';
import { storeTypedPlace } from '../../areas/typed-place';
import { QvDeliveryAreasService } from '../../areas/delivery-areas';
import { CHOOSE_AREA_MODE, DELIVERY_TYPES } from '../../areas/enums';
import type { Area } from '../../frame/config/types';
import { Config } from '../../frame/config/config';
import { OF_RETAILER } from '../../frame/kept';
import { quietly } from '../../frame/quietly';
import { Reload } from '../../frame/reload';
import { storeDetails } from '../address/given-details';
import { OrderDraft } from '../order-draft';

/** An area that may belong to another branch, or even to another retailer. */
export interface HandedArea extends Area {
  branchId?: number;
  retailerId?: number;
}

/** Moves the shopper to the branch that delivers to their address. */
@Injectable({ providedIn: 'root' })
export class AreaHandOver {
  private readonly area = inject(ShopperArea);
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly branchChoice = inject(BranchChoice);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly draft = inject(OrderDraft);
  private readonly finder = inject(AreaFinder);
  private readonly reload = inject(Reload);
  private readonly session = inject(Session);

  /** Whether the area's branch is open, and the shopper's organisation may use it. */
  isPossible({ branchId = this.chosen.branch?.id, retailerId }: HandedArea): boolean {
    return !!this.branchChoice.findUsableBranch(branchId!, retailerId);
  }

  /** Moves the shopper to the area. If it belongs to another branch, returns true, and the app reloads. */
  async moveShopperTo(area: HandedArea, address: { text1: string; city: string }): Promise<boolean> {
    const { config } = this;
    const { branchId = this.chosen.branch?.id, retailerId = config.retailerId } = area;
    const text = `${address.text1} ${address.city}`;
    const isOtherRetailer = retailerId !== config.retailerId;
    // The account and the cart stay with the current retailer, so they mustn't get another retailer's area.
    if (!isOtherRetailer) {
      // Add what the app knows of the area, because the back end's response may contain only its id. The app doesn't
      // know an area that the retailer has added since the app started. Shoppers find it by the name of their city.
      const known = config.retailer?.branches.flatMap(({ areas = [] }) => areas).find(({ id }) => id === area.id);
      const name = area.name ?? known?.name ?? address.city;
      const deliveryTypeId = area.deliveryTypeId ?? known?.deliveryTypeId ?? DELIVERY_TYPES.DELIVERY;
      await this.area.setUserArea({ ...area, name, deliveryTypeId, branchId }, this.session.getUserLoginData()?.uid);
    }
    // Find the parts of the address, such as the street, to fill in the address form later. Continue without them if
    // this fails.
    const found = await quietly(this.finder.filterDeliveryAreas(CHOOSE_AREA_MODE.TYPE_GOOGLE_ADDRESS, text));
    this.chosen.makeBranchOwn();
    config.multiRetailers.hasCookie = true;
    if (isOtherRetailer) {
      // Otherwise, the app would open the current retailer's shop again after the reload.
      await this.areas.setRetailerIdCookie(retailerId);
      this.reload.clearLocalStorage(OF_RETAILER);
      // The shopper has to log in again there. The address in that account may belong to the current retailer, and
      // would lead back. The phone number belongs to the person at the typed address.
      const { addressDetails: typed = {} } = this.draft;
      const mobilePhone = typed.phone ? { phoneNumber: typed.phone } : undefined;
      storeDetails({ address: { typed, begun: {} }, mobilePhone });
    }
    storeTypedPlace(this.chosen, { area: address.city, address: address.text1, components: found?.addressComponents });
    this.chosen.setLocalStorageItem(AREA_KEY, area.id);
    // If the retailer has added the area since the app started, the app finds it after the reload. Until then, another
    // area of the branch replaces it.
    const options = { typedArea: text, newRetailerId: retailerId, forceBranchChange: true };
    return this.branchChoice.changeBranch(branchId, area.id, options);
  }
}
