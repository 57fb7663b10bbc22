import { ByLanguage } from '../frame/config/settings';

/** A tag that the retailer or the global catalogue has given to products. */
export interface ProductTag {
  id: number;
  languages: ByLanguage<{ displayName?: string; iconResourceUrl?: string; description?: string }>;
  priority?: number;
  /**
   * The retailer to which the tag belongs. If it isn't the shop's own retailer, products have the tag in
   * `parentProductTags` instead of `productTags`.
   */
  retailerId?: number;
  specialsCount?: number;
}

/** Says that a product has a certain tag. */
export interface ProductTagRelation {
  id: number;
  /** A value of `PRODUCT_TAG_TYPES`, or 9 for sell dates. */
  typeId?: number;
  isActive?: boolean;
  isRetailerRelation?: boolean;
  isGS1Relation?: boolean;
  isGlobalRelation?: boolean;
  /** Whether the retailer has removed a tag that the global catalogue gives to the product. */
  isExcluded?: boolean;
  showIconOnProductPageOnly?: boolean;
  /** A value of `TAG_DATE_CONFIGURATION_TYPE`. */
  sellDaysType?: number;
  sellDaysAvailableWeekdays?: number[];
  sellDaysUnavailableDateRange?: { start?: string; end?: string };
}

export const isProductTagRelationActive = (relation: ProductTagRelation): boolean =>
  !!relation.isActive &&
  (!!relation.isRetailerRelation || !!relation.isGS1Relation || !relation.isGlobalRelation || !relation.isExcluded);
