import { DestroyRef, Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import type { AreaTimes } from '../../areas/types';
import { Config } from '../../frame/config/config';
import { succeeds } from '../../frame/succeeds';
import { Orders } from '../../orders/orders';
import { CartChecks } from '../cart-checks';

/** What a cart has to be worth to be brought to an area. */
@Injectable()
export class SmallestOrder {
  private readonly checks = inject(CartChecks);
  private readonly config = inject(Config);
  private readonly destroyRef = inject(DestroyRef);
  private readonly user = inject(User);
  /** Not while nobody can say. Asked at once, so that no step has to wait for it. */
  private readonly hasOrdered = inject(Orders)
    .getLastOrder({ fireAndForgot: true })
    .then(Boolean, () => false);

  /** Whether the cart is worth it; the shopper is told when it isn't, unless they have left the checkout. */
  async isReached({ deliveryMinimumCost, name }: AreaTimes): Promise<boolean> {
    const { notIncludeSpecials, settings } = this.config.retailer!;
    const { personalMinOrderLimit } = this.user.settings;
    // A first order may be small there.
    const isFirst = !!deliveryMinimumCost && !(await this.hasOrdered);
    if (this.destroyRef.destroyed) return false;
    const minimum = isFirst ? 0 : Number(deliveryMinimumCost || (personalMinOrderLimit ?? settings.minimumOrderPrice));
    const areaName = deliveryMinimumCost ? name : undefined;
    return !minimum || succeeds(this.checks.validateMinimumCost(minimum, notIncludeSpecials, areaName));
  }
}
