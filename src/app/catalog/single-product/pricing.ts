import type { Product } from '../../product/product';
import { currency } from '../../frame/filters/currency';
import { adjustTax, regularPrice } from '../../product/filters';
import { translate } from '../../frame/filters/translate';

/** What the shopper buys with one tap: a single item, a pack or a case. */
export const PRICING = { SINGLE: 1, PACK: 2, CASE: 3 } as const;
export type PricingMethod = (typeof PRICING)[keyof typeof PRICING];

/**
 * Returns the ways in which the product can be bought. Single items aren't for sale if the back end gives them the same
 * price as a case.
 */
export function pricingMethods(product: Product): { val: PricingMethod; text: string }[] {
  const { case: box, packPrice, packQuantity, regularPrice: single } = product.branch ?? {};
  const methods = [];
  if (!box || box.price !== single) methods.push({ val: PRICING.SINGLE, text: translate('Single') });
  if (packQuantity) {
    const price = currency(packPrice ? adjustTax(packPrice, product.branch!) : regularPrice(product) * packQuantity);
    methods.push({ val: PRICING.PACK, text: `${packQuantity} / ${price}` });
  }
  if (box?.price) methods.push({ val: PRICING.CASE, text: translate('Case') });
  return methods;
}
