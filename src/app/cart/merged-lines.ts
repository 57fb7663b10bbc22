import { CartLines, clearGifts } from './cart-lines';
import { CART_LINE_TYPES } from './enums';
import { cleanQuantity, lineKey } from './line';
import { priceLine } from './price';
import { deletionLine, serverKey, serverLine, serverQuantity, serverSoldBy, toNewLine } from './server-line';
import type { Product } from '../product/product';
import type {
  CartLine,
  CartLocals,
  CartMetaData,
  ServerCart,
  ServerCartLine,
  ServerLine,
  SpecialReminders,
} from './types';
import { Unanswered } from './unanswered';

const SHOW_CHANGED_FOR = 3000;

const GIFT_AMOUNTS = [
  'totalGifts',
  'totalClubsGifts',
  'totalGiftsPotential',
  'totalClubsGiftsPotential',
  'totalSimulateClubsGifts',
  'totalSimulateClubsGiftsPotential',
] as const;

/** The lines of the cart, and what the server says of them. */
export abstract class MergedLines extends CartLines {
  /** The order that the cart edits. */
  editOrderId: number | null = null;
  specialReminders: SpecialReminders = {};
  /** Products whose line was just confirmed. */
  readonly changedProducts: Record<number | string, ReturnType<typeof setTimeout>> = {};
  cartMetaData?: CartMetaData;
  tipsWasRemoved?: boolean;
  loyaltyPointsInfo?: unknown;
  protected unanswered = new Unanswered();

  /**
   * The server's word holds for every line that is unconfirmed, unless it comes from a request that newer ones had
   * overtaken: what was agreed on since is to be sent again then, as the answer says.
   */
  protected merge(cart: ServerCart, keys: Set<string>, locals: CartLocals, isSecondTime?: boolean): boolean {
    this.serverCartId = cart.id;
    // At once: the next request may fail, and then the app start anew.
    localStorage.setItem('serverCartId', String(cart.id));
    this.takeServerData(cart);
    this.setEditOrder(cart.editOrderId);
    for (const key of keys) if (this.lines[key]) this.showChanged(this.lines[key]);

    const onTop = this.takeAdditions();
    const unconfirmed = this.unconfirmed(keys);
    const undone = this.restoreUndone(cart.lines, unconfirmed);
    const added: CartLine[] = [];
    for (const from of cart.lines) {
      this.followMassCoupon(from, keys);
      const key = serverKey(from);
      const own = onTop[key] ?? this.absent[key];
      let line = this.lines[key];
      if (!line) {
        if (own && 'delete' in own) continue;
        delete this.absent[key];
        line = this.put(toNewLine(from, locals.languageId), locals);
        added.push(line);
        unconfirmed.add(key);
      }
      this.takeLine(line, from, unconfirmed.delete(key), locals);
      if (own && 'quantity' in own) this.changeAgain(line, own, locals);
    }
    // The server had none of these.
    for (const key of Object.keys(onTop)) if (unconfirmed.delete(key)) this.changed.add(key);
    this.onTop.clear();
    this.drop(unconfirmed);
    if (added.length) this.events.emit('cart.lines.add', { lines: added, isSecondTime: !!isSecondTime });
    return undone;
  }

  private restoreUndone(server: ServerLine[], unconfirmed: Set<string>): boolean {
    if (!this.isRead) return false;
    const there = new Map(server.map(from => [serverKey(from), from]));
    const undone = [...new Set(this.unanswered.all.flatMap(Object.keys))].filter(key => {
      const { [key]: line } = this.lines;
      const isChanged = line ? !unconfirmed.has(key) || this.onTop.has(key) : this.unconfirmedChange(key);
      if (isChanged) return false;
      const from = there.get(key);
      const state = from && {
        ...from,
        quantity: serverQuantity(from, { ...line?.product, ...from.product } as Product),
      };
      return this.unanswered.hasUndone(key, line, state);
    });
    for (const key of undone) {
      const from = there.get(key)!;
      if (unconfirmed.delete(key)) this.changed.add(key);
      else
        this.absent[key] = deletionLine({ type: CART_LINE_TYPES.PRODUCT, ...from, ...toNewLine(from, 0) } as CartLine);
    }
    return undone.length > 0;
  }

  /** What was added before the server's word was known, which holds first. */
  private takeAdditions(): Record<string, ServerCartLine> {
    const lines = Object.entries(this.lines).filter(([key]) => this.onTop.has(key));
    for (const [key] of lines) this.changed.delete(key);
    return Object.fromEntries(lines.map(([key, line]) => [key, serverLine(line)]));
  }

  /** A change that was made before the server's word was known. */
  private changeAgain(line: CartLine, own: ServerCartLine, locals: CartLocals): void {
    const { quantity, soldBy, comments, metaData, productPropertyValueId } = own;
    if (this.onTop.has(line.id)) {
      line.quantity = cleanQuantity(line.quantity + quantity);
      line.comments ||= comments;
    } else Object.assign(line, { quantity, comments, metaData, productPropertyValueId });
    line.soldBy = soldBy ?? line.soldBy;
    line.removed = !line.quantity;
    this.limit(line);
    line.oldQuantity = line.quantity;
    clearGifts(line);
    priceLine(line, locals);
    this.changed.add(line.id);
  }

  /** Keys of the lines that were neither sent nor changed since. */
  protected unconfirmed(sent: Set<string>): Set<string> {
    return new Set(Object.keys(this.lines).filter(key => !sent.has(key) && !this.changed.has(key)));
  }

  /** Takes out lines that the server doesn't have. */
  protected drop(keys: Set<string>): void {
    const lines = [...keys].map(key => this.lines[key]);
    for (const key of keys) delete this.lines[key];
    if (lines.length) this.events.emit('cart.lines.remove', { lines });
  }

  /** A coupon issued from a mass coupon comes back under an id of its own. */
  private followMassCoupon(from: ServerLine, keys: Set<string>): void {
    const old = lineKey(from.massCouponId, from.isCase);
    if (!from.isForAllUsers || !from.massCouponId || !keys.has(old)) return;
    const key = serverKey(from);
    const { [old]: line } = this.lines;
    keys.add(key);
    if (line && key !== old) {
      this.lines[key] ??= line;
      delete this.lines[old];
      if (this.changed.delete(old)) this.changed.add(key);
    }
    if (this.absent[old]) {
      delete this.absent[old];
      this.absent[key] = deletionLine({ type: 3, ...from, product: { id: from.retailerProductId! } } as CartLine);
    }
  }

  private takeLine(line: CartLine, from: ServerLine, serverWins: boolean, locals: CartLocals): void {
    const { product } = line;
    const isChanged = this.changed.has(serverKey(from));
    if (!from.isPseudo) Object.assign(product, from.product, { id: from.retailerProductId });
    if (serverWins) {
      const quantity = serverQuantity(from, product);
      Object.assign(line, { comments: from.comments, metaData: from.metaData, quantity, oldQuantity: quantity });
      line.removed &&= !quantity;
    }
    if (!line.removed && line.quantity <= 0) this.remove(line);
    line.type = from.type ?? line.type;
    line.sellDates = from.sellDates;
    line.isProductOutOfStock = from.isProductOutOfStock;
    line.isCouponActive = from.isCouponActive;
    line.isHideFromCart = !!from.isHideFromCart;
    if (line.type === CART_LINE_TYPES.COUPON) {
      line.isAutoAddToCart = !!from.isAutoAddToCart;
      // The server doesn't keep it, and a reload mustn't change what the cart costs.
      line.isCouponPriceZero ??= String(this.config.retailer?.isCouponPriceZero);
    }
    // What the shopper changed since is sent next; the answer's gifts are for what was.
    if (isChanged || line.removed) return;
    line.productPropertyValue = from.productPropertyValue ?? null;
    line.soldBy = serverSoldBy(from, product);
    if (from.isPseudo) return;
    line.gifts = from.gifts ?? [];
    for (const amount of GIFT_AMOUNTS) line[amount] = from[amount] ?? 0;
    priceLine(line, locals);
  }

  protected takeServerData(cart: Partial<ServerCart>): void {
    this.specialReminders = cart.specialReminders ?? {};
    this.multiPassDiscount = cart.multiPassDiscount ?? 0;
    this.multiPassObligo = cart.multiPassObligo ?? 0;
    this.multiPassNoDiscountDepartments = cart.multiPassNoDiscountDepartments ?? [];
    this.cartMetaData = cart.cartMetaData;
    this.tipsWasRemoved = cart.tipsWasRemoved;
  }

  protected setEditOrder(id?: number | null): void {
    if (!id === !this.editOrderId) return;
    this.editOrderId = id || null;
    this.events.emit('cart.editOrderId.change', this.editOrderId);
  }

  private showChanged({ product: { id } }: CartLine): void {
    clearTimeout(this.changedProducts[id]);
    this.changedProducts[id] = setTimeout(() => delete this.changedProducts[id], SHOW_CHANGED_FOR);
  }
}
