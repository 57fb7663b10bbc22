import { Injectable, inject } from '@angular/core';
import { DeliveryMode } from '../areas/delivery-mode';
import { DELIVERY_MODE_TOGGLE, DeliveryModeToggle } from '../areas/enums';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { quietly } from '../frame/quietly';
import type { Product } from '../product/product';
import { CartLines } from './cart-lines';
import { HeavyLimits, LimitResult, Planned, plannedKey } from './heavy-limits';
import { isActiveProductLine, isExpressProduct, quantityInterval } from './line';
import type { CartLine, HeavyPackageLimit, NewLine } from './types';

/** Checks the retailer's limits for heavy packages. Code that adds something to the cart has to ask here first. */
@Injectable({ providedIn: 'root' })
export class HeavyPackages {
  private readonly config = inject(Config);
  private readonly delivery = inject(DeliveryMode);
  private readonly held = inject(CartLines);
  private readonly limits = inject(HeavyLimits);
  private readonly mDesign = inject(MDesign);

  /** Returns whether the cart would exceed a limit with this line in this quantity. If so, opens a dialog. */
  checkHeavyLimitBeforeAddLine(line: NewLine): boolean {
    const { product } = line;
    const key = plannedKey(line);
    const quantity = line.quantity || quantityInterval(line, product.soldBy);
    return this.alertIfOverLimit({ ...this.held.byKey, [key]: { ...line, quantity } }, product.productId, key);
  }

  /**
   * Returns whether adding these lines would exceed a limit. If so, opens a dialog. Without any lines, checks the cart
   * as it is.
   */
  checkHeavyLimitBeforeAddLines(lines: NewLine[]): boolean {
    const planned: Planned = { ...this.held.byKey };
    for (const line of lines) {
      const key = plannedKey(line);
      planned[key] = { ...(planned[key] ?? line), quantity: (planned[key]?.quantity ?? 0) + (line.quantity ?? 0) };
    }
    return this.alertIfOverLimit(planned);
  }

  /** Returns whether the line with this key would exceed a limit with this new quantity. If so, opens a dialog. */
  checkHeavyLimitBeforeAddQuantity(key: string, productId: number | undefined, quantity: number): boolean {
    // Most products have no limit. Returns early for them, because copying the cart is slow, and this runs at every tap
    // on "+".
    if (productId && !this.limits.isLimited(productId, key)) return false;
    const { byKey } = this.held;
    return this.alertIfOverLimit({ ...byKey, [key]: { ...byKey[key], quantity } }, productId, key);
  }

  checkIsLimitHeavyPackagePassed(planned: Planned, productId?: number, key?: string): LimitResult {
    return this.limits.checkLimits(planned, this.delivery.mode, productId, key);
  }

  /**
   * Returns the lines whose quantity alone exceeds a limit of this delivery mode. For express delivery, checks the
   * products that it accepts. For scheduled delivery, checks all other products.
   */
  getOverQuantityLines(mode: DeliveryModeToggle): CartLine[] {
    const isExpressMode = mode === DELIVERY_MODE_TOGGLE.EXPRESS_DELIVERY;
    const lines = this.held.all.filter(line => isActiveProductLine(line) && isExpressProduct(line) === isExpressMode);
    return this.limits.markLinesOver(lines, this.delivery.isOffered ? mode : undefined);
  }

  private alertIfOverLimit(planned: Planned, productId?: number, key?: string): boolean {
    const { isLimitPassed, maxQuantity, limit, products } = this.checkIsLimitHeavyPackagePassed(
      planned,
      productId,
      key,
    );
    if (isLimitPassed) this.showDialogHeavyPackage(maxQuantity!, limit!, products);
    return isLimitPassed;
  }

  /**
   * Tells the shopper which limit is exceeded. Names the products, because not every list shows the limit's symbol on
   * them.
   */
  showDialogHeavyPackage(maxQuantity: number, { languages }: HeavyPackageLimit, products: Product[] = []): void {
    const names = languages?.[this.config.language.id] ?? Object.values(languages ?? {})[0];
    const { displayName, iconResourceUrl: iconUrl } = names ?? {};
    const load = () => import('./dialogs/limit-heavy-package').then(m => m.LimitHeavyPackageDialog);
    quietly(this.mDesign.dialog({ load, inputs: { maxQuantity, displayName, iconUrl, products } }));
  }
}
