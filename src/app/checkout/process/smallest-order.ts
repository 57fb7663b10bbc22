import { DestroyRef, Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import type { AreaTimes } from '../../areas/types';
import { Config } from '../../frame/config/config';
import { succeeds } from '../../frame/succeeds';
import { Orders } from '../../orders/orders';
import { CartChecks } from '../cart-checks';

/** Checks whether the cart reaches the minimum order total of an area. */
@Injectable()
export class SmallestOrder {
  private readonly checks = inject(CartChecks);
  private readonly config = inject(Config);
  private readonly destroyRef = inject(DestroyRef);
  private readonly user = inject(User);
  /**
   * Whether the shopper has ordered before. False if that can't be loaded. The request is sent when the checkout opens,
   * so that the steps needn't wait for it.
   */
  private readonly hasOrdered = inject(Orders)
    .getLastOrder({ fireAndForgot: true })
    .then(Boolean, () => false);

  /**
   * Returns whether the cart reaches the minimum, and shows an alert if it doesn't. If the checkout has closed
   * meanwhile, returns false without an alert.
   */
  async checkMinimum({ deliveryMinimumCost, name }: AreaTimes): Promise<boolean> {
    const { notIncludeSpecials, settings } = this.config.retailer!;
    const { personalMinOrderLimit } = this.user.settings;
    // In an area with its own minimum, the checkout accepts the shopper's first order at any price. The cart's screen
    // has already checked the order against a minimum.
    const isFirst = !!deliveryMinimumCost && !(await this.hasOrdered);
    if (this.destroyRef.destroyed) return false;
    const minimum = isFirst ? 0 : Number(deliveryMinimumCost || (personalMinOrderLimit ?? settings.minimumOrderPrice));
    const areaName = deliveryMinimumCost ? name : undefined;
    return !minimum || succeeds(this.checks.validateMinimumCost(minimum, notIncludeSpecials, areaName));
  }
}
