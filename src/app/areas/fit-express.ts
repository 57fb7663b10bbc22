import type { Cart } from '../cart/cart';
import type { MDesign } from '../frame/dialogs/m-design';
import { quietly } from '../frame/quietly';
import { DELIVERY_MODE_TOGGLE } from './enums';

/** The shopper's answer in the dialog that lists the products that express delivery doesn't accept. */
interface Answer {
  isConfirmed: boolean;
  /**
   * Removes the products that express delivery doesn't accept, and reduces quantities above its limits. Does nothing if
   * the shopper has refused.
   */
  fit: () => void;
}

/**
 * Asks the shopper whether to remove what express delivery doesn't accept, and removes it if they agree. Returns their
 * answer, or undefined if there is nothing to remove.
 */
export async function askAndFit(...asked: Parameters<typeof askToFit>): Promise<boolean | undefined> {
  const answer = await askToFit(...asked);
  answer?.fit();
  return answer?.isConfirmed;
}

/** Like `askAndFit`, but leaves the cart as it is until the caller calls `fit()`. */
export async function askToFit(
  cart: Cart,
  design: MDesign,
  isShowLimitWarningMessage = false,
): Promise<Answer | undefined> {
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
  const isConfirmed = !!(await quietly(answer))?.isConfirmed;
  const fit = () => {
    if (!isConfirmed) return;
    void cart.removeLines(invalidLines, true);
    for (const line of new Set(overQuantityLines)) {
      line.quantity = line.overQuantityInfo!.maxQuantity;
      cart.quantityChanged(line);
    }
  };
  return { isConfirmed, fit };
}
