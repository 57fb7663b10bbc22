import type { Product, ProductBranch } from './product';
import { currency } from '../frame/filters/currency';
import { display } from '../frame/filters/display';
import type { Special } from './special';

/** A special's dates are times on the shop's wall, stored as if that were in Greenwich. */
function wallClock(date: string): Date {
  const at = new Date(date);
  const day = [at.getUTCFullYear(), at.getUTCMonth(), at.getUTCDate()] as const;
  return new Date(...day, at.getUTCHours(), at.getUTCMinutes(), at.getUTCSeconds());
}

function isRunning({ isCoupon, startDate, endDate }: Special): boolean {
  if (isCoupon && !qv.mobileData.showCouponsSpecials) return false;
  const now = new Date();
  return !!startDate && !!endDate && wallClock(startDate) < now && now < wallClock(endDate);
}

/** The specials that hold now, of a product in its branch or of its case. */
export const filterProductSpecials = (from?: Pick<ProductBranch, 'specials'> | null): Special[] =>
  from?.specials?.filter(isRunning) ?? [];

/** The specials of a product, or those of its case. */
export const specialsOf = ({ branch }: Pick<Product, 'branch'>, isCase?: boolean): Special[] =>
  (isCase ? branch?.case : branch)?.specials ?? [];

export const productHasClubSpecial = (branch?: Pick<ProductBranch, 'specials'> | null): boolean =>
  filterProductSpecials(branch).some(({ loyaltyClubsIds }) => loyaltyClubsIds?.length);

/** A special of one product that rewards with that same product, so that a product's tile can show it. */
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

/** The text with its "${2}" replaced by what that many points are worth: the number times the points, as a price. */
export const getCashbackLabel = (text: string, points: number): string =>
  text.replace(/\$\{(.*)\}/s, (_, worth: string) => currency(Number(worth) * points));
