import { QvLineQuantity } from '../cart/line-quantity/line-quantity';
import { OutOfStock } from '../cart/out-of-stock';
import { QvUnitWeight } from '../cart/unit-weight/unit-weight';
import { PRODUCT_FILTERS } from '../product/filters';
import { QvPrice } from '../product/price/price';
import { QvPromotion } from './specials/promotion/promotion';
import { QvSaleIcon } from './specials/sale-icon/sale-icon';

/** What shows a product that can be bought, with its price and its stepper, for a component's `imports`. */
export const PRODUCT_PARTS = [
  PRODUCT_FILTERS,
  OutOfStock,
  QvLineQuantity,
  QvPrice,
  QvPromotion,
  QvSaleIcon,
  QvUnitWeight,
] as const;
