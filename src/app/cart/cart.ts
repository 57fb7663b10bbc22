import { Injectable, Injector, inject } from '@angular/core';
import { User } from '../account/user';
import { type DeliveryModeToggle } from '../areas/enums';
import { extractHomeCarouselName } from '../product/home-carousel-name';
import type { CouponAnswer } from './coupon-code';
import type { Stocked } from './stock';
import { MDesign } from '../frame/dialogs/m-design';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { insist, insistAloud } from '../frame/later';
import { quietly } from '../frame/quietly';
import type { Order } from '../orders/types';
import { AreaLimit } from './area-limit';
import { CartLines } from './cart-lines';
import { CartExchange } from './sync/cart-exchange';
import { CartSync } from './sync/cart-sync';
import { CategoryGroups, Grouped, sortByTree, sortCartByCategories, takeOut } from './categories';
import { EbtEligible, RemainingPayment, ebtEligible, isEbtEligible, orderLines, remainingPayment } from './ebt';
import { AddOptions } from './events';
import { Fees } from './fees';
import { HeavyPackages } from './heavy-packages';
import type { DeliveryTime, IrrelevantSalesResult } from './irrelevant-sales';
import { cleanQuantity, isActiveProductLine, isExpress, isFee, keyByLine, quantityInterval } from './line';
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
 * The shopper's cart, as all of the shop sees it: `CartLines` holds its lines, `CartSync` keeps them in step with the
 * server, and what the shopper does to them goes through here, by the retailer's rules.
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

  /** By line key. */
  readonly lines = this.held.byKey;
  /** Products whose line the server just confirmed. */
  readonly changedProducts = this.server.changedProducts;
  /** What the order-update dialog is to show. */
  irreSalesData: IrrelevantSalesResult | null = null;
  /** The coupon of a typed code is being looked up. */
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

  /** The order that the cart edits. */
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

  /** What the server's cart holds is known. */
  get isRead(): boolean {
    return this.sync.changes.isRead;
  }

  /** No request is under way, and the last one was taken. */
  get sendingSucceeded(): boolean {
    return this.sync.sendingSucceeded;
  }

  /** No request is under way, nor follows by itself as after an outage. */
  get isAtRest(): boolean {
    return this.sync.isAtRest;
  }

  /** The server knows the cart as it is here. */
  get isInStep(): boolean {
    return this.sync.isInStep;
  }

  /** Sends the changes in a moment, together with those that follow. */
  readonly save = (options?: SaveOptions) => this.sync.save(options);
  /** Sends them now. Without any it asks for the cart as the server has it. */
  readonly init = (options?: SendOptions) => this.sync.init(options);
  readonly createCart = () => this.sync.createCart();
  readonly replaceCart = (cartId: number, merge?: boolean) => this.sync.replaceCart(cartId, merge);
  readonly clear = (forgetCart?: boolean) => {
    if (!forgetCart) this.areaLimit.forget();
    return this.sync.clear(forgetCart);
  };
  readonly disableLoyalty = (flag?: boolean) => this.sync.disableLoyalty(flag);
  readonly getLines = () => this.held.getLines();
  readonly getProductLine = (product: Product) => this.held.getProductLine(product);
  readonly getProduct = (product: Product) => this.held.getProduct(product);
  readonly getProducts = (items?: (Product | { product: Product })[]) => this.held.getProducts(items);
  /** For products that a screen begins to show: also finds what there is in place of those that are out of stock. */
  readonly showProducts = (items: (Product | { product: Product })[]) => {
    const products = this.getProducts(items);
    void this.replacements.injectSuggestionsForProducts(products);
    return products;
  };
  readonly validateMinimumCost = (minimum: unknown, withoutPromotionProducts?: boolean) =>
    this.held.validateMinimumCost(minimum, withoutPromotionProducts);

  /** What is here is kept out of an order that another device edits in the server's cart. */
  get isApart(): boolean {
    return this.sync.changes.isApart;
  }

  readonly stayApart = (ordered?: OrderedCart['quantities']) => this.sync.stayApart(ordered);
  readonly beginEdit = (orderId: number) => this.server.beginEdit(orderId);
  readonly endEdit = () => this.server.endEdit();

  /** The server prices the cart for that date; without one, for today. */
  setTimeTravel(value?: Partial<TimeTravel> | null): void {
    const { timeTravel } = this.server;
    this.server.timeTravel = value ? ({ ...timeTravel, ...value } as TimeTravel) : undefined;
  }

  /** Adds a line, or its quantity to the line of the same product. Answers none if the cart was emptied meanwhile. */
  async addLine(line: NewLine, soldBy?: SoldBy | null, options: AddOptions = {}): Promise<CartLine | undefined> {
    const { source } = line;
    const [added] = await this.add([{ line, soldBy }], options, { source });
    if (added) this.records.added(added, source);
    return added;
  }

  async addLines(lines: NewLine[], saving: SendOptions = {}): Promise<CartLine[]> {
    const { source } = saving;
    const wanted = lines.map(line => ({ line, soldBy: line.soldBy }));
    const added = await this.add(wanted, { source }, saving);
    if (source) for (const line of added) this.records.added(line, source);
    return added;
  }

  private async add(
    wanted: { line: NewLine; soldBy?: SoldBy | null }[],
    options: AddOptions,
    saving: SendOptions,
  ): Promise<CartLine[]> {
    const { timesEmptied } = this.sync;
    if (wanted.some(({ line }) => !isFee(line))) this.fees.bring();
    // A tap shows at once. The request that follows prices afresh.
    const locals = this.held.atHand ?? (await this.held.locals());
    if (timesEmptied !== this.sync.timesEmptied) return [];
    const lines = wanted.map(({ line, soldBy }) => {
      const before = this.server.changes.toldOf(line);
      return this.held.put(line, locals, { soldBy, before });
    });
    void this.sync.save({ ...saving, locals, affectedLines: lines, cartLinesAddAlreadyFired: true });
    this.events.emit('cart.lines.add', { ...options, lines, isSecondTime: saving.cartLinesAddAlreadyFired });
    this.events.emit('cart.lines.add.click', { lines });
    return lines;
  }

  /** Adds a product from its tile, unless that passes a limit of heavy packages, which the shopper is told. */
  addProduct(product: Product, options: AddOptions = {}): void {
    const { isCaseMode: isCase } = product;
    if (this.checkHeavyLimitBeforeAddLine({ product, isCase })) return;
    this.fees.bring(true);
    const { source, componentType, componentPosition } = options;
    const named = source && { source: extractHomeCarouselName(source, componentType, componentPosition) };
    const quantity = this.replacements.amountOf(product);
    void this.addLine({ product, isCase, quantity }, product.soldBy, { ...options, ...named });
  }

  /** Adds the line that charges for delivery to the shopper's area, or one more. */
  addDeliveryFeeLineIfNeeded(): void {
    const line = this.fees.lineOfArea();
    if (line) void this.addLine(line);
  }

  /** Adds the coupon of a typed code. Without an answer the code isn't done with. */
  async addCoupon(typed = '', source = 'Coupon'): Promise<CouponAnswer | undefined> {
    const code = typed.trim();
    if (!code || this.isAddingCoupon) return undefined;
    this.isAddingCoupon = true;
    try {
      const { CouponCode } = await insist(() => import('./coupon-code'));
      return await this.injector.get(CouponCode).add(code, source);
    } finally {
      this.isAddingCoupon = false;
    }
  }

  /** Whether the cart costs more than the shopper's credit, which the shopper is told then; "OK" leads to `stateName`. */
  async checkUserCreditLimited(withFees?: boolean, stateName?: string): Promise<boolean> {
    if (!this.user.isCreditCustomer) return false;
    const { Credit } = await insistAloud(this.injector, () => import('./credit'));
    return this.injector.get(Credit).isExceeded(withFees, stateName);
  }

  /** Takes in the quantity that was set on a line; at 0 it leaves the cart, and one that was removed is back. */
  quantityChanged(line: CartLine): void {
    line.quantity = Math.max(Number(line.quantity) || 0, 0);
    if (!line.quantity) return this.removeLine(line, true);
    if (line.removed) line.quantity = quantityInterval(line, line.soldBy);
    this.held.change(line);
    this.records.changed(line);
    void this.save({ affectedLines: [line] });
  }

  /**
   * Counts a quantity that the shopper is still changing into prices and totals; `quantityChanged` settles it. What is
   * typed is to be in the cart, whatever other devices have put in; a step comes on top of that.
   */
  preview(line: CartLine, isTyped?: boolean): void {
    if (this.lines[line.id] !== line) return;
    // Until it is settled, an answer of the server doesn't take it back.
    this.server.changes.note([line], isTyped);
    this.held.preview(line);
  }

  /** As `minusQuantity`, no screen uses it so far: the stepper of a line says the whole quantity. */
  plusQuantity(line: CartLine): void {
    const { product } = line;
    if (!product.id) return;
    const stored = this.lines[keyByLine(line)];
    if (product.quantityLimit && line.quantity >= product.quantityLimit) {
      this.events.emit('cart.lines.quantityLimit', { line });
    } else if (stored) {
      stored.quantity = cleanQuantity(stored.quantity + quantityInterval(line));
      this.quantityChanged(stored);
    } else {
      void this.addLine(line);
    }
  }

  minusQuantity(line: CartLine): void {
    const stored = this.lines[keyByLine(line)];
    if (!stored) return;
    stored.quantity = cleanQuantity(stored.quantity - quantityInterval(line));
    this.quantityChanged(stored);
  }

  /** Marks the line removed; one that is marked already, or that is to go for good, leaves the cart. */
  removeLine(line: CartLine, isForGood?: boolean): void {
    this.records.removed(line);
    void this.removeLines([line], isForGood);
    this.events.emit('cart.lines.remove.click', { line });
  }

  /** The same for several, which analytics isn't told. Settles when the server knows. */
  removeLines(lines: CartLine[], isForGood?: boolean): Promise<ServerCartAnswer> {
    const marked = lines.filter(line => !isForGood && !line.removed);
    this.server.takeOut(lines.filter(line => !marked.includes(line)));
    this.held.mark(marked);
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
   * To be called in another area: marks the newest product lines removed that it doesn't take, brings back what only the one
   * before didn't take, and has the cart checked. `extraLines` count as newest.
   */
  readonly validateDeliveryItemsLimit = (extraLines?: CartLine[]) => {
    // An order that was to be picked up may have left the cart without.
    if (this.totalLinesWithoutCoupon()) this.fees.bring();
    return this.areaLimit.follow(extraLines);
  };

  /**
   * Sends every line anew, as the back end has it by now: another device may have changed it. They keep their promotions
   * meanwhile. The options go with them.
   */
  async forceUpdate(options?: SendOptions): Promise<ServerCartAnswer> {
    // Without having read it, the lines would undo what others have changed.
    if (await quietly(this.init())) this.server.changes.note(this.getLines());
    return this.save(options);
  }

  totalLinesWithoutCoupon(): number {
    return this.productLines().length;
  }

  /** Product lines that express delivery doesn't take. */
  getNonExpressDeliveryLines(): CartLine[] {
    return this.productLines().filter(line => !isExpress(line));
  }

  private productLines(): CartLine[] {
    return Object.values(this.lines).filter(isActiveProductLine);
  }

  /** What EBT cards may pay of the cart, or of an order. */
  getEBTEligible(order?: Order): EbtEligible {
    return ebtEligible(order ? orderLines(order) : Object.values(this.lines));
  }

  /** No screen needs it so far: those of an EBT card reckon anew at every answer of the cart. */
  checkEBTEligibleCartChange(): boolean {
    return this.getLines().some(isEbtEligible);
  }

  /** What is to be collected for the order that the cart edits. */
  getRemainingPayment(order?: Order | null): RemainingPayment {
    return remainingPayment(order, Object.values(this.lines), this.total);
  }

  readonly sortCartByCategories = sortCartByCategories;

  /** The groups as a list, in the order of the category tree. */
  sortByTree<L extends Grouped>(groups: CategoryGroups<L> | L[][]): L[][] {
    return sortByTree(groups, this.config.tree?.categories);
  }

  /** The groups without a line that left the cart; no screen needs it so far. */
  filterCartLineRemoved<L extends Grouped>(groups: CategoryGroups<L>, { lines }: { lines: CartLine[] }): L[][] {
    takeOut(groups, lines[0].id);
    return this.sortByTree(groups);
  }

  readonly checkHeavyLimitBeforeAddLine = (line: NewLine) => this.heavy.checkHeavyLimitBeforeAddLine(line);
  readonly checkHeavyLimitBeforeAddLines = (lines: NewLine[]) => this.heavy.checkHeavyLimitBeforeAddLines(lines);
  readonly checkHeavyLimitBeforeAddQuantity = (key: string, productId: number | undefined, quantity: number) =>
    this.heavy.checkHeavyLimitBeforeAddQuantity(key, productId, quantity);
  readonly getOverQuantityLines = (mode: DeliveryModeToggle) => this.heavy.getOverQuantityLines(mode);

  /** What won't hold at a delivery time, if anything. The cart is priced for that time from then on. */
  async checkIrrelevantSales(
    time?: DeliveryTime | null,
    order: { id?: number; timePlaced?: string } = {},
  ): Promise<IrrelevantSalesResult | null> {
    if (!time) return null;
    const { IrrelevantSales } = await insistAloud(this.injector, () => import('./irrelevant-sales'));
    return this.injector.get(IrrelevantSales).check(time, order);
  }

  setIrreSalesData(data: IrrelevantSalesResult | null): void {
    this.irreSalesData = data;
  }

  /** Lets the shopper say what is to be heeded when the line is packed. */
  async comment(line: CartLine, targetEvent?: Event): Promise<void> {
    const load = () => import('./dialogs/cart-line-comment').then(m => m.CartLineComment);
    try {
      const comments = await this.mDesign.dialog<unknown, string>({ load, inputs: { line }, targetEvent });
      // The cart may have been ordered on another device meanwhile: what was more of it is a line of the next one.
      const { [keyByLine(line)]: here = line } = this.lines;
      this.commentsChanged(Object.assign(here, { comments }));
    } catch {
      // The comment stays as it was.
    }
  }

  readonly setCartLineReplacements = (entries: Record<string, Stocked> | Stocked[]) =>
    this.replacements.setCartLineReplacements(entries);
  readonly showSuggestionsDialog = (missing: Stocked | Product, event?: Event, skip?: boolean) =>
    this.replacements.showSuggestionsDialog(missing, event, skip);

  /** Takes out the product that was out of stock, once this one, offered in its place, is in the cart. */
  async removeOOS(product: Product): Promise<void> {
    const line = await this.replacements.approve(product);
    if (line) this.removeLine(line, true);
  }
}
