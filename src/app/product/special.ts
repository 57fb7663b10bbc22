import type { PerLanguage, Product } from './product';

export interface SpecialPurchase {
  type?: number;
  total?: number;
  quantity?: number;
  products?: Product[];
  esProducts?: Product[];
  /** How much the shopper still has to buy. Undefined if the cart contains none of the products yet, or enough. */
  remainder?: number;
}

/** A promotion. If it comes as a part of a product's data, it contains only a summary. */
export interface Special {
  id: number;
  description?: string;
  names?: PerLanguage<{
    name?: string;
    nameWithoutDeposit?: string;
    promotionTag?: string;
    promotionTagWithoutDeposit?: string;
    limitText?: string;
  }>;
  frontendImageUrl?: string;
  startDate?: string;
  endDate?: string;
  priority?: number;
  sort?: number;
  isCoupon?: boolean;
  isCase?: boolean;
  loyaltyClubsIds?: number[];
  icons?: Record<number, PerLanguage<{ description?: string }>>;
  item?: Product;
  hasOneProduct?: boolean;
  hasMultipleBuckets?: boolean;
  showProductsFrom?: string;
  limit?: number;
  levels?: { type?: number; purchases?: SpecialPurchase[]; gifts?: SpecialPurchase[] }[];
  firstLevel?: { type?: number; firstPurchaseTotal?: number; firstGift?: { total?: number; quantity?: number } };
}
