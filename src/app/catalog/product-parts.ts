import { QvLineQuantity } from '../cart/line-quantity/line-quantity';
import { OutOfStock } from '../cart/out-of-stock';
import { QvUnitWeight } from '../cart/unit-weight/unit-weight';
import { PRODUCT_FILTERS } from '../product/filters';
import { QvPrice } from '../product/price/price';
import { QvPromotion } from './specials/promotion/promotion';
import { QvSaleIcon } from './specials/sale-icon/sale-icon';

/** For the `imports` of a component that shows a product with its price, its specials and its quantity in the cart. */
export const PRODUCT_PARTS = [
  PRODUCT_FILTERS,
  OutOfStock,
  QvLineQuantity,
  QvPrice,
  QvPromotion,
  QvSaleIcon,
  QvUnitWeight,
] as const;
