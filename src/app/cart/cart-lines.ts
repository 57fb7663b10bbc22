import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { roundCurrency } from '../frame/filters/currency';
import { declareHook } from '../frame/hook';
import { quietly } from '../frame/quietly';
import type { Product, SoldBy } from '../product/product';
import { isSoldEitherWay, isUnitsWeighable, soldByInLists } from '../product/sale-unit';
import { CART_LINE_TYPES } from './enums';
import { roundQuantity, isActiveProductLine, keyByLine, lineKey, quantityInterval } from './line';
import { clearGifts, priceLine } from './price';
import { updateAvailability, markStock } from './stock';
import { MultiPass, areTagTypesChanged, updateLinesAndCalculateTotals, emptyTotals } from './totals';
import type { CartLine, CartLocals, CartTotals, NewLine } from './types';

/**
 * Returns what the cart has to know about the retailer, the shopper and the current screen. `CartLines.loadLocals`
 * calls this before every request to the back end's cart, because the values change.
 */
export const GET_LOCALS = declareHook<() => Promise<CartLocals>>('getLocals of Cart');

/** The maximum quantity of a line. */
export const MOST = 999_999;

export interface PutOptions {
  soldBy?: SoldBy | null;
  /**
   * How much of the product the shopper has already added, if the cart doesn't show that yet, for example after a
   * reload. A new line begins with this quantity.
   */
  before?: number;
}

/** The lines of the cart, with their prices and totals. */
@Injectable({ providedIn: 'root' })
export class CartLines {
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly getLocals = inject(GET_LOCALS);

  /**
   * The lines by their keys. JavaScript sorts integer keys first, in ascending order, then the others in the order of
   * adding. Totals and requests use this order.
   */
  readonly byKey: Record<string, CartLine> = {};
  total: CartTotals = emptyTotals();
  /** A discount that is shown as employee savings. The back end sends it with the cart. */
  multiPass: MultiPass = { multiPassDiscount: 0, multiPassObligo: 0, multiPassNoDiscountDepartments: [] };

  /** The settings that `loadLocals()` returned last. */
  latest?: CartLocals;
  private nextSort = 0;
  private lastAsked: Promise<unknown> = Promise.resolve();
  private toPrice?: CartLine[];
  /**
   * The objects of all products that are shown, by product id. The references are weak, so that unused objects can be
   * garbage-collected.
   */
  private readonly shown = new Map<Product['id'], WeakRef<Product>[]>();

  constructor() {
    // Updates the links from products to their lines, wherever the products are shown.
    const updateProductLinks = ({ lines }: { lines: CartLine[] }) => {
      for (const { id } of this.getProducts(lines)) this.shownProducts(id).forEach(product => this.getProduct(product));
    };
    this.events.on('cart.lines.add', updateProductLinks);
    this.events.on('cart.lines.remove', updateProductLinks);
  }

  get all(): CartLine[] {
    return Object.values(this.byKey);
  }

  /** Returns the lines that aren't marked as removed. */
  getLines(): CartLine[] {
    return this.all.filter(line => !line.removed);
  }

  /**
   * Returns the product's line in the cart: the one for cases if `isCaseMode` is set, otherwise the one for single
   * units.
   */
  getProductLine(product: Product): CartLine | undefined {
    return product.isCaseMode ? product.caseLine : product.singleLine;
  }

  /** Adds a line, or adds its quantity to the existing line with the same key. */
  addOrIncrease(incoming: NewLine, locals: CartLocals, { soldBy, before = 0 }: PutOptions = {}): CartLine {
    const key = keyByLine(incoming);
    const quantity = incoming.quantity || quantityInterval(incoming, soldBy);
    let line = this.byKey[key];
    if (!line) {
      line = this.byKey[key] = this.createLine(incoming, roundQuantity(before + quantity), locals);
    } else {
      line.quantity = roundQuantity(line.quantity + quantity);
      applyWishes(line, incoming);
    }
    line.soldBy = soldBy;
    this.restore(line);
    return line;
  }

  private createLine(incoming: NewLine, quantity: number, locals: CartLocals): CartLine {
    const line = Object.assign(incoming, {
      id: keyByLine(incoming),
      quantity,
      type: incoming.type ?? CART_LINE_TYPES.PRODUCT,
      sort: this.nextSort++,
    }) as CartLine;
    line.totalSimulateClubsGifts = line.totalSimulateClubsGiftsPotential = 0;
    clearGifts(line);
    priceLine(line, locals);
    return line;
  }

  private restore(line: CartLine): void {
    if (line.type === CART_LINE_TYPES.COUPON) line.quantity = Math.min(line.quantity, 1);
    this.limitQuantity(line);
    line.removed = false;
    line.id = keyByLine(line);
    line.oldQuantity = line.quantity;
  }

  /**
   * Call this after setting the quantity of a line to more than 0. Applies the limits, and restores a line that was
   * marked as removed.
   */
  applyQuantity(line: CartLine): void {
    if (line.removed) this.restore(line);
    else this.limitQuantity(line);
    this.events.emit('cart.lines.quantityChanged', { lines: [line] });
  }

  /** Reduces the quantity to the product's limit, or to `MOST`. */
  limitQuantity(line: CartLine): void {
    line.quantity = Math.min(line.quantity, MOST);
    const { quantityLimit } = line.product;
    if (!quantityLimit || line.quantity <= quantityLimit) return;
    line.quantity = quantityLimit;
    this.events.emit('cart.lines.quantityLimit', { line });
  }

  /** Marks lines as removed. They stay visible and cost nothing, until they are deleted or restored. */
  markRemoved(lines: CartLine[]): void {
    for (const line of lines) {
      clearLine(line);
      line.removed = true;
    }
    if (lines.length) this.events.emit('cart.lines.quantityChanged', { lines });
  }

  /** Deletes lines from the cart, and sets the quantity of each deleted line object to 0. */
  emptyAndDelete(lines: CartLine[]): void {
    for (const line of lines) {
      clearLine(line);
      line.removed = false;
    }
    this.deleteKeepingQuantity(lines);
  }

  /** Deletes lines from the cart, but doesn't change the line objects, which keep their quantities. */
  deleteKeepingQuantity(lines: CartLine[]): void {
    for (const line of lines) delete this.byKey[keyByLine(line)];
    if (lines.length) this.events.emit('cart.lines.remove', { lines });
  }

  /** Gives the line of a coupon another key, because the back end has given the coupon another id. */
  changeKey(old: string, key: string): void {
    const { [old]: line } = this.byKey;
    if (!line) return;
    delete this.byKey[old];
    this.byKey[key] ??= line;
  }

  /**
   * Sets on the product whether it is sold by unit or by weight, and links it to its lines in the cart. Call this for
   * every product that is shown. After that, the links are updated whenever its lines are added or deleted.
   */
  getProduct(product: Product): Product {
    if (product.id === undefined) return product;
    const shown = this.shownProducts(product.id);
    if (!shown.includes(product)) {
      const records = [...shown, product].map(each => new WeakRef(each));
      this.shown.set(product.id, records);
      this.updateStock(product);
    }
    const isPseudo = typeof product.id === 'string';
    const single = this.byKey[lineKey(product.id, false, isPseudo)];
    const box = this.byKey[lineKey(product.id, true, isPseudo)];
    // Ignores the line for cases, because only single units can be sold by weight.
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

  /**
   * Links products to their lines in the cart (see `getProduct`). `items` are products or lines. Without `items`, does
   * so for all products in the cart.
   */
  getProducts(items: (Product | { product: Product })[] = this.getLines()): Product[] {
    return items.map(item => this.getProduct('product' in item ? item.product : item));
  }

  /** Applies a product's latest availability to all tiles and cart lines that show the product. */
  updateStock(product: Product): void {
    // If the shopper only looks at this branch, its stock doesn't matter for the cart, because they order in another
    // one.
    if (this.chosen.isVisiting) return;
    const changed = this.shownProducts(product.id!).filter(
      each => each !== product && updateAvailability(each, product),
    );
    const lines = this.all.filter(line => changed.includes(line.product));
    markStock(lines);
    if (lines.length && this.cachedLocals) this.updateTotals(this.cachedLocals);
  }

  private shownProducts(id: Product['id']): Product[] {
    return (this.shown.get(id) ?? []).flatMap(record => record.deref() ?? []);
  }

  private defaultSoldBy(product: Product): SoldBy {
    const preferred = isSoldEitherWay(product) && this.config.retailer?.settings.defaultUnitWeight;
    if (preferred) return preferred === 'unit' ? 'Unit' : 'Weight';
    return soldByInLists(product);
  }

  /** Rejects with the price of the cart if it is below the minimum. */
  async validateMinimumCost(minimum: unknown, withoutPromotionProducts?: boolean): Promise<void> {
    const { priceWithoutPromotionProductsForView, finalPriceForView } = this.total;
    const amount = withoutPromotionProducts ? priceWithoutPromotionProductsForView : finalPriceForView;
    const least = Number(minimum) > 0 ? Number(minimum) : 0;
    if (roundCurrency(amount) < roundCurrency(least)) throw amount;
  }

  /**
   * Returns the lines to remove if the cart has more product lines than `limit`. Takes those in `extra` first, and then
   * the last ones in `byKey`.
   */
  linesOverLimit(limit: number, extra: CartLine[] = []): CartLine[] {
    const active = this.all.filter(isActiveProductLine);
    const newestFirst = [...active, ...extra].reverse().filter(isActiveProductLine);
    const keys = new Set(newestFirst.map(keyByLine).filter(key => this.byKey[key]));
    return [...keys].slice(0, Math.max(active.length - limit, 0)).map(key => this.byKey[key]);
  }

  /**
   * The settings that were loaded last. Before any were loaded, those of the retailer, which are enough to show a
   * price.
   */
  get cachedLocals(): CartLocals | undefined {
    const { language, retailer } = this.config;
    if (this.latest || !retailer) return this.latest;
    const { includeTaxInPrice, isRegularPriceWithTax } = retailer;
    return { includeTaxInPrice, isRegularPriceWithTax, loyaltyClubIds: null, userId: null, languageId: language.id };
  }

  /**
   * Loads the current settings. Several calls resolve in the order in which they were made. If one fails, the others
   * still work.
   */
  loadLocals(): Promise<CartLocals> {
    const before = this.lastAsked;
    const locals = (async () => {
      const asked = this.getLocals();
      await before;
      return (this.latest = await asked);
    })();
    this.lastAsked = quietly(locals);
    return locals;
  }

  /**
   * Calculates the prices of these lines, and the totals. Removes the lines' promotions, because the back end has to
   * grant them again for the new quantities.
   */
  price(lines: CartLine[], locals: CartLocals): void {
    for (const line of lines) {
      clearGifts(line);
      priceLine(line, locals);
    }
    this.updateTotals(locals);
  }

  /** Like `price`, but waits for the settings. The lines of several calls are priced together. */
  priceOnceLoaded(lines: CartLine[]): void {
    if (this.toPrice) return void this.toPrice.push(...lines);
    const toPrice = (this.toPrice = [...lines]);
    const price = (locals?: CartLocals) => {
      this.toPrice = undefined;
      if (locals) this.price(toPrice, locals);
    };
    this.loadLocals().then(price, () => price());
  }

  /** Like `price`, but for one line, and with the cached settings. */
  priceNow(line: CartLine): void {
    const { cachedLocals } = this;
    if (cachedLocals) this.price([line], cachedLocals);
  }

  /** Calculates the totals. While the settings are loading, the old totals stay, marked as being calculated. */
  async recalculateTotals(): Promise<void> {
    this.total = { ...this.total, calculating: true };
    this.updateTotals(await this.loadLocals());
  }

  updateTotals(locals: CartLocals): void {
    const before = this.total.crossProductTagTypes;
    this.total = updateLinesAndCalculateTotals(this.all, locals, this.multiPass);
    const { finalPriceWithTax, deliveryCost } = this.total;
    if (this.config.retailer?.settings.includeDeliveryFeeInCart)
      this.total.finalPriceForViewWithDeliveryFee = finalPriceWithTax + deliveryCost.finalPriceWithTax;
    const { crossProductTagTypes: value = {} } = this.total;
    if (areTagTypesChanged(value, before)) {
      this.events.emit('cart.crossProductTagTypes.change', { value, oldValue: before });
    }
    this.events.emit('cart.totalCalculated');
  }
}

/** Applies the product property and the comment of an added product to its existing line. An existing comment stays. */
function applyWishes(line: CartLine, { productPropertyValue: value, productPropertyValueId, comments }: NewLine): void {
  const id = productPropertyValueId ?? value?.id;
  if (id) Object.assign(line, { productPropertyValue: value, productPropertyValueId: id });
  line.comments ||= comments;
}

/** Resets a line, so that it costs nothing. */
function clearLine(line: CartLine): void {
  Object.assign(line, { quantity: 0, comments: '' });
  clearGifts(line);
  priceLine(line, {});
}
