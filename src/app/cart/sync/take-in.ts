import type { CartLines } from '../cart-lines';
import type { Changes } from './changes';
import { CART_LINE_TYPES } from '../enums';
import { mergeWithServer } from './joining';
import { lineKey } from '../line';
import { clearGifts, priceLine } from '../price';
import { isOldWeight, serverKey, serverQuantity, serverSoldBy, toNewLine } from './server-line';
import { doNotRemoveTemporarilyMissingItems, isNeedToShowOutOfStockLabel } from '../stock';
import type { CartLine, CartLocals, ServerCartLine, ServerLine } from '../types';

const GIFT_AMOUNTS = [
  'totalGifts',
  'totalClubsGifts',
  'totalGiftsPotential',
  'totalClubsGiftsPotential',
  'totalSimulateClubsGifts',
  'totalSimulateClubsGiftsPotential',
] as const;

/** Fields that say how a product is sold. If the back end's latest data lacks one of them, the old value is deleted. */
const SALE_FIELDS = [
  'isWeighable',
  'weight',
  'unitResolution',
  'productDisplayModeId',
  'numberOfItems',
  'unitOfMeasure',
  'quantityLimit',
] as const;

interface Taking {
  held: CartLines;
  changes: Changes;
  locals: CartLocals;
  isCouponPriceZero?: boolean;
}

/** Applies the back end's lines to the cart, and merges them with waiting changes. Returns the lines that are new. */
export function applyServerLines(server: ServerLine[], taking: Taking): CartLine[] {
  const { held, changes, locals } = taking;
  for (const line of mergeWithServer(changes, server)) {
    // The line was removed here, but comes back, because another device has added more of the product. The removal has
    // cleared its comment. Deletes `wishesThere`, so that `adoptOtherWishes` restores the comment from the back end.
    if (line.removed) delete line.wishesThere;
    limitAndPriceLine(line, taking);
  }
  const unchanged = new Set(changes.unchanged);
  const added: CartLine[] = [];
  for (const from of server) {
    changeMassCouponKey(from, taking);
    const key = serverKey(from);
    let line = held.byKey[key];
    // A change may be waiting for a line that the cart doesn't show yet, for example after a reload.
    const own = line ? undefined : changes.waiting.get(key)?.line;
    if (own && 'delete' in own) continue;
    const isServerRight = !line || unchanged.delete(line);
    if (!line) {
      line = held.addOrIncrease(toNewLine(from, locals.languageId), locals);
      added.push(line);
    }
    applyServerLine(line, from, isServerRight, taking);
    if (own) reapplyChange(line, own, taking);
  }
  held.deleteKeepingQuantity([...unchanged]);
  return added;
}

/**
 * If the shopper adds a coupon that is for all shoppers (a mass coupon), the back end issues a new coupon for it, with
 * another id. Gives the line on this device the key of the new coupon.
 */
function changeMassCouponKey(from: ServerLine, { held, changes }: Taking): void {
  const old = lineKey(from.massCouponId, from.isCase);
  const key = serverKey(from);
  if (!from.isForAllUsers || !from.massCouponId || !changes.isSent(old) || key === old) return;
  held.changeKey(old, key);
  changes.changeKey(old, key, from);
}

/** Applies the back end's data to a line. Replaces the quantity only if `isServerRight`. */
function applyServerLine(line: CartLine, from: ServerLine, isServerRight: boolean, taking: Taking): void {
  const { held, changes, locals, isCouponPriceZero } = taking;
  const { product } = line;
  const isChanged = !isServerRight && changes.waiting.has(serverKey(from));
  const wishesThere = { comments: from.comments, productPropertyValueId: from.productPropertyValue?.id };
  if (isChanged && !changes.isSent(serverKey(from))) adoptOtherWishes(line, wishesThere);
  line.wishesThere = wishesThere;
  if (!from.isPseudo) {
    if (from.product) for (const field of SALE_FIELDS) delete product[field];
    Object.assign(product, from.product, { id: from.retailerProductId });
    held.updateStock(product);
  }
  if (isServerRight) {
    const quantity = serverQuantity(from, product);
    Object.assign(line, { comments: from.comments, metaData: from.metaData, quantity, oldQuantity: quantity });
    line.removed &&= !quantity;
    if (!line.removed && quantity <= 0) {
      held.markRemoved([line]);
      changes.markChanged([line]);
      // Sends the quantity in whole pieces, because the product is no longer sold by weight.
    } else if (isOldWeight(from, product)) changes.markChanged([line]);
  }
  line.type = from.type ?? line.type;
  line.sellDates = from.sellDates;
  // The total shown leaves out lines with this flag. So it stays off for retailers that keep lines in the cart while
  // their products are out of stock.
  line.isProductOutOfStock = from.isProductOutOfStock && !doNotRemoveTemporarilyMissingItems();
  line.isNeedToShowOutOfStockLabel = isNeedToShowOutOfStockLabel(line);
  line.isCouponActive = from.isCouponActive;
  line.isHideFromCart = !!from.isHideFromCart;
  if (line.type === CART_LINE_TYPES.COUPON) {
    line.isAutoAddToCart = !!from.isAutoAddToCart;
    // The back end doesn't store this field. Without it, the coupon would have another price after a reload.
    line.isCouponPriceZero ??= String(isCouponPriceZero);
  }
  if (line.removed) return;
  // Ignores the response's promotions, because they are for the line as it was before the shopper changed it.
  if (isChanged) return priceLine(line, locals);
  line.productPropertyValue = from.productPropertyValue ?? null;
  line.productPropertyValueId = from.productPropertyValue?.id;
  line.soldBy = serverSoldBy(from, product);
  if (from.isPseudo) return;
  line.gifts = from.gifts ?? [];
  for (const amount of GIFT_AMOUNTS) line[amount] = from[amount] ?? 0;
  priceLine(line, locals);
}

/**
 * Takes over the comments and the product property that another device has set on a line, unless the shopper has
 * changed the same field here.
 */
function adoptOtherWishes(line: CartLine, there: CartLine['wishesThere'] & object): void {
  for (const wish of ['comments', 'productPropertyValueId'] as const) {
    const isOwn = (line[wish] || undefined) !== (line.wishesThere?.[wish] || undefined);
    if (!isOwn) Object.assign(line, { [wish]: there[wish] });
  }
}

/** Applies a waiting change to a line that has just been added from the back end's cart. */
function reapplyChange(line: CartLine, own: ServerCartLine, taking: Taking): void {
  line.quantity = own.quantity;
  line.comments = own.comments || line.comments;
  line.metaData = own.metaData ?? line.metaData;
  line.productPropertyValueId = own.productPropertyValueId ?? line.productPropertyValueId;
  line.soldBy = own.soldBy ?? line.soldBy;
  limitAndPriceLine(line, taking);
}

/** Call this after setting a line's quantity. Applies the limits, and calculates the price without promotions. */
function limitAndPriceLine(line: CartLine, { held, locals }: Taking): void {
  line.removed = !line.quantity;
  held.limitQuantity(line);
  line.oldQuantity = line.quantity;
  clearGifts(line);
  priceLine(line, locals);
}
