import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { ListItem, toCartLine } from './items';

const DOUBLE_TAP_MS = 500;

/** Puts what a list holds into the cart. */
@Injectable({ providedIn: 'root' })
export class ListImport {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);

  /** False when the cart mustn't hold so much, of which the shopper is told. */
  async add(items: ListItem[], source: string): Promise<boolean> {
    const lines = items.map(toCartLine);
    if (this.cart.checkHeavyLimitBeforeAddLines(lines)) return false;
    this.bringFee();
    // A double tap wants it once.
    await Promise.all([this.cart.addLines(lines, source), new Promise(resolve => setTimeout(resolve, DOUBLE_TAP_MS))]);
    return true;
  }

  /** A first line comes with its delivery fee, where that is a line of the cart. */
  private bringFee(): void {
    const isFeeInCart = this.config.retailer?.settings.includeDeliveryFeeInCart === 'true';
    if (isFeeInCart && !Object.keys(this.cart.lines).length) this.cart.addDeliveryFeeLineIfNeeded();
  }
}
