import { normalizeFields } from '../app/frame/api/answer-form';
import { priceLine } from '../app/cart/price';
import { serverQuantity, serverSoldBy } from '../app/cart/sync/server-line';
import { updateLinesAndCalculateTotals } from '../app/cart/totals';
import type { CartLine, CartLocals, CartTotals, ServerCart } from '../app/cart/types';
import type { Product } from '../app/product/product';

/**
 * Calculates the prices of a cart from the back end as the app does. `isTaxIncluded` says whether the shop's prices
 * include the tax.
 */
export function priceCart(cart: ServerCart, isTaxIncluded: boolean): { lines: CartLine[]; total: CartTotals } {
  const locals = { isRegularPriceWithTax: isTaxIncluded, includeTaxInPrice: isTaxIncluded } as CartLocals;
  const own = normalizeFields(cart).lines.map(from => {
    const product = from.product as Product;
    const [quantity, soldBy] = [serverQuantity(from, product), serverSoldBy(from, product)];
    const line = { gifts: [], ...from, quantity, soldBy } as Partial<CartLine> as CartLine;
    priceLine(line, locals);
    return line;
  });
  const noPass = { multiPassDiscount: 0, multiPassObligo: 0, multiPassNoDiscountDepartments: [] };
  return { lines: own, total: updateLinesAndCalculateTotals(own, locals, noPass) as CartTotals };
}
