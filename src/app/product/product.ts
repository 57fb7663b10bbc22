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

/** Something per language, keyed by language id. */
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
  /** Frames of a 360-degree picture. */
  imagesLength?: number;
  sort?: number;
  isDefault?: boolean;
  isSilent?: boolean;
}

/** What a property, or one of its values, is called: read the `name` field. */
export type PropertyNames = PerLanguage<{ name: string; description?: string }>;

export interface ProductProperty {
  id: number;
  names: PropertyNames;
  values: ProductPropertyValue[];
}

/** What the shopper chose among a property's values, such as a cut or a size. */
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

/** A table: for each value its amount in every size. */
export interface NutritionValues {
  sizes: { names?: PerLanguage<string> }[];
  values: { name?: string; names?: PerLanguage<string>; sizeValues: Measure[] }[];
}

/** What the chosen branch says of a product. */
export interface ProductBranch {
  isActive?: boolean;
  isVisible?: boolean;
  isOutOfStock?: boolean;
  /** Price of one unit, or of one weight unit when the product is weighable. */
  regularPrice?: number;
  salePrice?: number;
  caseSalePrice?: number;
  /** `packQuantity` units cost `packPrice`. */
  packPrice?: number;
  packQuantity?: number;
  case?: { price?: number; items?: number; specials?: Special[] };
  /** Untaxed amount tied to each unit, such as a deposit. */
  linkedProductPrice?: number;
  /** Fractions: 0.17 is 17 %. */
  taxAmount?: number;
  markupPercentage?: number;
  ageRestriction?: number;
  isEbtEligible?: boolean;
  isEbtCashEligible?: boolean;
  countryOfOrigin?: PerLanguage<string>;
  aisleName?: string;
  specials?: Special[];
}

/** A product of the catalogue with the data of the chosen branch. Lists and cart lines share one object. */
export interface Product {
  /** The retailer's id, base of the line key; the text itself for a free-text line. */
  id: number | string;
  /** The catalogue-wide id. */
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
  /** Of one unit, in the default weight unit. A weighable product without it is sold by weight only. */
  weight?: number;
  unitResolution?: number;
  /** An id of `PRODUCT_DISPLAY`. */
  productDisplayModeId?: number;
  numberOfItems?: number;
  unitOfMeasure?: UnitOfMeasure;
  unitOfNormalization?: UnitOfMeasure;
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
  /** Since when its data holds. */
  dataEffectiveTime?: string;
  /** Who filled in its data. */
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

  // Set on the device.
  soldBy?: SoldBy;
  singleLine?: CartLine;
  caseLine?: CartLine;
  /** The shopper buys it by the case. */
  isCaseMode?: boolean;
  /** Its tile shows the stepper. */
  editState?: boolean;
  /** The list in which it was opened. */
  itemsData?: ListContext;
  /** Offered in place of this product, which is out of stock. */
  _suggestions?: Product[];
  /** Those of them that the shopper was offered last. */
  offered?: Product[];
  showReplacementLabel?: boolean;
  /** The product out of stock that this one would replace. */
  oosProduct?: Product;
  /** How much of this one was wanted where something in its place was asked for, such as in a past order. */
  wanted?: Partial<Pick<CartLine, 'quantity' | 'soldBy' | 'isCase'>>;
  showOutOfStock?: boolean;
  indexPosition?: number;
}
