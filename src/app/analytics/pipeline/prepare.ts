import type { RequestError } from '../../frame/api/types';
import { name } from '../../frame/filters/name';
import { productName, regularPrice } from '../../product/filters';
import type { Product } from '../../product/product';
import { isUnitsWeighable } from '../../product/sale-unit';
import type { DataLayerPayload, PushedData } from '../data-layer';
import type { EventName } from '../enums';
import type { EventBuilder, EventProduct, Item, PreparedData, PreparedEvent } from './types';
import { number, text } from './values';

/** Fields that some back ends add to a product for analytics. */
type ReportedProduct = Product & { price?: number; coupon?: string; affiliation?: string; addedFrom?: string };

export type Circumstances = Pick<PreparedData, 'location' | 'cartUpdateComplete' | 'serverEvents'>;

const FROM_LISTS: EventName[] = ['addToCart', 'productImpressions', 'productClick', 'productDetail'];
const OF_ONE_LINE: EventName[] = ['addToCart', 'removeFromCart'];
const VALUED: EventName[] = ['productDetail', 'productClick', 'addToCart', 'removeFromCart', 'checkout'];

/** Converts a shop event to the common form from which all formats are built. Doesn't change its arguments. */
export function prepare(
  event: EventName,
  { data = {}, products, purchase, promotion, wishListItem }: DataLayerPayload,
  builder: EventBuilder,
  circumstances: Circumstances,
): PreparedEvent {
  const prepared: PreparedEvent = { data: { ...prepareData(data), ...circumstances, event } };
  if (purchase) {
    prepared.purchase = {
      id: text(purchase.id),
      revenue: number(purchase.revenue, 2),
      shippingTier: text(purchase.affiliation),
      tax: number(purchase.tax, 2),
      shipping: number(purchase.shipping, 2),
      coupon: text(purchase.coupon),
      paymentType: text(purchase.paymentType),
    };
  }
  if (wishListItem) {
    const { names, price, branch } = wishListItem as ReportedProduct;
    const item = { name: text(name(names, 'short')), price: number(price ?? branch?.regularPrice, 2) };
    prepared.wishListItem = builder.prepareWishListItem(item);
  }
  const items = products && prepareProducts(event, products, builder, prepared.data.productsStartingPosition);
  if (items?.length) {
    prepared.products = items;
    if (VALUED.includes(event)) prepared.values = valuesOf(items);
  }
  if (promotion) {
    const { id, name: title, pictureUrl, image, url } = promotion as Record<string, unknown>;
    const { type } = prepared.data;
    prepared.promotion = builder.preparePromotion({
      id: text(id),
      creativeName: text(title) ?? ['Untitled', type].filter(Boolean).join(' '),
      creativeUrl: text(pictureUrl || image || url),
      type,
    });
  }
  return prepared;
}

function prepareData(data: PushedData): Omit<PreparedData, 'event' | keyof Circumstances> {
  const above = (value: unknown, least: number, digits?: number) =>
    Number(value) >= least ? number(value, digits) : undefined;
  return {
    searchTerm: text(data.query),
    resultsCount: above(data.results, 0),
    quantity: above(data.quantity, Number.MIN_VALUE, 2),
    step: above(data.step, Number.MIN_VALUE),
    option: text(data.option),
    clubMemberAmount: number(data.clubMemberAmount, 2),
    email: text(data.email),
    error: errorText(data.error),
    type: text(data.type),
    category: text(data.category),
    action: text(data.action),
    label: text(name(data.label)),
    productsStartingPosition: above(data.productsStartingPosition, 0) ?? 0,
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
    const item = builder.prepareProduct(event, { ...describe(event, product), currentProductPosition: position });
    if (item) items.push(item);
  }
  return items;
}

function describe(event: EventName, product: ReportedProduct): EventProduct {
  const { branch, family, isCaseMode, singleLine, weight } = product;
  const change = singleLine && (Math.abs(singleLine.quantity - (singleLine.oldQuantity ?? 0)) || singleLine.quantity);
  const held = (OF_ONE_LINE.includes(event) ? change : singleLine?.quantity) || 1;
  // A weighed product is reported as one piece, with the price of its whole weight. A case has its own price.
  const isWeighed = !!product.isWeighable && !isCaseMode;
  const amount = isWeighed ? held : 1;
  const price = isWeighed ? amount * (branch?.regularPrice ?? 0) : number(regularPrice(product, isCaseMode), 2);
  const [regular, sale] = isCaseMode
    ? [branch?.case?.price, branch?.caseSalePrice]
    : [branch?.regularPrice, branch?.salePrice];
  const saved = regular && sale !== undefined && sale !== null && sale >= 0 ? regular - sale : undefined;
  const discount = saved === undefined ? undefined : saved * amount;
  // The price is that of a unit of weight, such as a kilogram. If the cart counts pieces, multiplies it by the weight
  // of one piece.
  const isByUnit = isWeighed && isUnitsWeighable(product) && (singleLine?.soldBy ?? product.soldBy) !== 'Weight';
  const inCart = (sum?: number) => number(sum && isByUnit ? sum * weight! : sum, 2);
  const category = family?.categoriesPaths?.[0]?.[0] ?? product.categories?.[0];
  return {
    id: text(product.id),
    productName: name(product.names, 'short') ? text(productName(product, isCaseMode)) : undefined,
    brandName: text(name(product.brand?.names)) ?? 'no_brand',
    category: text(name(category?.names)),
    coupon: text(product.coupon),
    affiliation: text(product.affiliation),
    addedFrom: text(product.addedFrom),
    isWeighable: isWeighed,
    unitResolution: number(product.unitResolution, 2),
    weight: number(weight, 2),
    itemWeight: isWeighed ? number((product.unitResolution ?? NaN) * held, 3) : undefined,
    price,
    pricePerCartQuantity: inCart(price),
    currentDiscount: number(discount, 2),
    currentDiscountPrecent: saved === undefined ? undefined : number((100 * saved) / regular!, 2),
    currentDiscountPerCartQuantity: inCart(discount),
    quantity: isWeighed ? 1 : number(held),
    cartQuantity: singleLine && (isWeighed ? 1 : number(change) || 1),
  };
}

function valuesOf(items: Item[]): PreparedEvent['values'] {
  const paid = ({ price, discount = 0 }: Item) => price - discount;
  const [first] = items;
  return {
    itemValue: number(paid(first), 2),
    cartItemValue: number(paid(first) * (first.quantity ?? 0), 2),
    checkoutValue: number(
      items.reduce((sum, item) => sum + paid(item) * (item.quantity ?? 0), 0),
      2,
    ),
  };
}
