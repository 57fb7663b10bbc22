import type { SpecialReminder } from '../../../cart/types';
import type { Product } from '../../../product/product';
import { name } from '../../../frame/filters/name';
import { PROMOTION_TYPES } from '../../../product/enums';
import type { Special } from '../../../product/special';

export interface SaleIconKind {
  class: string;
  /** Id of the icon. "%translate%" in it is replaced by a suffix for the language. */
  image: string;
  /** How much the shopper has to buy for the special, such as "3" or "2kg". */
  purchaseTotal?: string;
}

/**
 * Returns the special that a product's badge shows. A special for club members comes first. If there is none, the order
 * of `PROMOTION_TYPES` decides.
 */
export function chooseSpecial(specials: readonly Special[], withCoupons: boolean): Special | undefined {
  const clubCount = ({ loyaltyClubsIds = [] }: Special) => loyaltyClubsIds.length;
  const type = ({ firstLevel }: Special) => firstLevel?.type ?? Infinity;
  return specials
    .filter(({ isCoupon }) => withCoupons || !isCoupon)
    .reduce<Special | undefined>(
      (choice, special) =>
        !choice || clubCount(special) > clubCount(choice) || (!clubCount(choice) && type(special) < type(choice))
          ? special
          : choice,
      undefined,
    );
}

/**
 * Returns the translation key of the reminder on a badge. There is one if the cart contains products of the special,
 * but not enough of them, or if the shopper can still choose a gift.
 */
export function reminderTextKey(special: Special, reminder?: SpecialReminder): string | undefined {
  if (!reminder || (reminder.awarded && !reminder.showProductsFrom)) return undefined;
  return special.hasOneProduct && !reminder.awarded ? 'special_reminder_bubble_title' : 'special_reminder_button_title';
}

/**
 * Returns the icon for a special. Set `isWhole` if the special has `levels`, which describe what to buy and what to get
 * for it. A special in a product's data has only a summary of this, `firstLevel`.
 */
export function saleIconKind(special: Special, isWhole: boolean, product?: Product): SaleIconKind {
  const level = isWhole ? special.levels?.[0] : undefined;
  const type = isWhole ? level?.type : special.firstLevel?.type;
  const total = isWhole ? level?.purchases?.[0]?.total : special.firstLevel?.firstPurchaseTotal;
  const gift = isWhole ? level?.gifts?.[0] : special.firstLevel?.firstGift;
  const purchaseTotal = String(total ?? '');

  const fixed = {
    class: 'fixed-sale',
    image: `qv-icons-${special.loyaltyClubsIds?.length ? 'club' : 'sale'}%translate%`,
  };
  const getOne = { class: 'over-amount-sale', image: 'qv-icons-gift-sale', purchaseTotal };
  switch (type) {
    case PROMOTION_TYPES.BUY_X_GET_Y_IN_PROMOTION:
      return gift?.total === 0 ? getOne : fixed;
    case PROMOTION_TYPES.BUY_X_GET_Y_DISCOUNT_PROMOTION:
      return gift?.quantity === 1 && gift.total === 1 ? getOne : fixed;
    case PROMOTION_TYPES.BUY_X_IN_Y_PROMOTION: {
      if (!total || total <= 1) return fixed;
      const unit = product?.isWeighable ? name(product.unitOfMeasure?.names) : '';
      return { class: 'buy-x-sale', image: 'qv-icons-background-sale', purchaseTotal: purchaseTotal + unit };
    }
    case PROMOTION_TYPES.TOTAL_GET_Y_IN_PROMOTION:
      return { class: 'over-amount-sale', image: 'qv-icons-gift-sale' };
    case PROMOTION_TYPES.DISCOUNT_TOTAL_PROMOTION:
    case PROMOTION_TYPES.BUY_X_GET_DISCOUNT_PROMOTION:
      return { class: 'discount-sale', image: 'qv-icons-discount-sale' };
    default:
      return fixed;
  }
}
