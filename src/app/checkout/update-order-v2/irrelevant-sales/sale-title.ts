import { checkIsCalculateCheckoutTime } from '../../../cart/irrelevant-sales';
import { translate } from '../../../frame/filters/translate';

/** Says what becomes of lines that can't be had, or of specials or coupons that won't hold. */
export function saleTitle(type: 'line' | 'special' | 'coupon', count: number): string {
  const reason = type === 'line' ? 'oos' : checkIsCalculateCheckoutTime() ? 'checkout' : 'collect';
  const saleType = translate(count === 1 ? type : `${type}s`).toLowerCase();
  return translate(`irre_sales_${reason}_${count === 1 ? 'one' : 'many'}`)
    .replace('{saleType}', () => saleType)
    .replace('{count}', String(count));
}
