import { Pipe, PipeTransform } from '@angular/core';
import type { CartLine } from '../cart/types';
import type { Product, ProductBranch, ProductImage, ProductPropertyValue } from './product';
import { QvUnitsPipe, qvUnits } from './units/amount';
import { QvDynamicUnitsPricePipe, QvUnitsPricePipe } from './units/unit-price';
import { ImageSize, image } from '../frame/filters/image';
import { Names, name } from '../frame/filters/name';
import { display } from '../frame/filters/display';
import { translate } from '../frame/filters/translate';

type Displayed = Partial<Product> | null | undefined;

/** Adds or subtracts the tax, if the retailer stores prices with tax and shows them without, or the other way round. */
export function adjustTax(price: number, { taxAmount }: ProductBranch): number {
  const { isRegularPriceWithTax, includeTaxInPrice } = display.retailer ?? {};
  const factor = 1 + (taxAmount ?? 0);
  if (isRegularPriceWithTax && includeTaxInPrice === false) return price / factor;
  return !isRegularPriceWithTax && includeTaxInPrice === true ? price * factor : price;
}

/** Returns a product's price without sales. `withoutLinked` subtracts its deposit. */
export function regularPrice(product: Displayed, isCase = false, withoutLinked = false): number {
  const branch = product?.branch;
  if (!branch) return 0;
  const pack = isCase ? branch.case : null;
  const deposit = withoutLinked ? (branch.linkedProductPrice ?? 0) * (pack ? (pack.items ?? 1) : 1) : 0;
  return adjustTax(((pack ? pack.price : branch.regularPrice) ?? 0) - deposit, branch);
}

export function salePrice(product: Displayed, isCase = false): number | undefined {
  const branch = product?.branch;
  const price = isCase ? branch?.caseSalePrice : branch?.salePrice;
  return branch && price != null ? adjustTax(price, branch) : undefined;
}

/**
 * Returns the names of the unit in which a product's size is given. The function `name` picks the one in the current
 * language. `weighable` replaces the default unit of weighable products.
 */
export function unitNames(product: Displayed, weighable?: Names): Names {
  if (!product) return '';
  if (product.isWeighable) return weighable || display.defaultWeightUnitNames;
  return product.unitOfMeasure?.names || product.unitOfMeasure?.defaultName || '';
}

/** Returns the property that the shopper has chosen for a product, such as "Cut: sliced". */
export const propertyText = (value?: ProductPropertyValue | null): string =>
  value?.names ? `${name(value.propertyNames, 'name')}${translate(':')} ${name(value.names, 'name')}` : '';

/**
 * Returns the size of a product with its unit, such as "6×330 ml". With `quantity`, returns the size of this quantity.
 */
export function productWeight(
  product: Displayed,
  isCase = false,
  separator?: string,
  quantity?: number | null,
  soldBy?: string | false | null,
): string {
  if (!product || quantity === 0) return product ? '0' : '';
  const byWeight = soldBy === 'Weight';
  const pack = isCase ? product.branch?.case?.items : 0;
  let amount = quantity == null ? (product.weight ?? 0) : byWeight ? quantity : quantity * (product.weight || 1);
  if (pack) amount = product.isWeighable ? pack : amount * pack;
  const items = (product.numberOfItems ?? 0) > 1 ? `${product.numberOfItems}×` : '';
  const convertInGroup = !!product.isWeighable && (byWeight || !product.weight);
  return items + qvUnits(amount, name(unitNames(product)), { separator, convertInGroup });
}

type Counted = Partial<Pick<CartLine, 'product' | 'quantity' | 'isCase' | 'isPseudo' | 'isProductOutOfStock'>>;

/** Returns a line's quantity: a number, or a text such as "1.5 kg" if the quantity is a weight. */
export function cartLineQuantity(line: Counted, quantity?: number, soldBy?: string | false | null): number | string {
  const { product, isCase } = line;
  if (line.isProductOutOfStock) return 0;
  if (line.isPseudo) return line.quantity || 0;
  const counted = isCase || !product?.isWeighable || (product.weight && (!soldBy || soldBy === 'Unit'));
  const amount = quantity ?? line.quantity ?? 0;
  return counted ? amount : productWeight(product, isCase, undefined, amount, soldBy);
}

/** Returns a product's name in the current language. For a case, adds the word "Case" and the size. */
export function productName(product: Displayed, isCase = false, field = 'short'): string {
  const text = name(product?.names, field);
  if (!isCase) return text;
  const size = product?.isWeighable ? productWeight(product, true) : product?.branch?.case?.items;
  return `${text} - ${size ? `${translate('Case of')} ${size}` : translate('Case')}`;
}

const isShown = (image: ProductImage | null | undefined, silent: boolean): image is ProductImage =>
  !!image?.url && (silent || !image.isSilent);

/**
 * Returns the URL of a product's main picture. A picture that the back end marks as `isSilent` counts as missing,
 * unless `silent` is true.
 */
export const productImage = (product: Displayed, size?: ImageSize, silent = false): string =>
  image(isShown(product?.image, silent) ? product?.image?.url : '', size);

/** Returns a product's pictures, the main one first. */
export const productImages = (product: Displayed, silent = false): ProductImage[] =>
  [product?.image, ...(product?.images ?? [])].filter(each => isShown(each, silent));

@Pipe({ name: 'regularPrice', pure: false })
export class RegularPricePipe implements PipeTransform {
  readonly transform = regularPrice;
}

@Pipe({ name: 'salePrice', pure: false })
export class SalePricePipe implements PipeTransform {
  readonly transform = salePrice;
}

@Pipe({ name: 'unitNames', pure: false })
export class UnitNamesPipe implements PipeTransform {
  readonly transform = unitNames;
}

@Pipe({ name: 'productWeight', pure: false })
export class ProductWeightPipe implements PipeTransform {
  readonly transform = productWeight;
}

@Pipe({ name: 'productName', pure: false })
export class ProductNamePipe implements PipeTransform {
  readonly transform = productName;
}

@Pipe({ name: 'cartLineQuantity', pure: false })
export class CartLineQuantityPipe implements PipeTransform {
  readonly transform = cartLineQuantity;
}

@Pipe({ name: 'productImage' })
export class ProductImagePipe implements PipeTransform {
  readonly transform = productImage;
}

@Pipe({ name: 'productImages' })
export class ProductImagesPipe implements PipeTransform {
  readonly transform = productImages;
}

/** The pipes for data of products, for a component's `imports`. `FILTERS` contains those for other data. */
export const PRODUCT_FILTERS = [
  RegularPricePipe,
  SalePricePipe,
  ProductNamePipe,
  ProductWeightPipe,
  CartLineQuantityPipe,
  UnitNamesPipe,
  ProductImagePipe,
  ProductImagesPipe,
  QvUnitsPipe,
  QvUnitsPricePipe,
  QvDynamicUnitsPricePipe,
] as const;
