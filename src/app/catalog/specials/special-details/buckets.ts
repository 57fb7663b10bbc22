import type { CartLine } from '../../../cart/types';
import { PURCHASE_TYPES } from '../../../product/enums';
import { isUnitsWeighable } from '../../../product/sale-unit';
import type { Product } from '../../../product/product';
import { roundNumber } from '../../../frame/round-number';
import type { Special, SpecialPurchase } from '../../../product/special';

const ABSOLUTE_GIFT = 1;

/** How far the cart is with a special. */
export interface Progress {
  /** Items, as far as they can be counted together. */
  quantity: number;
  total: number;
}

/** Pieces and weights don't add up: then only the money counts. */
export function progress(lines: CartLine[], products: readonly Pick<Product, 'id'>[]): Progress & { gifts: number } {
  const ids = new Set(products.map(({ id }) => id));
  const own = lines.filter(({ product }) => ids.has(product.id));
  const isCountable =
    own.every(({ product }) => isUnitsWeighable(product)) || !own.some(({ product }) => product.isWeighable);
  const sum = (value: (line: CartLine) => number) => own.reduce((sum, line) => sum + (value(line) || 0), 0);
  return {
    quantity: isCountable ? sum(({ quantity }) => quantity) : 0,
    total: sum(({ totalPriceForView }) => totalPriceForView),
    gifts: sum(({ totalGiftsForView }) => totalGiftsForView),
  };
}

export interface Buckets extends Progress {
  isGiftAbsolute: boolean;
  isTotalPurchaseEnoughForGift: boolean;
  /** The bucket to fill next, if one is open. */
  current: number | null;
}

/** Writes on each bucket what the cart holds of it and what is missing. A full one gives way to the next. */
export function fillBuckets({ levels = [] }: Special, lines: CartLine[], current: number | null): Buckets {
  const all: Buckets = {
    quantity: 0,
    total: 0,
    isGiftAbsolute: levels.some(({ gifts = [] }) => gifts.some(({ type }) => type === ABSOLUTE_GIFT)),
    isTotalPurchaseEnoughForGift: false,
    current,
  };
  for (const { purchases = [] } of levels) {
    purchases.forEach((bucket, index) => {
      fill(bucket, lines, all);
      if (all.current !== index || !bucket.quantity || bucket.remainder) return;
      all.current = index + 1 < purchases.length ? index + 1 : null;
    });
  }
  return all;
}

function fill(bucket: SpecialPurchase, lines: CartLine[], all: Buckets): void {
  const { type, total: wanted = 0, esProducts = [] } = bucket;
  const { quantity, total, gifts } = progress(lines, esProducts);
  const held = type === PURCHASE_TYPES.AMOUNT ? total : quantity;
  bucket.quantity = quantity;
  bucket.remainder = held && held < wanted ? roundNumber(wanted - held) : undefined;
  all.quantity += quantity;
  all.total += total - gifts;
  all.isTotalPurchaseEnoughForGift ||=
    (type === PURCHASE_TYPES.UNITS && wanted <= all.quantity) ||
    (type === PURCHASE_TYPES.AMOUNT && wanted <= all.total);
}
