import { inject } from '@angular/core';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { roundCurrency } from '../frame/filters/currency';
import { hook } from '../frame/hook';
import { CART_LINE_TYPES } from './enums';
import { AddOptions } from './events';
import { cleanQuantity, isActiveProductLine, isProduct, keyByLine, lineKey, quantityInterval } from './line';
import { isUnitsWeighable, isWeightQuantity } from '../product/sale-unit';
import { priceLine } from './price';
import type { Product, SoldBy } from '../product/product';
import { deletionLine } from './server-line';
import { areTagTypesChanged, calculateTotals, emptyTotals } from './totals';
import type { CartLine, CartLocals, CartTotals, NewLine, RequestLines, SaveOptions } from './types';

/** What the cart must know of the retailer, the shopper and the screen; asked for afresh each time. */
export const GET_LOCALS = hook<() => Promise<CartLocals>>('getLocals of Cart');

const MOST = 999_999;

/** The lines of the cart: adding, changing and removing them, their prices and totals. */
export abstract class CartLines {
  protected readonly events = inject(Events);
  protected readonly config = inject(Config);
  private readonly getLocals = inject(GET_LOCALS);

  /** By line key. Whole numbers come first, ascending, then the others as they were added; sums and sends follow it. */
  lines: Record<string, CartLine> = {};
  total: CartTotals = emptyTotals();
  serverCartId?: number;
  multiPassDiscount = 0;
  multiPassObligo = 0;
  multiPassNoDiscountDepartments: number[] = [];

  /** Keys of the lines to send. */
  protected readonly changed = new Set<string>();
  /** What to send of lines that aren't here, by key: deletions, and changes from before a reload. */
  protected absent: RequestLines = {};
  /** What the server's cart holds is known. */
  isRead = false;
  /** Products that were added before that: their quantity comes on top of what the server has. */
  protected readonly onTop = new Set<string>();
  private nextSort = 0;
  private settled: Promise<unknown> = Promise.resolve();
  /** The settings as they were last. */
  protected latest?: CartLocals;

  /** Prices the affected lines, adds up and sends the changes half a second after the last call. */
  abstract save(options?: SaveOptions): Promise<unknown>;

  readonly keyByLine = keyByLine;
  readonly quantityInterval = quantityInterval;

  isUnitsWeighable(line: Pick<CartLine, 'product'>): boolean {
    return isUnitsWeighable(line.product);
  }

  /** The lines that aren't marked removed. */
  getLines(): CartLine[] {
    return Object.values(this.lines).filter(line => !line.removed);
  }

  /** Adds a line, or its quantity to the line of the same product. */
  async addLine(line: NewLine, soldBy?: SoldBy | null, options: AddOptions = {}): Promise<CartLine> {
    const [added] = await this.add([line], () => soldBy, options, { source: line.source });
    this.tellAdded(added, line.source);
    return added;
  }

  async addLines(
    lines: NewLine[],
    source?: string,
    skipActiveProductsValidation?: boolean,
    originatedId?: number,
  ): Promise<CartLine[]> {
    if (!Array.isArray(lines)) return [];
    const saving = { source, skipActiveProductsValidation, originatedId };
    const added = await this.add(lines, line => line.soldBy, { source }, saving);
    if (source) for (const line of added) this.tellAdded(line, source);
    return added;
  }

  private async add(
    lines: NewLine[],
    soldBy: (line: NewLine) => SoldBy | null | undefined,
    options: AddOptions,
    saving: SaveOptions,
  ): Promise<CartLine[]> {
    const locals = await this.locals();
    const added = lines.map(line => {
      const key = keyByLine(line);
      if (!this.isRead && isProduct(line) && !this.lines[key] && !this.absent[key]) this.onTop.add(key);
      return this.put(line, locals, soldBy(line));
    });
    for (const line of added) this.changed.add(line.id);
    void this.save({ ...saving, locals, affectedLines: added, cartLinesAddAlreadyFired: true });
    this.events.emit('cart.lines.add', { ...options, lines: added });
    this.events.emit('cart.lines.add.click', { lines: added });
    return added;
  }

  /** Removes lines, without telling analytics. `returnSave` waits until the server knows. */
  async removeLines(lines: CartLine[], force?: boolean, returnSave?: boolean): Promise<unknown> {
    const removed = this.take(lines, force);
    const saved = this.save();
    return returnSave ? saved : removed;
  }

  plusQuantity(line: CartLine): void {
    const { product } = line;
    if (!product.id) return;
    const stored = this.lines[keyByLine(line)];
    if (product.quantityLimit && line.quantity >= product.quantityLimit) {
      this.events.emit('cart.lines.quantityLimit', { line });
    } else if (stored) {
      stored.quantity = cleanQuantity(stored.quantity + quantityInterval(line));
      this.change(stored);
    } else {
      void this.addLine(line);
    }
  }

  /** Counts a quantity that the shopper is still changing into prices and totals; `quantityChanged` settles it. */
  preview(line: CartLine): void {
    if (this.lines[line.id] !== line || !this.latest) return;
    // Until it is settled, an answer of the server doesn't take it back.
    this.changed.add(line.id);
    clearGifts(line);
    priceLine(line, this.latest);
    void this.calculate(this.latest);
  }

  commentsChanged(line: CartLine): void {
    if (this.touch(line)) this.events.emit('cart.lines.commentsChanged', { lines: [line] });
  }

  productPropertyValueChanged(line: CartLine): void {
    this.touch(line);
  }

  private touch(line: CartLine): boolean {
    const key = keyByLine(line);
    if (!this.lines[key]) return false;
    this.changed.add(key);
    void this.save({ affectedLines: [line] });
    return true;
  }

  /**
   * Decides how the product is sold and links it to its lines, in place. To be called for every product that is shown,
   * and again when lines are added or removed.
   */
  getProduct(product: Product): Product {
    if (product.id === undefined) return product;
    const isPseudo = typeof product.id === 'string';
    const single = this.lines[lineKey(product.id, false, isPseudo)];
    const box = this.lines[lineKey(product.id, true, isPseudo)];
    // A case is a case, however its product is sold singly.
    let soldBy = single?.soldBy || product.soldBy;
    if (!soldBy && !single && product.productDisplayModeId && isUnitsWeighable(product))
      soldBy = this.defaultSoldBy(product);
    if (soldBy) product.soldBy = soldBy;
    if (box) product.caseLine = box;
    else delete product.caseLine;
    if (single) {
      single.soldBy = soldBy;
      product.singleLine = single;
    } else {
      delete product.singleLine;
    }
    return product;
  }

  /** `getProduct` for products, or for the products of lines; of the cart's own when none are given. */
  getProducts(items: (Product | { product: Product })[] = this.getLines()): Product[] {
    return items.map(item => this.getProduct('product' in item ? item.product : item));
  }

  private defaultSoldBy(product: Product): SoldBy {
    const { enableSwitchUnitWeight, settings } = this.config.retailer ?? {};
    const preferred = enableSwitchUnitWeight && settings?.defaultUnitWeight;
    if (preferred) return preferred === 'unit' ? 'Unit' : 'Weight';
    return product.productDisplayModeId === 1 ? 'Weight' : 'Unit';
  }

  /** Rejects with the cart's amount when it is below the minimum. */
  async validateMinimumCost(minimum: unknown, withoutPromotionProducts?: boolean): Promise<void> {
    const { priceWithoutPromotionProductsForView, finalPriceForView } = this.total;
    const amount = withoutPromotionProducts ? priceWithoutPromotionProductsForView : finalPriceForView;
    const least = Number(minimum) > 0 ? Number(minimum) : 0;
    if (roundCurrency(amount) < roundCurrency(least)) throw amount;
  }

  /** Marks the newest product lines removed that the chosen area doesn't take; `extraLines` count as newest. */
  async validateDeliveryItemsLimit(extraLines: CartLine[] = []): Promise<void> {
    const { deliveryItemsLimit: limit } = await this.locals();
    if (typeof limit !== 'number') return;
    const active = Object.values(this.lines).filter(isActiveProductLine);
    const excess = active.length - limit;
    if (excess <= 0) return;
    const newestFirst = [...active, ...extraLines].reverse().filter(isActiveProductLine);
    const keys = new Set(newestFirst.map(keyByLine).filter(key => this.lines[key]));
    const lines = [...keys].slice(0, excess).map(key => this.lines[key]);
    this.take(lines, false);
    void this.calculate();
    this.events.emit('cart.lines.deliveryItemsLimit', { lines });
  }

  /** Follows lines that enter and leave, wherever their products are shown. */
  protected listen(): void {
    this.events.on('cart.lines.add', ({ lines }) => {
      this.getProducts(lines);
      void this.validateDeliveryItemsLimit(lines);
    });
    this.events.on('cart.lines.remove', ({ lines }) => void this.getProducts(lines));
  }

  /** The settings, for one caller after another; a failure fails its own caller only. */
  protected locals(): Promise<CartLocals> {
    const before = this.settled;
    const locals = (async () => {
      const asked = this.getLocals();
      await before;
      return (this.latest = await asked);
    })();
    this.settled = locals.catch(() => undefined);
    return locals;
  }

  /** Lets a line into the store, or adds it to the one with the same key. */
  protected put(incoming: NewLine, locals: CartLocals, soldBy?: SoldBy | null): CartLine {
    const key = keyByLine(incoming);
    const quantity = incoming.quantity || quantityInterval(incoming, soldBy);
    let line = this.lines[key];
    if (!line) {
      const kept = this.unconfirmedChange(key);
      const before = kept && 'quantity' in kept ? kept.quantity : 0;
      line = this.lines[key] = this.enter(incoming, cleanQuantity(before + quantity), locals);
      delete this.absent[key];
    } else if (line.quantity) {
      line.quantity = cleanQuantity(line.quantity + quantity);
      if (line.productPropertyValue) line.productPropertyValue = incoming.productPropertyValue;
    } else {
      line.quantity = quantity;
    }
    this.bringBack(line, soldBy);
    return line;
  }

  /** What the server was or is to be told of a line that isn't here. */
  protected abstract unconfirmedChange(key: string): RequestLines[string] | undefined;

  private enter(incoming: NewLine, quantity: number, locals: CartLocals): CartLine {
    const line = Object.assign(incoming, {
      id: keyByLine(incoming),
      quantity,
      type: incoming.type ?? CART_LINE_TYPES.PRODUCT,
      sort: this.nextSort++,
    }) as CartLine;
    clearGifts(line);
    line.totalSimulateClubsGifts = line.totalSimulateClubsGiftsPotential = 0;
    priceLine(line, locals);
    return line;
  }

  private bringBack(line: CartLine, soldBy?: SoldBy | null): void {
    if (line.type === CART_LINE_TYPES.COUPON) line.quantity = Math.min(line.quantity, 1);
    this.limit(line);
    line.soldBy = soldBy;
    line.removed = false;
    line.id = keyByLine(line);
    line.oldQuantity = line.quantity;
  }

  protected limit(line: CartLine): void {
    const { quantityLimit } = line.product;
    if (!quantityLimit || line.quantity <= quantityLimit) return;
    line.quantity = quantityLimit;
    this.events.emit('cart.lines.quantityLimit', { line });
  }

  /** Takes in the quantity that was set on a line. */
  protected change(line: CartLine): void {
    line.quantity = Math.min(Math.max(Number(line.quantity) || 0, 0), MOST);
    this.limit(line);
    if (!line.quantity && !line.removed) {
      this.remove(line);
      void this.save();
      return;
    }
    if (line.quantity && line.removed) void this.restore(line);
    this.tellChanged(line);
    this.changed.add(keyByLine(line));
    void this.save({ affectedLines: [line] });
    this.events.emit('cart.lines.quantityChanged', { lines: [line] });
  }

  private async restore(line: CartLine): Promise<void> {
    await this.locals();
    if (this.lines[line.id] === line) this.bringBack(line);
  }

  /** A first removal only marks the line removed, a second or a forced one deletes it. */
  protected remove(line: CartLine, force?: boolean): void {
    const { oldQuantity, quantity } = line;
    if (oldQuantity > quantity) {
      this.tellLess(line, oldQuantity - quantity);
      line.oldQuantity = quantity;
    }
    this.take([line], force);
  }

  /** Removes without saving; answers the lines that left for good. */
  protected take(lines: CartLine[], force?: boolean): CartLine[] {
    const hard = lines.filter(line => force || (line.removed && force !== false));
    const soft = lines.filter(line => !hard.includes(line));
    for (const line of lines) {
      Object.assign(line, { quantity: 0, comments: '' });
      clearGifts(line);
      priceLine(line, {});
    }
    for (const line of hard) {
      const key = keyByLine(line);
      line.removed = false;
      // What was only to come on top takes nothing away with it.
      if (!this.onTop.delete(key)) this.absent[key] = deletionLine(line);
      delete this.lines[key];
      this.changed.delete(key);
    }
    for (const line of soft) {
      line.removed = true;
      this.changed.add(keyByLine(line));
    }
    if (hard.length) this.events.emit('cart.lines.remove', { lines: hard });
    if (soft.length) this.events.emit('cart.lines.quantityChanged', { lines: soft });
    return hard;
  }

  private tellAdded(line: CartLine, source?: string): void {
    if (line.product.branch) this.tellMore(line, line.quantity, line.product.isWeighable, source);
  }

  private tellChanged(line: CartLine): void {
    const { product, oldQuantity, quantity } = line;
    if (product.branch && oldQuantity) {
      const more = quantity - oldQuantity;
      if (more > 0) this.tellMore(line, more, isWeightQuantity(product), 'update');
      else if (more < 0) this.tellLess(line, -more);
    }
    line.oldQuantity = quantity;
  }

  /** Analytics counts weights in thousandths. */
  private tellMore(line: CartLine, more: number, isWeight?: boolean, sourceValue?: string): void {
    const scale = isWeight ? 1000 : 1;
    const { id: productId, branch } = line.product;
    this.events.emit('cart.lines.added', {
      productId,
      quantity: Math.round(more * scale),
      unitPrice: (branch?.regularPrice ?? 0) / scale,
      sourceType: 'internal',
      sourceValue,
      cartId: this.serverCartId,
    });
  }

  private tellLess({ product }: CartLine, less: number): void {
    const quantity = Math.round(less * (isWeightQuantity(product) ? 1000 : 1));
    this.events.emit('cart.lines.removed', { productId: product.id, quantity, cartId: this.serverCartId });
  }

  /** Adds up. Until the settings arrive the last totals stay, marked as being calculated. */
  protected async calculate(given?: CartLocals): Promise<void> {
    if (!given) this.total = { ...this.total, calculating: true };
    const locals = given ?? (await this.locals());
    const before = this.total.crossProductTagTypes;
    this.total = calculateTotals(Object.values(this.lines), locals, this);
    this.addDeliveryFee();
    const { crossProductTagTypes: value = {} } = this.total;
    if (areTagTypesChanged(value, before)) {
      this.events.emit('cart.crossProductTagTypes.change', { value, oldValue: before });
    }
    this.events.emit('cart.totalCalculated');
  }

  private addDeliveryFee(): void {
    const { finalPriceWithTax, deliveryCost } = this.total;
    if (!this.config.retailer?.settings.includeDeliveryFeeInCart) return;
    const fees = Object.values(this.lines).filter(line => line.type === CART_LINE_TYPES.DELIVERY);
    const listed = Math.max(fees.at(-1)?.product.branch?.regularPrice ?? 0, 0);
    this.total.finalPriceForViewWithDeliveryFee = finalPriceWithTax + (deliveryCost.finalPriceForView || listed);
  }
}

export function clearGifts(line: CartLine): void {
  line.gifts = [];
  line.totalGifts = line.totalClubsGifts = line.totalGiftsPotential = line.totalClubsGiftsPotential = 0;
}
