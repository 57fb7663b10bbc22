import type { CartLine } from '../../../cart/types';
import { PURCHASE_TYPES } from '../../../product/enums';
import { convertQuantity, isUnitsWeighable } from '../../../product/sale-unit';
import type { Product } from '../../../product/product';
import { roundNumber } from '../../../frame/round-number';
import type { Special, SpecialPurchase } from '../../../product/special';

const ABSOLUTE_GIFT = 1;

/** How much of a special's products the cart contains. */
export interface Progress {
  /** Number of items. It is 0 if they can't be counted, for example because one of them is sold only by weight. */
  quantity: number;
  total: number;
}

/** Adds up those of the cart's lines that contain one of the given products. */
export function cartProgress(
  lines: CartLine[],
  products: readonly Pick<Product, 'id'>[],
): Progress & { gifts: number; weight: number } {
  const ids = new Set(products.map(({ id }) => id));
  const own = lines.filter(({ product }) => ids.has(product.id));
  const isCountable =
    own.every(({ product }) => isUnitsWeighable(product)) || !own.some(({ product }) => product.isWeighable);
  const sum = (value: (line: CartLine) => number) => own.reduce((sum, line) => sum + (value(line) || 0), 0);
  return {
    quantity: isCountable ? sum(({ quantity }) => quantity) : 0,
    weight: roundNumber(sum(line => convertQuantity('Weight', line))),
    total: sum(({ totalPriceForView }) => totalPriceForView),
    gifts: sum(({ totalGiftsForView }) => totalGiftsForView),
  };
}

/**
 * The progress with the buckets of a special. A bucket is a group of products, of which the shopper has to buy a
 * certain quantity or amount.
 */
export interface Buckets extends Progress {
  isGiftAbsolute: boolean;
  isTotalPurchaseEnoughForGift: boolean;
  /** Index of the bucket whose products are visible. Null if all buckets are closed. */
  current: number | null;
}

/**
 * Stores in each bucket how much of it the cart contains, and how much is still missing. `current` is the index of the
 * open bucket. If that one is complete, the result names the next one instead, or null after the last one.
 */
export function updateBuckets({ levels = [] }: Special, lines: CartLine[], current: number | null): Buckets {
  const all: Buckets = {
    quantity: 0,
    total: 0,
    isGiftAbsolute: levels.some(({ gifts = [] }) => gifts.some(({ type }) => type === ABSOLUTE_GIFT)),
    isTotalPurchaseEnoughForGift: false,
    current,
  };
  for (const { purchases = [] } of levels) {
    purchases.forEach((bucket, index) => {
      updateBucketAndTotals(bucket, lines, all);
      if (all.current !== index || !bucket.quantity || bucket.remainder) return;
      all.current = index + 1 < purchases.length ? index + 1 : null;
    });
  }
  return all;
}

function updateBucketAndTotals(bucket: SpecialPurchase, lines: CartLine[], all: Buckets): void {
  const { type, total: wanted = 0, esProducts = [] } = bucket;
  const { quantity, total, gifts, weight } = cartProgress(lines, esProducts);
  const held = type === PURCHASE_TYPES.AMOUNT ? total : type === PURCHASE_TYPES.MEASURE ? weight : quantity;
  bucket.quantity = held;
  bucket.remainder = held && held < wanted ? roundNumber(wanted - held) : undefined;
  all.quantity += quantity;
  all.total += total - gifts;
  all.isTotalPurchaseEnoughForGift ||=
    (type === PURCHASE_TYPES.UNITS && wanted <= all.quantity) ||
    (type === PURCHASE_TYPES.AMOUNT && wanted <= all.total);
}
