import { ByLanguage } from '../frame/config/settings';

/** A mark that the retailer or the global catalogue puts on products. */
export interface ProductTag {
  id: number;
  languages: ByLanguage<{ displayName?: string; iconResourceUrl?: string; description?: string }>;
  priority?: number;
  /** Another retailer's tag marks the products of a parent catalogue. */
  retailerId?: number;
  specialsCount?: number;
}

/** How a product carries a product tag. */
export interface ProductTagRelation {
  id: number;
  /** A value of `PRODUCT_TAG_TYPES`, or 9 for sell dates. */
  typeId?: number;
  isActive?: boolean;
  isRetailerRelation?: boolean;
  isGS1Relation?: boolean;
  isGlobalRelation?: boolean;
  /** The retailer excluded a global relation. */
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
