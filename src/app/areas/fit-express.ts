import type { Cart } from '../cart/cart';
import type { MDesign } from '../frame/dialogs/m-design';
import { quietly } from '../frame/quietly';
import { DELIVERY_MODE_TOGGLE } from './enums';

/** Takes from the cart what express delivery doesn't bring, if the shopper agrees: answers that. Nothing when all fits. */
export async function fitExpress(
  cart: Cart,
  design: MDesign,
  isShowLimitWarningMessage = false,
): Promise<boolean | undefined> {
  const invalidLines = cart.getNonExpressDeliveryLines();
  const overQuantityLines = cart.getOverQuantityLines(DELIVERY_MODE_TOGGLE.EXPRESS_DELIVERY);
  if (!invalidLines.length && !overQuantityLines.length) return undefined;
  const answer = design.dialog<unknown, { isConfirmed?: boolean }>({
    load: () => import('./limits/invalid-cart-items-removal-popup').then(m => m.InvalidCartItemsRemoval),
    inputs: { invalidLines, overQuantityLines, isShowLimitWarningMessage },
    clickOutsideToClose: false,
    escapeToClose: false,
    multiple: true,
  });
  return !!(await quietly(answer))?.isConfirmed;
}
