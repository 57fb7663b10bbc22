import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { roundCurrency } from '../frame/filters/currency';
import { hook } from '../frame/hook';
import { quietly } from '../frame/quietly';
import type { Product, SoldBy } from '../product/product';
import { isSoldEitherWay, isUnitsWeighable, listedAs } from '../product/sale-unit';
import { CART_LINE_TYPES } from './enums';
import { cleanQuantity, isActiveProductLine, keyByLine, lineKey, quantityInterval } from './line';
import { clearGifts, priceLine } from './price';
import { followStock, markStock } from './stock';
import { MultiPass, areTagTypesChanged, calculateTotals, emptyTotals } from './totals';
import type { CartLine, CartLocals, CartTotals, NewLine } from './types';

/** What the cart must know of the retailer, the shopper and the screen; asked for afresh each time. */
export const GET_LOCALS = hook<() => Promise<CartLocals>>('getLocals of Cart');

/** No line holds more. */
export const MOST = 999_999;

export interface PutOptions {
  soldBy?: SoldBy | null;
  /** How much of it counts already, though the line isn't here yet. */
  before?: number;
}

/** The lines of the cart, what each costs and what they add up to. */
@Injectable({ providedIn: 'root' })
export class CartLines {
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly getLocals = inject(GET_LOCALS);

  /** By line key. Whole numbers come first, ascending, then the others as they were added; sums and sends follow it. */
  readonly byKey: Record<string, CartLine> = {};
  total: CartTotals = emptyTotals();
  /** What the shopper's pass grants. */
  multiPass: MultiPass = { multiPassDiscount: 0, multiPassObligo: 0, multiPassNoDiscountDepartments: [] };

  /** The settings as they were last. */
  latest?: CartLocals;
  private nextSort = 0;
  private lastAsked: Promise<unknown> = Promise.resolve();
  private toPrice?: CartLine[];
  /** The records of products that are shown somewhere, by id. One that nobody holds any more goes by itself. */
  private readonly shown = new Map<Product['id'], WeakRef<Product>[]>();

  constructor() {
    // Wherever a product is shown, it knows its lines.
    const follow = ({ lines }: { lines: CartLine[] }) => {
      for (const { id } of this.getProducts(lines)) this.shownAs(id).forEach(product => this.getProduct(product));
    };
    this.events.on('cart.lines.add', follow);
    this.events.on('cart.lines.remove', follow);
  }

  get all(): CartLine[] {
    return Object.values(this.byKey);
  }

  /** The lines that aren't marked removed. */
  getLines(): CartLine[] {
    return this.all.filter(line => !line.removed);
  }

  /** The product's line, counting cases or units as the shopper chose on the tile. */
  getProductLine(product: Product): CartLine | undefined {
    return product.isCaseMode ? product.caseLine : product.singleLine;
  }

  /** Lets a line in, or adds its quantity to the one with the same key. */
  put(incoming: NewLine, locals: CartLocals, { soldBy, before = 0 }: PutOptions = {}): CartLine {
    const key = keyByLine(incoming);
    const quantity = incoming.quantity || quantityInterval(incoming, soldBy);
    let line = this.byKey[key];
    if (!line) {
      line = this.byKey[key] = this.enter(incoming, cleanQuantity(before + quantity), locals);
    } else {
      line.quantity = cleanQuantity(line.quantity + quantity);
      heedWishes(line, incoming);
    }
    line.soldBy = soldBy;
    this.bringBack(line);
    return line;
  }

  private enter(incoming: NewLine, quantity: number, locals: CartLocals): CartLine {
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

  private bringBack(line: CartLine): void {
    if (line.type === CART_LINE_TYPES.COUPON) line.quantity = Math.min(line.quantity, 1);
    this.limit(line);
    line.removed = false;
    line.id = keyByLine(line);
    line.oldQuantity = line.quantity;
  }

  /** Takes in a quantity above 0 that was set on a line; one that was marked removed is back with it. */
  change(line: CartLine): void {
    if (line.removed) this.bringBack(line);
    else this.limit(line);
    this.events.emit('cart.lines.quantityChanged', { lines: [line] });
  }

  /** No more than the product allows, or fits. */
  limit(line: CartLine): void {
    line.quantity = Math.min(line.quantity, MOST);
    const { quantityLimit } = line.product;
    if (!quantityLimit || line.quantity <= quantityLimit) return;
    line.quantity = quantityLimit;
    this.events.emit('cart.lines.quantityLimit', { line });
  }

  /** Leaves the lines to be seen, free of charge, until they are deleted or come back. */
  mark(lines: CartLine[]): void {
    for (const line of lines) {
      empty(line);
      line.removed = true;
    }
    if (lines.length) this.events.emit('cart.lines.quantityChanged', { lines });
  }

  /** Takes the lines out for good. */
  delete(lines: CartLine[]): void {
    for (const line of lines) {
      empty(line);
      line.removed = false;
    }
    this.drop(lines);
  }

  /** Lines that aren't the cart's after all, with what they held. */
  drop(lines: CartLine[]): void {
    for (const line of lines) delete this.byKey[keyByLine(line)];
    if (lines.length) this.events.emit('cart.lines.remove', { lines });
  }

  /** The line of a coupon that the server now knows by another id. */
  rename(old: string, key: string): void {
    const { [old]: line } = this.byKey;
    if (!line) return;
    delete this.byKey[old];
    this.byKey[key] ??= line;
  }

  /**
   * Decides how the product is sold and links it to its lines, in place. To be called for every product that is shown: it
   * is linked anew whenever its lines are added or removed.
   */
  getProduct(product: Product): Product {
    if (product.id === undefined) return product;
    const shown = this.shownAs(product.id);
    if (!shown.includes(product)) {
      const records = [...shown, product].map(each => new WeakRef(each));
      this.shown.set(product.id, records);
      this.tellStock(product);
    }
    const isPseudo = typeof product.id === 'string';
    const single = this.byKey[lineKey(product.id, false, isPseudo)];
    const box = this.byKey[lineKey(product.id, true, isPseudo)];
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

  /** What was heard last of a product's stock holds wherever it is shown, and for its lines. */
  tellStock(product: Product): void {
    // The cart is of the shopper's own branch, also while they look at what another one has.
    if (this.chosen.isVisiting) return;
    const changed = this.shownAs(product.id!).filter(each => each !== product && followStock(each, product));
    const lines = this.all.filter(line => changed.includes(line.product));
    markStock(lines);
    if (lines.length && this.atHand) this.addUp(this.atHand);
  }

  private shownAs(id: Product['id']): Product[] {
    return (this.shown.get(id) ?? []).flatMap(record => record.deref() ?? []);
  }

  private defaultSoldBy(product: Product): SoldBy {
    const preferred = isSoldEitherWay(product) && this.config.retailer?.settings.defaultUnitWeight;
    if (preferred) return preferred === 'unit' ? 'Unit' : 'Weight';
    return listedAs(product);
  }

  /** Rejects with the cart's amount when it is below the minimum. */
  async validateMinimumCost(minimum: unknown, withoutPromotionProducts?: boolean): Promise<void> {
    const { priceWithoutPromotionProductsForView, finalPriceForView } = this.total;
    const amount = withoutPromotionProducts ? priceWithoutPromotionProductsForView : finalPriceForView;
    const least = Number(minimum) > 0 ? Number(minimum) : 0;
    if (roundCurrency(amount) < roundCurrency(least)) throw amount;
  }

  /** The newest product lines that are more than `limit`; `extra` ones count as newest. */
  excess(limit: number, extra: CartLine[] = []): CartLine[] {
    const active = this.all.filter(isActiveProductLine);
    const newestFirst = [...active, ...extra].reverse().filter(isActiveProductLine);
    const keys = new Set(newestFirst.map(keyByLine).filter(key => this.byKey[key]));
    return [...keys].slice(0, Math.max(active.length - limit, 0)).map(key => this.byKey[key]);
  }

  /** Enough to price a line for a moment, though the shopper's record is still being read. */
  get atHand(): CartLocals | undefined {
    const { language, retailer } = this.config;
    if (this.latest || !retailer) return this.latest;
    const { includeTaxInPrice, isRegularPriceWithTax } = retailer;
    return { includeTaxInPrice, isRegularPriceWithTax, loyaltyClubIds: null, userId: null, languageId: language.id };
  }

  /** The settings, for one caller after another; a failure fails its own caller only. */
  locals(): Promise<CartLocals> {
    const before = this.lastAsked;
    const locals = (async () => {
      const asked = this.getLocals();
      await before;
      return (this.latest = await asked);
    })();
    this.lastAsked = quietly(locals);
    return locals;
  }

  /** Prices lines without their promotions, which the server's answer brings back, and adds up. */
  price(lines: CartLine[], locals: CartLocals): void {
    for (const line of lines) {
      clearGifts(line);
      priceLine(line, locals);
    }
    this.addUp(locals);
  }

  /** The same once the settings are known, for all that wait for them together. */
  priceSoon(lines: CartLine[]): void {
    if (this.toPrice) return void this.toPrice.push(...lines);
    const toPrice = (this.toPrice = [...lines]);
    const price = (locals?: CartLocals) => {
      this.toPrice = undefined;
      if (locals) this.price(toPrice, locals);
    };
    this.locals().then(price, () => price());
  }

  /** The same at once, with the settings that are at hand. */
  preview(line: CartLine): void {
    const { atHand } = this;
    if (atHand) this.price([line], atHand);
  }

  /** Adds up afresh. Until the settings arrive the last totals stay, marked as being calculated. */
  async calculate(): Promise<void> {
    this.total = { ...this.total, calculating: true };
    this.addUp(await this.locals());
  }

  addUp(locals: CartLocals): void {
    const before = this.total.crossProductTagTypes;
    this.total = calculateTotals(this.all, locals, this.multiPass);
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

/** What the shopper chose with an addition holds for the line. */
function heedWishes(line: CartLine, { productPropertyValue: value, productPropertyValueId, comments }: NewLine): void {
  const id = productPropertyValueId ?? value?.id;
  if (id) Object.assign(line, { productPropertyValue: value, productPropertyValueId: id });
  line.comments ||= comments;
}

/** Nothing of it is charged. */
function empty(line: CartLine): void {
  Object.assign(line, { quantity: 0, comments: '' });
  clearGifts(line);
  priceLine(line, {});
}
