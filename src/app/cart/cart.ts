import { Injectable, Injector, inject } from '@angular/core';
import { User } from '../account/user';
import { type DeliveryModeToggle } from '../areas/enums';
import { extractHomeCarouselName } from '../product/home-carousel-name';
import type { CouponAnswer } from './coupon-code';
import type { Stocked } from './stock';
import { MDesign } from '../frame/dialogs/m-design';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { loadWithRetries, loadOrAlert } from '../frame/later';
import { quietly } from '../frame/quietly';
import type { Order } from '../orders/types';
import { AreaLimit } from './area-limit';
import { CartLines } from './cart-lines';
import { CartExchange } from './sync/cart-exchange';
import { CartSync } from './sync/cart-sync';
import { CategoryGroups, Grouped, sortByTree, sortCartByCategories, removeFromGroup } from './categories';
import {
  EbtEligible,
  RemainingPayment,
  ebtEligibleAmounts,
  isEbtEligible,
  uniqueOrderLines,
  extraPaymentAfterEdit,
} from './ebt';
import { AddOptions } from './events';
import { Fees } from './fees';
import { HeavyPackages } from './heavy-packages';
import type { DeliveryTime, IrrelevantSalesResult } from './irrelevant-sales';
import { roundQuantity, isActiveProductLine, isExpressProduct, isFee, keyByLine, quantityInterval } from './line';
import type { OrderedCart } from './ordered-cart';
import type { Product, SoldBy } from '../product/product';
import { QuantityRecords } from './quantity-records';
import { Replacements } from './replacements';
import { takeOldLines } from './sync/stored-cart';
import type {
  CartLine,
  CartMetaData,
  CartTotals,
  NewLine,
  SaveOptions,
  SendOptions,
  ServerCartAnswer,
  SpecialReminders,
  TimeTravel,
} from './types';

/**
 * The shopper's cart, as the rest of the app uses it. `CartLines` contains its lines, and `CartSync` keeps them in sync
 * with the back end. The shopper's changes go through this class, which applies the retailer's rules.
 */
@Injectable({ providedIn: 'root' })
export class Cart {
  private readonly areaLimit = inject(AreaLimit);
  private readonly held = inject(CartLines);
  private readonly server = inject(CartExchange);
  private readonly sync = inject(CartSync);
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly records = inject(QuantityRecords);
  private readonly heavy = inject(HeavyPackages);
  private readonly injector = inject(Injector);
  private readonly mDesign = inject(MDesign);
  private readonly replacements = inject(Replacements);
  private readonly user = inject(User);

  /** The lines by their keys (see `lineKey`). */
  readonly lines = this.held.byKey;
  /** The products whose line the back end has confirmed in the last few seconds, by product id. */
  readonly changedProducts = this.server.changedProducts;
  /** What won't be available at the chosen delivery time. Shown when the shopper updates an order. */
  irreSalesData: IrrelevantSalesResult | null = null;
  /** Whether a coupon is being looked up and added, because the shopper has entered its code. */
  isAddingCoupon = false;

  constructor() {
    const old = takeOldLines();
    if (old.length) void this.addLines(old).catch(console.error);
  }

  private get fees(): Fees {
    return this.injector.get(Fees);
  }

  get total(): CartTotals {
    return this.held.total;
  }

  get serverCartId(): number | undefined {
    return this.server.cartId;
  }

  /** The id of the placed order that is being edited in this cart. */
  get editOrderId(): number | null {
    return this.server.editOrderId;
  }

  get specialReminders(): SpecialReminders {
    return this.server.specialReminders;
  }

  get cartMetaData(): CartMetaData | undefined {
    return this.server.cartMetaData;
  }

  get tipsWasRemoved(): boolean | undefined {
    return this.server.tipsWasRemoved;
  }

  get timeTravel(): TimeTravel | undefined {
    return this.server.timeTravel;
  }

  /** Lets the back end price the cart for this payment method, until it is set to undefined. */
  set paymentMethodId(id: number | undefined) {
    this.server.paymentMethodId = id;
  }

  /**
   * Whether the back end's cart has been read. False again after a switch to another cart, until that has been read.
   */
  get isRead(): boolean {
    return this.sync.changes.isRead;
  }

  /**
   * Whether no request is in progress, and none has failed since the last success. Changes may still be waiting to be
   * sent.
   */
  get sendingSucceeded(): boolean {
    return this.sync.sendingSucceeded;
  }

  /** Whether no request is in progress, and no retry is scheduled. */
  get isIdle(): boolean {
    return this.sync.isIdle;
  }

  /** Whether the back end has the cart as it is here. */
  get isSynced(): boolean {
    return this.sync.isSynced;
  }

  /** Sends the changes half a second after the last call. */
  readonly save = (options?: SaveOptions) => this.sync.save(options);
  /** Sends the changes now. Without changes, only reads the back end's cart. */
  readonly init = (options?: SendOptions) => this.sync.init(options);
  readonly createCart = () => this.sync.createCart();
  readonly replaceCart = (cartId: number, merge?: boolean) => this.sync.replaceCart(cartId, merge);
  readonly clear = (forgetCart?: boolean) => {
    if (!forgetCart) this.areaLimit.forgetRemoved();
    return this.sync.clear(forgetCart);
  };
  readonly disableLoyalty = (flag?: boolean) => this.sync.disableLoyalty(flag);
  readonly getLines = () => this.held.getLines();
  readonly getProductLine = (product: Product) => this.held.getProductLine(product);
  readonly getProduct = (product: Product) => this.held.getProduct(product);
  readonly getProducts = (items?: (Product | { product: Product })[]) => this.held.getProducts(items);
  /**
   * Call this for the products that a screen shows. Like `getProducts`, but also loads replacements for those that are
   * out of stock.
   */
  readonly getProductsWithReplacements = (items: (Product | { product: Product })[]) => {
    const products = this.getProducts(items);
    void this.replacements.injectSuggestionsForProducts(products);
    return products;
  };
  readonly validateMinimumCost = (minimum: unknown, withoutPromotionProducts?: boolean) =>
    this.held.validateMinimumCost(minimum, withoutPromotionProducts);

  /**
   * Whether the lines on this device are to replace those in the back end's cart once it has been read. If another
   * device edits an order in that cart, this device must not join the edit, because it would delete the order's
   * products there.
   */
  get isKeptSeparate(): boolean {
    return this.sync.changes.isKeptSeparate;
  }

  readonly keepSeparate = (ordered?: OrderedCart['quantities']) => this.sync.replaceServerLines(ordered);
  readonly beginEdit = (orderId: number) => this.server.beginEdit(orderId);
  readonly endEdit = () => this.server.endEdit();

  /** Sets the date for which the back end prices the cart from the next request on. Without a value, that is today. */
  setTimeTravel(value?: Partial<TimeTravel> | null): void {
    const { timeTravel } = this.server;
    this.server.timeTravel = value ? ({ ...timeTravel, ...value } as TimeTravel) : undefined;
  }

  /**
   * Adds a line, or adds its quantity to the existing line with the same key. Returns undefined if the cart was emptied
   * meanwhile.
   */
  async addLine(line: NewLine, soldBy?: SoldBy | null, options: AddOptions = {}): Promise<CartLine | undefined> {
    const { source } = line;
    const [added] = await this.add([{ line, soldBy }], options, { source });
    if (added) this.records.reportAdded(added, source);
    return added;
  }

  async addLines(lines: NewLine[], saving: SendOptions = {}): Promise<CartLine[]> {
    const { source } = saving;
    const wanted = lines.map(line => ({ line, soldBy: line.soldBy }));
    const added = await this.add(wanted, { source }, saving);
    if (source) for (const line of added) this.records.reportAdded(line, source);
    return added;
  }

  private async add(
    wanted: { line: NewLine; soldBy?: SoldBy | null }[],
    options: AddOptions,
    saving: SendOptions,
  ): Promise<CartLine[]> {
    const { timesEmptied } = this.sync;
    if (wanted.some(({ line }) => !isFee(line))) this.fees.addDeliveryFeeIfMissing();
    // Uses cached settings if possible, so that a tap has an effect at once. The next request updates the prices.
    const locals = this.held.cachedLocals ?? (await this.held.loadLocals());
    if (timesEmptied !== this.sync.timesEmptied) return [];
    const lines = wanted.map(({ line, soldBy }) => {
      const before = this.server.changes.hiddenQuantity(line);
      return this.held.addOrIncrease(line, locals, { soldBy, before });
    });
    void this.sync.save({ ...saving, locals, affectedLines: lines, cartLinesAddAlreadyFired: true });
    const { cartLinesAddAlreadyFired: isSecondTime } = saving;
    this.events.emit('cart.lines.add', { ...options, lines, isNew: !isSecondTime, isSecondTime });
    this.events.emit('cart.lines.add.click', { lines });
    return lines;
  }

  /**
   * Adds a product from its tile. If one piece would exceed a limit for heavy packages, shows a dialog instead. Doesn't
   * check the larger quantity in which a replacement may be added.
   */
  addProduct(product: Product, options: AddOptions = {}): void {
    const { isCaseMode: isCase } = product;
    if (this.checkHeavyLimitBeforeAddLine({ product, isCase })) return;
    this.fees.addDeliveryFeeIfMissing(true);
    const { source, componentType, componentPosition } = options;
    const named = source && { source: extractHomeCarouselName(source, componentType, componentPosition) };
    const quantity = this.replacements.replacementQuantity(product);
    void this.addLine({ product, isCase, quantity }, product.soldBy, { ...options, ...named });
  }

  /** Adds the delivery fee for the shopper's area. If the cart already has that line, increases its quantity. */
  addDeliveryFeeLineIfNeeded(): void {
    const line = this.fees.areaFeeLine();
    if (line) void this.addLine(line);
  }

  /** Adds the coupon for a code that the shopper has entered. Returns undefined if the code wasn't checked. */
  async addCoupon(typed = '', source = 'Coupon'): Promise<CouponAnswer | undefined> {
    const code = typed.trim();
    if (!code || this.isAddingCoupon) return undefined;
    this.isAddingCoupon = true;
    try {
      const { CouponCode } = await loadWithRetries(() => import('./coupon-code'));
      return await this.injector.get(CouponCode).addByCode(code, source);
    } finally {
      this.isAddingCoupon = false;
    }
  }

  /**
   * Returns whether the cart costs more than the shopper's credit. If so, opens a dialog. Its button opens the screen
   * `stateName`, if one is given.
   */
  async checkUserCreditLimited(withFees?: boolean, stateName?: string): Promise<boolean> {
    if (!this.user.isCreditCustomer) return false;
    const { Credit } = await loadOrAlert(this.injector, () => import('./credit'));
    return this.injector.get(Credit).alertIfExceeded(withFees, stateName);
  }

  /**
   * Call this after setting the quantity of a line. Removes the line if the quantity is 0. If the line was marked as
   * removed, restores it with the quantity of one tap on "+".
   */
  quantityChanged(line: CartLine): void {
    line.quantity = Math.max(Number(line.quantity) || 0, 0);
    if (!line.quantity) return this.removeLine(line, true);
    if (line.removed) line.quantity = quantityInterval(line, line.soldBy);
    this.held.applyQuantity(line);
    this.records.reportChange(line);
    void this.save({ affectedLines: [line] });
  }

  /**
   * Updates prices and totals while the shopper is still changing a quantity. Call `quantityChanged` afterwards. If the
   * quantity `isTyped`, it replaces that of another device. Otherwise, the changes of both devices are merged.
   */
  previewQuantity(line: CartLine, isTyped?: boolean): void {
    if (this.lines[line.id] !== line) return;
    // Marks the line as changed, so that a response doesn't reset its quantity.
    this.server.changes.markChanged([line], isTyped);
    this.held.priceNow(line);
  }

  /** No screen uses this yet, because the stepper sets the whole quantity. */
  plusQuantity(line: CartLine): void {
    const { product } = line;
    if (!product.id) return;
    const stored = this.lines[keyByLine(line)];
    if (product.quantityLimit && line.quantity >= product.quantityLimit) {
      this.events.emit('cart.lines.quantityLimit', { line });
    } else if (stored) {
      stored.quantity = roundQuantity(stored.quantity + quantityInterval(line));
      this.quantityChanged(stored);
    } else {
      void this.addLine(line);
    }
  }

  minusQuantity(line: CartLine): void {
    const stored = this.lines[keyByLine(line)];
    if (!stored) return;
    stored.quantity = roundQuantity(stored.quantity - quantityInterval(line));
    this.quantityChanged(stored);
  }

  /** Marks the line as removed. Deletes it if it is already marked, or if `isForGood` is true. */
  removeLine(line: CartLine, isForGood?: boolean): void {
    this.records.reportBeforeRemoval(line);
    void this.removeLines([line], isForGood);
    this.events.emit('cart.lines.remove.click', { line });
  }

  /**
   * Like `removeLine`, but for several lines, and without the event "cart.lines.remove.click". Resolves when the back
   * end has saved the change.
   */
  removeLines(lines: CartLine[], isForGood?: boolean): Promise<ServerCartAnswer> {
    const marked = lines.filter(line => !isForGood && !line.removed);
    this.server.deleteLines(lines.filter(line => !marked.includes(line)));
    this.held.markRemoved(marked);
    return this.save({ affectedLines: marked });
  }

  commentsChanged(line: CartLine): void {
    if (!this.lines[keyByLine(line)]) return;
    void this.save({ affectedLines: [line] });
    this.events.emit('cart.lines.commentsChanged', { lines: [line] });
  }

  productPropertyValueChanged(line: CartLine): void {
    if (this.lines[keyByLine(line)]) void this.save({ affectedLines: [line] });
  }

  /**
   * Call this when the shopper has chosen another area. Adapts the cart to the number of product lines that this area
   * accepts, and saves it. If lines have to be removed, takes those in `extraLines` first.
   */
  readonly validateDeliveryItemsLimit = (extraLines?: CartLine[]) => {
    // The cart may have no delivery fee, for example because the shopper has left the checkout after choosing pickup.
    if (this.totalLinesWithoutCoupon()) this.fees.addDeliveryFeeIfMissing();
    return this.areaLimit.applyToNewArea(extraLines);
  };

  /**
   * Reads the cart, then sends all its lines again with `options`, for example because the shopper has chosen a payment
   * method. The lines keep their promotions until the response, so that the price shown doesn't rise in the meantime.
   */
  async forceUpdate(options?: SendOptions): Promise<ServerCartAnswer> {
    // Sends the lines only if the cart could be read. Otherwise, they could undo the latest changes of other devices.
    if (await quietly(this.init())) this.server.changes.markChanged(this.getLines());
    return this.save(options);
  }

  totalLinesWithoutCoupon(): number {
    return this.activeProductLines().length;
  }

  getNonExpressDeliveryLines(): CartLine[] {
    return this.activeProductLines().filter(line => !isExpressProduct(line));
  }

  private activeProductLines(): CartLine[] {
    return Object.values(this.lines).filter(isActiveProductLine);
  }

  /** Returns the amounts that an EBT card may pay for the cart, or for `order`. */
  getEBTEligible(order?: Order): EbtEligible {
    return ebtEligibleAmounts(order ? uniqueOrderLines(order) : Object.values(this.lines));
  }

  /** Whether an EBT card may pay for any line. No screen uses this yet. */
  checkEBTEligibleCartChange(): boolean {
    return this.getLines().some(isEbtEligible);
  }

  /** Returns what remains to be paid for the order being edited. */
  getRemainingPayment(order?: Order | null): RemainingPayment {
    return extraPaymentAfterEdit(order, Object.values(this.lines), this.total);
  }

  readonly sortCartByCategories = sortCartByCategories;

  /** Returns the groups as a list, in the order of the category tree. */
  sortByTree<L extends Grouped>(groups: CategoryGroups<L> | L[][]): L[][] {
    return sortByTree(groups, this.config.tree?.categories);
  }

  /** Removes the first of the `lines` from its group, and returns the groups as a list. No screen uses this yet. */
  filterCartLineRemoved<L extends Grouped>(groups: CategoryGroups<L>, { lines }: { lines: CartLine[] }): L[][] {
    removeFromGroup(groups, lines[0].id);
    return this.sortByTree(groups);
  }

  readonly checkHeavyLimitBeforeAddLine = (line: NewLine) => this.heavy.checkHeavyLimitBeforeAddLine(line);
  readonly checkHeavyLimitBeforeAddLines = (lines: NewLine[]) => this.heavy.checkHeavyLimitBeforeAddLines(lines);
  readonly checkHeavyLimitBeforeAddQuantity = (key: string, productId: number | undefined, quantity: number) =>
    this.heavy.checkHeavyLimitBeforeAddQuantity(key, productId, quantity);
  readonly getOverQuantityLines = (mode: DeliveryModeToggle) => this.heavy.getOverQuantityLines(mode);

  /**
   * Returns what won't be available or valid any more at a delivery time, or null. May change the date for which the
   * back end prices the cart (see `setTimeTravel`).
   */
  async checkIrrelevantSales(
    time?: DeliveryTime | null,
    order: { id?: number; timePlaced?: string } = {},
  ): Promise<IrrelevantSalesResult | null> {
    if (!time) return null;
    const { IrrelevantSales } = await loadOrAlert(this.injector, () => import('./irrelevant-sales'));
    return this.injector.get(IrrelevantSales).repriceAndFindUnavailable(time, order);
  }

  setIrreSalesData(data: IrrelevantSalesResult | null): void {
    this.irreSalesData = data;
  }

  /** Opens a dialog in which the shopper can write a comment for the people who pack the order. */
  async comment(line: CartLine, targetEvent?: Event): Promise<void> {
    const load = () => import('./dialogs/cart-line-comment').then(m => m.CartLineComment);
    try {
      const comments = await this.mDesign.dialog<unknown, string>({ load, inputs: { line }, targetEvent });
      // If another device has ordered the cart while the dialog was open, pieces that were added here too late are now
      // in a new line of the next cart. The comment belongs to that line.
      const { [keyByLine(line)]: here = line } = this.lines;
      this.commentsChanged(Object.assign(here, { comments }));
    } catch {
      // The shopper has cancelled the dialog, so the comment stays as it was.
    }
  }

  readonly setCartLineReplacements = (entries: Record<string, Stocked> | Stocked[]) =>
    this.replacements.setCartLineReplacements(entries);
  readonly showSuggestionsDialog = (missing: Stocked | Product, event?: Event, skip?: boolean) =>
    this.replacements.showSuggestionsDialog(missing, event, skip);

  /** Removes the out-of-stock product that `product` replaces, if the replacement is in the cart. */
  async removeOOS(product: Product): Promise<void> {
    const line = await this.replacements.reportTakenReplacement(product);
    if (line) this.removeLine(line, true);
  }
}
