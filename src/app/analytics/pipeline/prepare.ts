import type { RequestError } from '../../frame/api/types';
import { name } from '../../frame/filters/name';
import { productName, regularPrice } from '../../product/filters';
import type { Product } from '../../product/product';
import { isUnitsWeighable } from '../../product/sale-unit';
import type { DataLayerPayload, PushedData } from '../data-layer';
import type { EventName } from '../enums';
import type { EventBuilder, EventProduct, Item, PreparedData, PreparedEvent } from './types';
import { toRoundedNumber, toShortText } from './values';

/** Fields that some back ends add to a product for analytics. */
type ReportedProduct = Product & { price?: number; coupon?: string; affiliation?: string; addedFrom?: string };

export type Circumstances = Pick<PreparedData, 'location' | 'cartUpdateComplete' | 'serverEvents'>;

const FROM_LISTS: EventName[] = ['addToCart', 'productImpressions', 'productClick', 'productDetail'];
const OF_ONE_LINE: EventName[] = ['addToCart', 'removeFromCart'];
const VALUED: EventName[] = ['productDetail', 'productClick', 'addToCart', 'removeFromCart', 'checkout'];

/** Prepares a shop event for `builder`, which then builds the analytics event. Doesn't change its arguments. */
export function prepareEvent(
  event: EventName,
  { data = {}, products, purchase, promotion, wishListItem }: DataLayerPayload,
  builder: EventBuilder,
  circumstances: Circumstances,
): PreparedEvent {
  const prepared: PreparedEvent = { data: { ...prepareData(data), ...circumstances, event } };
  if (purchase) {
    prepared.purchase = {
      id: toShortText(purchase.id),
      revenue: toRoundedNumber(purchase.revenue, 2),
      shippingTier: toShortText(purchase.affiliation),
      tax: toRoundedNumber(purchase.tax, 2),
      shipping: toRoundedNumber(purchase.shipping, 2),
      coupon: toShortText(purchase.coupon),
      paymentType: toShortText(purchase.paymentType),
    };
  }
  if (wishListItem) {
    const { names, price, branch } = wishListItem as ReportedProduct;
    const item = { name: toShortText(name(names, 'short')), price: toRoundedNumber(price ?? branch?.regularPrice, 2) };
    prepared.wishListItem = builder.prepareWishListItem(item);
  }
  const items = products && prepareProducts(event, products, builder, prepared.data.productsStartingPosition);
  if (items?.length) {
    prepared.products = items;
    if (VALUED.includes(event)) prepared.values = calculateValues(items);
  }
  if (promotion && typeof promotion === 'object') {
    const { id, name: title, pictureUrl, image, url } = promotion as Record<string, unknown>;
    const { type } = prepared.data;
    prepared.promotion = builder.preparePromotion({
      id: toShortText(id),
      creativeName: toShortText(title) ?? ['Untitled', type].filter(Boolean).join(' '),
      creativeUrl: toShortText(pictureUrl || image || url),
      type,
    });
  }
  return prepared;
}

function prepareData(data: PushedData): Omit<PreparedData, 'event' | keyof Circumstances> {
  const numberFrom = (value: unknown, least: number, digits?: number) =>
    Number(value) >= least ? toRoundedNumber(value, digits) : undefined;
  return {
    searchTerm: toShortText(data.query),
    resultsCount: numberFrom(data.results, 0),
    quantity: numberFrom(data.quantity, Number.MIN_VALUE, 2),
    step: numberFrom(data.step, Number.MIN_VALUE),
    option: toShortText(data.option),
    clubMemberAmount: toRoundedNumber(data.clubMemberAmount, 2),
    email: toShortText(data.email),
    error: errorText(data.error),
    type: toShortText(data.type),
    category: toShortText(data.category),
    action: toShortText(data.action),
    label: toShortText(name(data.label)),
    productsStartingPosition: numberFrom(data.productsStartingPosition, 0) ?? 0,
  };
}

/** Returns the back end's error message. Without one, returns the message of the error itself. */
function errorText(error: unknown): string | undefined {
  if (typeof error !== 'object') return error ? String(error) : undefined;
  const { response, message } = Object(error) as Partial<RequestError & Error>;
  const said = response?.error ?? message;
  return said ? String(said) : undefined;
}

function prepareProducts(event: EventName, products: unknown[], builder: EventBuilder, start: number): Item[] {
  const items: Item[] = [];
  for (const entry of products) {
    const product = (Object(entry).item ?? entry) as ReportedProduct;
    if (!product || typeof product !== 'object') continue;
    const position = FROM_LISTS.includes(event) ? (product.indexPosition ?? 0) : start + items.length;
    const item = builder.prepareProduct(event, { ...toEventProduct(event, product), currentProductPosition: position });
    if (item) items.push(item);
  }
  return items;
}

function toEventProduct(event: EventName, product: ReportedProduct): EventProduct {
  const { branch, family, isCaseMode, singleLine, weight } = product;
  const change = singleLine && (Math.abs(singleLine.quantity - (singleLine.oldQuantity ?? 0)) || singleLine.quantity);
  const held = (OF_ONE_LINE.includes(event) ? change : singleLine?.quantity) || 1;
  // A weighed product is reported as one piece, at the price of the whole quantity that the event is about. A case has
  // its own price.
  const isWeighed = !!product.isWeighable && !isCaseMode;
  const amount = isWeighed ? held : 1;
  const price = isWeighed
    ? amount * (branch?.regularPrice ?? 0)
    : toRoundedNumber(regularPrice(product, isCaseMode), 2);
  const [regular, sale] = isCaseMode
    ? [branch?.case?.price, branch?.caseSalePrice]
    : [branch?.regularPrice, branch?.salePrice];
  const saved = regular && sale !== undefined && sale !== null && sale >= 0 ? regular - sale : undefined;
  const discount = saved === undefined ? undefined : saved * amount;
  // `price` and `discount` are calculated from the price per unit of weight, such as a kilogram. If the cart counts
  // pieces, they have to be multiplied by the weight of one piece.
  const isByUnit = isWeighed && isUnitsWeighable(product) && (singleLine?.soldBy ?? product.soldBy) !== 'Weight';
  const perCartUnit = (sum?: number) => toRoundedNumber(sum && isByUnit ? sum * weight! : sum, 2);
  const category = family?.categoriesPaths?.[0]?.[0] ?? product.categories?.[0];
  return {
    id: toShortText(product.id),
    productName: name(product.names, 'short') ? toShortText(productName(product, isCaseMode)) : undefined,
    brandName: toShortText(name(product.brand?.names)) ?? 'no_brand',
    category: toShortText(name(category?.names)),
    coupon: toShortText(product.coupon),
    affiliation: toShortText(product.affiliation),
    addedFrom: toShortText(product.addedFrom),
    isWeighable: isWeighed,
    unitResolution: toRoundedNumber(product.unitResolution, 2),
    weight: toRoundedNumber(weight, 2),
    itemWeight: isWeighed ? toRoundedNumber((product.unitResolution ?? NaN) * held, 3) : undefined,
    price,
    pricePerCartQuantity: perCartUnit(price),
    currentDiscount: toRoundedNumber(discount, 2),
    currentDiscountPrecent: saved === undefined ? undefined : toRoundedNumber((100 * saved) / regular!, 2),
    currentDiscountPerCartQuantity: perCartUnit(discount),
    quantity: isWeighed ? 1 : toRoundedNumber(held),
    cartQuantity: singleLine && (isWeighed ? 1 : toRoundedNumber(change) || 1),
  };
}

function calculateValues(items: Item[]): PreparedEvent['values'] {
  const discountedPrice = ({ price, discount = 0 }: Item) => price - discount;
  const [first] = items;
  return {
    itemValue: toRoundedNumber(discountedPrice(first), 2),
    cartItemValue: toRoundedNumber(discountedPrice(first) * (first.quantity ?? 0), 2),
    checkoutValue: toRoundedNumber(
      items.reduce((sum, item) => sum + discountedPrice(item) * (item.quantity ?? 0), 0),
      2,
    ),
  };
}
