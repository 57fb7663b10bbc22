import type { Bumper } from './bumper';
import type { ListContext } from './list-context';
import type { PRODUCT_DISPLAY, HomePageCarouselDisplayType } from './enums';
import type { ProductTagRelation } from './product-tag';
import type { Special } from './special';
import type { CartLine } from '../cart/types';

declare module '../frame/config/types' {
  interface RetailerSettings {
    homePageCarousel?: HomePageCarouselDisplayType;
  }
}

/** Values for each language, by its id. */
export type PerLanguage<T> = Record<number | string, T>;

export type SoldBy = (typeof PRODUCT_DISPLAY)['WEIGHT' | 'UNIT']['name'];

export interface Named {
  id: number;
  names?: PerLanguage<string>;
}

export interface ProductImage {
  id?: number;
  url: string;
  /** A value of `IMAGE_TYPES`. */
  typeId?: number;
  /** Number of pictures from which a 360° picture is made. */
  imagesLength?: number;
  sort?: number;
  isDefault?: boolean;
  isSilent?: boolean;
}

/** The names of a property or of one of its values. The text is in the field `name`. */
export type PropertyNames = PerLanguage<{ name: string; description?: string }>;

export interface ProductProperty {
  id: number;
  names: PropertyNames;
  values: ProductPropertyValue[];
}

/**
 * A value of a property, such as "sliced". If the shopper has chosen it, `propertyNames` contains the names of the
 * property.
 */
export interface ProductPropertyValue {
  id: number;
  names?: PropertyNames;
  propertyNames?: PropertyNames;
}

export interface UnitOfMeasure {
  id?: number;
  names: PerLanguage<string>;
  defaultName?: string;
}

export interface Measure {
  value?: number | string;
  unitOfMeasure?: UnitOfMeasure;
}

export interface NutritionFact extends Measure {
  nutritionFact: { name: string };
}

/** A table of nutrition facts, with a column for each size and a row for each value. */
export interface NutritionValues {
  sizes: { names?: PerLanguage<string> }[];
  values: { name?: string; names?: PerLanguage<string>; sizeValues: Measure[] }[];
}

/** The data of a product that depend on the branch. */
export interface ProductBranch {
  isActive?: boolean;
  isVisible?: boolean;
  isOutOfStock?: boolean;
  /** Price of one unit, or of one weight unit if the product is weighable. */
  regularPrice?: number;
  salePrice?: number;
  caseSalePrice?: number;
  /** `packQuantity` units cost `packPrice`. */
  packPrice?: number;
  packQuantity?: number;
  case?: { price?: number; items?: number; specials?: Special[] };
  /** Untaxed part of each unit's price, such as a deposit. */
  linkedProductPrice?: number;
  /** As a fraction: 0.17 is 17 %. */
  taxAmount?: number;
  markupPercentage?: number;
  ageRestriction?: number;
  isEbtEligible?: boolean;
  isEbtCashEligible?: boolean;
  countryOfOrigin?: PerLanguage<string>;
  aisleName?: string;
  specials?: Special[];
}

/** A product of the catalogue with the data of the chosen branch. A list and the cart may share one object. */
export interface Product {
  /**
   * The retailer's id of the product, which is part of the keys of cart lines. If the shopper has entered a free text
   * instead of choosing a product, this is that text.
   */
  id: number | string;
  /** The product's id in the global catalogue. The retailer's own id is `id`. */
  productId?: number;
  names?: PerLanguage<{ short?: string; long?: string }>;
  name?: string;
  localName?: string;
  barcode?: string;
  localBarcode?: string;
  brand?: { id?: number; names?: PerLanguage<string> };
  family?: {
    id: number;
    names?: PerLanguage<unknown>;
    image?: string;
    description?: string;
    categories?: Named[];
    categoriesPaths?: Named[][];
  };
  categories?: Named[];
  department?: { id: number };
  productTags?: number[];
  productTagsData?: ProductTagRelation[];

  isWeighable?: boolean;
  /**
   * For a weighable product: the weight of one unit, in the default weight unit. Without it, the product is sold only
   * by weight. For other products: the size of one item, in `unitOfMeasure`.
   */
  weight?: number;
  unitResolution?: number;
  /** An id of `PRODUCT_DISPLAY`. */
  productDisplayModeId?: number;
  numberOfItems?: number;
  unitOfMeasure?: UnitOfMeasure;
  /** The unit that `unitPrice` is for. Back ends may send only its name, such as "100 g". */
  unitOfNormalization?: UnitOfMeasure | string;
  unitPrice?: number;

  quantityLimit?: number;
  isCoupon?: boolean;
  isForAllUsers?: boolean;
  isGeneralCouponBlocked?: boolean;
  isSubsidy?: boolean;
  productProperties?: ProductProperty[];

  image?: ProductImage;
  images?: ProductImage[];
  data?: PerLanguage<{ attributesList?: string; description?: string; [field: string]: unknown }>;
  nutritionFacts?: NutritionFact[];
  nutritionValues?: NutritionValues;
  dimensions?: Partial<Record<'height' | 'depth' | 'width' | 'netWeight' | 'grossWeight', Measure>>;
  /** The date since which the data are valid. */
  dataEffectiveTime?: string;
  /** Id of the source from which the data come. */
  dataEnrichmentTypeId?: number;
  metaData?: {
    originCountries?: { names?: PerLanguage<string> }[];
    ph?: number;
    fruitPercentage?: number;
    fatPercentage?: number;
    creamPercentage?: number;
    alcoholPercentage?: number;
  };
  supervisions?: { id?: number; name?: string; names?: PerLanguage<string>; image?: string; imageUrl?: string }[];
  recipes?: Bumper[];
  videos?: Bumper[];
  promotionBanners?: Bumper[];
  branch?: ProductBranch;

  // The app sets the following fields. The back end doesn't send them.
  soldBy?: SoldBy;
  singleLine?: CartLine;
  caseLine?: CartLine;
  /** Whether the product is added to the cart by the case. */
  isCaseMode?: boolean;
  /** Whether the product's tile shows the stepper. */
  editState?: boolean;
  /** Data about the list that has shown the product last, such as the product's position in it. */
  itemsData?: ListContext;
  /** The replacements for this product, which is out of stock. */
  _suggestions?: Product[];
  /** The replacements that the shopper was offered last. */
  offered?: Product[];
  showReplacementLabel?: boolean;
  /** The product that is out of stock and would be replaced by this one. */
  oosProduct?: Product;
  /** The quantity in the cart, list or past order from which the shopper has opened the dialog with replacements. */
  wanted?: Partial<Pick<CartLine, 'quantity' | 'soldBy' | 'isCase'>>;
  showOutOfStock?: boolean;
  indexPosition?: number;
}
