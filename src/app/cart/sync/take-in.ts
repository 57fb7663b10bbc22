import type { CartLines } from '../cart-lines';
import type { Changes } from './changes';
import { CART_LINE_TYPES } from '../enums';
import { join } from './joining';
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

/** How a product is sold, and with that what it costs: a new record that lacks one of these takes the old value away. */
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

/**
 * Takes in the server's lines. Its word holds for every line that is unchanged, unless it comes from a request that
 * newer ones had overtaken: what was agreed on since is to be sent again then. Answers the lines that are new here.
 */
export function takeIn(server: ServerLine[], taking: Taking): CartLine[] {
  const { held, changes, locals } = taking;
  for (const line of join(changes, server)) {
    // With a product that stays after all, the wishes for it do.
    if (line.removed) delete line.wishesThere;
    reckon(line, taking);
  }
  const unchanged = new Set(changes.unchanged);
  const added: CartLine[] = [];
  for (const from of server) {
    followMassCoupon(from, taking);
    const key = serverKey(from);
    let line = held.byKey[key];
    // Of a line that isn't here yet.
    const own = line ? undefined : changes.waiting.get(key)?.line;
    if (own && 'delete' in own) continue;
    const isServerRight = !line || unchanged.delete(line);
    if (!line) {
      line = held.put(toNewLine(from, locals.languageId), locals);
      added.push(line);
    }
    accept(line, from, isServerRight, taking);
    if (own) changeAgain(line, own, taking);
  }
  held.drop([...unchanged]);
  return added;
}

/** A coupon issued from a mass coupon comes back under an id of its own. */
function followMassCoupon(from: ServerLine, { held, changes }: Taking): void {
  const old = lineKey(from.massCouponId, from.isCase);
  const key = serverKey(from);
  if (!from.isForAllUsers || !from.massCouponId || !changes.isSent(old) || key === old) return;
  held.rename(old, key);
  changes.rename(old, key, from);
}

/** What the server says of a line; of its quantity and comments only when `isServerRight`. */
function accept(line: CartLine, from: ServerLine, isServerRight: boolean, taking: Taking): void {
  const { held, changes, locals, isCouponPriceZero } = taking;
  const { product } = line;
  const isChanged = !isServerRight && changes.waiting.has(serverKey(from));
  const wishesThere = { comments: from.comments, productPropertyValueId: from.productPropertyValue?.id };
  if (isChanged && !changes.isSent(serverKey(from))) followWishes(line, wishesThere);
  line.wishesThere = wishesThere;
  if (!from.isPseudo) {
    if (from.product) for (const field of SALE_FIELDS) delete product[field];
    Object.assign(product, from.product, { id: from.retailerProductId });
    held.tellStock(product);
  }
  if (isServerRight) {
    const quantity = serverQuantity(from, product);
    Object.assign(line, { comments: from.comments, metaData: from.metaData, quantity, oldQuantity: quantity });
    line.removed &&= !quantity;
    if (!line.removed && quantity <= 0) {
      held.mark([line]);
      changes.note([line]);
      // Nobody packs a part of a piece.
    } else if (isOldWeight(from, product)) changes.note([line]);
  }
  line.type = from.type ?? line.type;
  line.sellDates = from.sellDates;
  // Where such lines stay in the cart they are charged, and no sum leaves them out.
  line.isProductOutOfStock = from.isProductOutOfStock && !doNotRemoveTemporarilyMissingItems();
  line.isNeedToShowOutOfStockLabel = isNeedToShowOutOfStockLabel(line);
  line.isCouponActive = from.isCouponActive;
  line.isHideFromCart = !!from.isHideFromCart;
  if (line.type === CART_LINE_TYPES.COUPON) {
    line.isAutoAddToCart = !!from.isAutoAddToCart;
    // The server doesn't keep it, and a reload mustn't change what the cart costs.
    line.isCouponPriceZero ??= String(isCouponPriceZero);
  }
  if (line.removed) return;
  // What the shopper changed since is sent next; the answer's gifts are for what was.
  if (isChanged) return priceLine(line, locals);
  line.productPropertyValue = from.productPropertyValue ?? null;
  line.productPropertyValueId = from.productPropertyValue?.id;
  line.soldBy = serverSoldBy(from, product);
  if (from.isPseudo) return;
  line.gifts = from.gifts ?? [];
  for (const amount of GIFT_AMOUNTS) line[amount] = from[amount] ?? 0;
  priceLine(line, locals);
}

/** What the shopper hasn't changed of a line with a change that waits may be another device's by now. */
function followWishes(line: CartLine, there: CartLine['wishesThere'] & object): void {
  for (const wish of ['comments', 'productPropertyValueId'] as const) {
    const isOwn = (line[wish] || undefined) !== (line.wishesThere?.[wish] || undefined);
    if (!isOwn) Object.assign(line, { [wish]: there[wish] });
  }
}

/** A change that was made before the server's word was known. */
function changeAgain(line: CartLine, own: ServerCartLine, taking: Taking): void {
  line.quantity = own.quantity;
  line.comments = own.comments || line.comments;
  line.metaData = own.metaData ?? line.metaData;
  line.productPropertyValueId = own.productPropertyValueId ?? line.productPropertyValueId;
  line.soldBy = own.soldBy ?? line.soldBy;
  reckon(line, taking);
}

/** The quantity is another now. */
function reckon(line: CartLine, { held, locals }: Taking): void {
  line.removed = !line.quantity;
  held.limit(line);
  line.oldQuantity = line.quantity;
  clearGifts(line);
  priceLine(line, locals);
}
