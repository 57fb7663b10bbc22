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

/** Adds or takes off the tax where stored and shown prices differ in it. */
function withTax(price: number, { taxAmount }: ProductBranch): number {
  const { isRegularPriceWithTax, includeTaxInPrice } = display.retailer ?? {};
  const factor = 1 + (taxAmount ?? 0);
  if (isRegularPriceWithTax && includeTaxInPrice === false) return price / factor;
  return !isRegularPriceWithTax && includeTaxInPrice === true ? price * factor : price;
}

/** A product's price without sales; `withoutLinked` leaves its deposit out. */
export function regularPrice(product: Displayed, isCase = false, withoutLinked = false): number {
  const branch = product?.branch;
  if (!branch) return 0;
  const pack = isCase ? branch.case : null;
  const deposit = withoutLinked ? (branch.linkedProductPrice ?? 0) * (pack ? (pack.items ?? 1) : 1) : 0;
  return withTax(((pack ? pack.price : branch.regularPrice) ?? 0) - deposit, branch);
}

/** A product's price in a sale, if it has one. */
export function salePrice(product: Displayed, isCase = false): number | undefined {
  const branch = product?.branch;
  const price = isCase ? branch?.caseSalePrice : branch?.salePrice;
  return branch && price != null ? withTax(price, branch) : undefined;
}

/** The names of the unit that a product's amount is given in, for `name`; `weighable` is that of weighable ones. */
export function unitNames(product: Displayed, weighable?: Names): Names {
  if (!product) return '';
  if (product.isWeighable) return weighable || display.defaultWeightUnitNames;
  return product.unitOfMeasure?.names || product.unitOfMeasure?.defaultName || '';
}

/** How a product is to be, as the shopper chose it, such as "Cut: sliced". */
export const propertyText = (value?: ProductPropertyValue | null): string =>
  value?.names ? `${name(value.propertyNames, 'name')}${translate(':')} ${name(value.names, 'name')}` : '';

/** The amount and unit of a product, such as "6×330 ml", or of `quantity` of it. */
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

/** How much of a product a line holds: a number, or an amount with its unit when it is weighed. */
export function cartLineQuantity(line: Counted, quantity?: number, soldBy?: string | false | null): number | string {
  const { product, isCase } = line;
  if (line.isProductOutOfStock) return 0;
  if (line.isPseudo) return line.quantity || 0;
  const counted = isCase || !product?.isWeighable || (product.weight && (!soldBy || soldBy === 'Unit'));
  const amount = quantity ?? line.quantity ?? 0;
  return counted ? amount : productWeight(product, isCase, undefined, amount, soldBy);
}

/** A product's name in the current language; a case says so, with its size. */
export function productName(product: Displayed, isCase = false, field = 'short'): string {
  const text = name(product?.names, field);
  if (!isCase) return text;
  const size = product?.isWeighable ? productWeight(product, true) : product?.branch?.case?.items;
  return `${text} - ${size ? `${translate('Case of')} ${size}` : translate('Case')}`;
}

const shown = (image: ProductImage | null | undefined, silent: boolean): image is ProductImage =>
  !!image?.url && (silent || !image.isSilent);

/** The address of a product's main picture; `silent` takes one that lists leave out, too. */
export const productImage = (product: Displayed, size?: ImageSize, silent = false): string =>
  image(shown(product?.image, silent) ? product?.image?.url : '', size);

/** A product's pictures, the main one first. */
export const productImages = (product: Displayed, silent = false): ProductImage[] =>
  [product?.image, ...(product?.images ?? [])].filter(each => shown(each, silent));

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

/** Those that show a product, for a component's `imports` beside the `FILTERS` that show anything. */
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
