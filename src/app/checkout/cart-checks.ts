import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { interpolate } from '../frame/filters/interpolate';
import { translate } from '../frame/filters/translate';
import { closeUpdateDialog } from './update-order-v2/close-update-dialog';
import { Cart } from '../cart/cart';
import { isFee } from '../cart/line';
import type { CartLine } from '../cart/types';

/** Checks whether the cart is worth enough for an order, and whether it contains a fee. */
@Injectable({ providedIn: 'root' })
export class CartChecks {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly mDesign = inject(MDesign);

  /** Returns whether the lines contain a fee, and the chosen area charges for deliveries. No screen uses this yet. */
  async checkForDeliveryPickupServiceFee(lines: Record<string, CartLine> | CartLine[]): Promise<boolean> {
    await this.config.waitForInit();
    const area = this.chosen.branch && this.chosen.getBranchArea();
    const hasFee = Object.values(lines).some(isFee);
    return hasFee && !!(area?.retailerBranchProductDeliveryPrice || area?.retailerProductDeliveryPrice);
  }

  /** Rejects if the cart is worth less than the minimum, and tells the shopper how much is missing. */
  async validateMinimumCost(minimum: number, withoutPromotionProducts?: boolean, areaName?: string): Promise<void> {
    try {
      await this.cart.validateMinimumCost(minimum, withoutPromotionProducts);
    } catch (amount) {
      void this.alertBelowMinimum(minimum, minimum - (amount as number), withoutPromotionProducts, areaName);
      throw undefined;
    }
  }

  private async alertBelowMinimum(minimum: number, difference: number, withoutPromotions?: boolean, area?: string) {
    await closeUpdateDialog(this.events);
    const areaName = area ? `${translate('to ')}${area} ` : '';
    const say = (text: string) => interpolate(translate(text), { areaName, minimum, difference });
    const isFeeExtra = this.config.retailer?.settings.includeDeliveryFeeInCart;
    const lines = [
      say('Your order total {{areaName}}does not meet the {{minimum | currency}} minimum order total'),
      ...(isFeeExtra ? [translate('not_includes_delivery_fee')] : []),
    ];
    lines[lines.length - 1] += '.';
    lines.push(`${say('Please add to your cart items worth {{difference | currency}} to proceed to checkout')}.`);
    if (withoutPromotions) lines.push(`${translate('Not including items on sale')}.`);
    await this.mDesign.alert(lines.join('\n'));
  }
}
