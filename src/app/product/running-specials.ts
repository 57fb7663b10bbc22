import type { Product, ProductBranch } from './product';
import { currency } from '../frame/filters/currency';
import { display } from '../frame/filters/display';
import type { Special } from './special';

/** Converts a date of a special. The back end sends the local time of the shop as if it were UTC. */
function readUtcClockAsLocal(date: string): Date {
  const at = new Date(date);
  const day = [at.getUTCFullYear(), at.getUTCMonth(), at.getUTCDate()] as const;
  return new Date(...day, at.getUTCHours(), at.getUTCMinutes(), at.getUTCSeconds());
}

function isRunning({ isCoupon, startDate, endDate }: Special): boolean {
  if (isCoupon && !qv.mobileData.showCouponsSpecials) return false;
  const now = new Date();
  return !!startDate && !!endDate && readUtcClockAsLocal(startDate) < now && now < readUtcClockAsLocal(endDate);
}

/**
 * Returns the specials that are valid now, and that the shop shows. Pass `product.branch` for the specials of single
 * units, or `product.branch.case` for those of cases.
 */
export const filterProductSpecials = (from?: Pick<ProductBranch, 'specials'> | null): Special[] =>
  from?.specials?.filter(isRunning) ?? [];

/** Returns all specials of a product, or those of its case. */
export const specialsOf = ({ branch }: Pick<Product, 'branch'>, isCase?: boolean): Special[] =>
  (isCase ? branch?.case : branch)?.specials ?? [];

export const productHasClubSpecial = (branch?: Pick<ProductBranch, 'specials'> | null): boolean =>
  filterProductSpecials(branch).some(({ loyaltyClubsIds }) => loyaltyClubsIds?.length);

/**
 * Whether the special is for a single product, its `item`. It is then shown on that product's tile.
 *
 * The shopper must get the discount on the same products that they have to buy, as in "3 for $5". If the special
 * doesn't list the products to buy, or those with the discount, they count as the same.
 */
export function isSingleItemSpecial({ item, levels }: Special): boolean {
  const { gifts = [], purchases = [] } = levels?.[0] ?? {};
  const isSame = (a: object, b: object) => JSON.stringify(a) === JSON.stringify(b);
  return (
    !!item &&
    (purchases.some(({ products }) => !products) ||
      gifts.some(gift => !gift.products || purchases.some(({ products }) => isSame(products!, gift.products!))))
  );
}

export function isShowOriginalPriceEnabled(): boolean {
  const { isNewPromotionDesignEnabled, isShowOriginalPrice } = display.retailer?.settings ?? {};
  return !!isNewPromotionDesignEnabled && !!isShowOriginalPrice;
}

/** Replaces a placeholder such as "${2}" by an amount of money, which is the number in it multiplied by the points. */
export const getCashbackLabel = (text: string, points: number): string =>
  text.replace(/\$\{(.*)\}/s, (_, worth: string) => currency(Number(worth) * points));
