import type { Cart } from '../cart/cart';
import type { MDesign } from '../frame/dialogs/m-design';
import { quietly } from '../frame/quietly';
import { DELIVERY_MODE_TOGGLE } from './enums';

/** What the shopper says to doing without what express delivery doesn't bring. */
interface Answer {
  isConfirmed: boolean;
  /** Takes that out of the cart, once express delivery is the shopper's way. */
  fit: () => void;
}

/** Takes from the cart what express delivery doesn't bring, if the shopper agrees: answers that. Nothing when all fits. */
export async function fitExpress(...asked: Parameters<typeof askToFit>): Promise<boolean | undefined> {
  const answer = await askToFit(...asked);
  answer?.fit();
  return answer?.isConfirmed;
}

/** Only asks. Nothing when all fits. */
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
