import { Component, DestroyRef, inject, viewChildren } from '@angular/core';
import { AnchorUISref, StateService, UISref } from '@uirouter/angular';
import { Cart } from '../../../cart/cart';
import { SOURCES } from '../../../cart/enums';
import { keyByLine, quantityInterval } from '../../../cart/line';
import { LinesImport } from '../../../cart/lines-import';
import { isNotFound, isOutage } from '../../../frame/api/outage';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { FILTERS } from '../../../frame/filters/filters';
import { name } from '../../../frame/filters/name';
import { translate } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import { createScreenReplacer } from '../../../frame/routing/giving-way';
import { task } from '../../../frame/task';
import { wait } from '../../../frame/wait';
import { refreshWhenOld } from '../../../frame/when-back';
import { IconButton } from '../../../frame/widgets/icon-button';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { prepareRemoval } from '../../../frame/widgets/move-up';
import { NearRows } from '../../../frame/widgets/near-rows';
import { RowActionsSwipe } from '../../../frame/widgets/row-actions-swipe/row-actions-swipe';
import { regularPrice } from '../../../product/filters';
import type { PerLanguage, Product } from '../../../product/product';
import { isUnitsWeighable, soldByInLists } from '../../../product/sale-unit';
import { isProductOutOfStock, markStock } from '../../../cart/stock';
import type { Sorter } from '../../filters/filters-manager';
import type { SideFilter } from '../../filters/side-filter';
import { ToolBar } from '../../filters/tool-bar/tool-bar';
import {
  Direction,
  ListItem,
  ensurePropertiesChosen,
  lineInCart,
  toListItems,
  chosenPropertyText,
  quantityAfterTap,
  toCartLine,
} from '../items';
import { restoreAndKeepChoice } from '../kept-choice';
import { ListItemRow } from '../list-item/list-item';
import { type ServerList, ShoppingList } from '../shopping-list';

interface Group {
  id: number | string;
  names?: PerLanguage<string>;
  items: ListItem[];
}

const ENGLISH = 2;
const SEND_AGAIN_AFTER = 2000;
const LONGEST_PAUSE = 15_000;
/** How long "import to cart" waits at most for changes from other devices. */
const PATIENCE = 5000;

/** The screen of one shopping list. The shopper can change its items and add them to the cart. */
@Component({
  selector: 'qv-single-shopping-list',
  imports: [
    AnchorUISref,
    FILTERS,
    IconButton,
    ListItemRow,
    LoadFailed,
    NearRows,
    QvIcon,
    RowActionsSwipe,
    ToolBar,
    UISref,
  ],
  templateUrl: './single-shopping-list.html',
  styleUrl: './single-shopping-list.scss',
})
export class SingleShoppingListCtrl {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly destroyRef = inject(DestroyRef);
  private readonly leave = createScreenReplacer('^');
  private readonly linesImport = inject(LinesImport);
  private readonly lists = inject(ShoppingList);
  private readonly state = inject(StateService);

  private readonly listId: number = this.state.params['listId'];
  /** The items with changes that the back end hasn't saved yet, and the latest request for each. */
  private readonly saves = new Map<ListItem, Promise<unknown>>();
  protected shoppingListName = '';
  protected allItems?: ListItem[];
  private readonly ticks = restoreAndKeepChoice(`list ${this.listId}`, () => this.changedTicks);
  /** How many of the list's products are no longer sold. The shopper has already been told of these. */
  private gone = 0;
  private renewing?: Promise<void>;
  /** How often the shopper has changed or removed an item on this screen. Comments don't count. */
  private timesChanged = 0;
  protected groups: Group[] = [];
  protected total = { quantity: 0, price: 0, lines: 0 };
  private readonly rows = viewChildren<NearRows<ListItem>>(NearRows);
  protected isBusy = false;
  /**
   * Whether the back end's list was empty when it was last loaded. Even if it wasn't, the screen may show no items,
   * because it leaves out products that are no longer sold.
   */
  private isEmpty = false;
  protected readonly filters: SideFilter[] = [];
  protected readonly sorters = [
    { name: 'price', title: 'Price' },
    { name: 'name', title: 'Name' },
  ];
  protected orderProductsBy: Sorter = {};
  protected readonly propertyOf = chosenPropertyText;

  constructor() {
    const sendAll = () => this.sendAllUnsaved();
    addEventListener('pagehide', sendAll);
    this.destroyRef.onDestroy(() => removeEventListener('pagehide', sendAll));
    refreshWhenOld(() => (this.renewing = this.refreshUnlessChanging()));
    void this.load();
  }

  /**
   * Whether the list is sorted by category, like the cart. If so, its items have no tick boxes, and "import to cart"
   * adds all that are in stock.
   */
  protected get sortByMainCategories(): boolean {
    return !!this.config.retailer?.settings.sortCartByCategories;
  }

  protected readonly load = task(async () => {
    const list = await this.lists.getList(this.listId, { ownLoading: true }).catch(this.leave);
    if (list) this.showList(list);
  });

  /**
   * Loads the list again, because another device may have changed it. Rejects if the shopper is changing the list here,
   * because the response would overwrite their changes. Also rejects while the list is being added to the cart.
   */
  private async refreshUnlessChanging(): Promise<void> {
    const { timesChanged } = this;
    const isChanging = () => !!this.saves.size || !this.allItems || this.allItems.some(({ isRemoving }) => isRemoving);
    if (this.isBusy || isChanging()) throw undefined;
    const list = await this.lists.getList(this.listId, { fireAndForgot: true }).catch(this.leave);
    if (isChanging() || timesChanged !== this.timesChanged) throw undefined;
    if (list) this.showList(list);
  }

  private showList(list: ServerList): void {
    // Updates existing items instead of replacing them, because the shopper may be using their rows.
    const before = new Map(this.allItems?.map(item => [keyByLine(item), item]));
    const known = toListItems(list.items).map(item =>
      Object.assign(before.get(keyByLine(item)) ?? item, { comments: undefined, ...item }),
    );
    for (const item of known) {
      if (!before.size) item.isChoosing = this.ticks[keyByLine(item)];
      if (!isUnitsWeighable(item.product) || item.isCase) continue;
      // The list doesn't say whether a quantity is a weight or a number of pieces. With decimals, it must be a weight.
      item.soldBy = item.product.soldBy = item.quantity % 1 ? 'Weight' : soldByInLists(item.product);
    }
    markStock(known);
    this.shoppingListName = list.name;
    this.allItems = known;
    this.isEmpty = !list.items.length;
    this.groupAndAddUp();
    void this.cart.setCartLineReplacements(known);
    const gone = list.items.length - known.length;
    if (gone > this.gone && !this.destroyRef.destroyed)
      void this.design.alert(`${gone} ${translate('Products are no longer available', gone)}`);
    this.gone = gone;
  }

  /** Groups and sorts the items, and calculates the totals. */
  protected groupAndAddUp(): void {
    const items = this.allItems!;
    this.groups = this.sortByMainCategories ? this.groupByMainCategory(items) : groupByCategory(items);
    if (!this.sortByMainCategories) for (const group of this.groups) this.sort(group.items);
    this.updateTotals();
  }

  private groupByMainCategory(items: ListItem[]): Group[] {
    const groups = this.cart.sortByTree(this.cart.sortCartByCategories(items, [], true));
    return groups.map((items, at) => ({ id: at, names: items[0].mainCategoryNames, items }));
  }

  private updateTotals(): void {
    const items = this.allItems!;
    const inStock = items.filter(item => !isProductOutOfStock(item));
    const sum = (all: ListItem[], value: (item: ListItem) => number) => all.reduce((sum, item) => sum + value(item), 0);
    this.total = {
      quantity: sum(items, ({ quantity }) => quantity),
      price: sum(inStock, ({ quantity, product }) => quantity * (product.branch?.regularPrice || 0)),
      lines: inStock.length,
    };
  }

  protected get countInCart(): number {
    return this.allItems!.filter(item => lineInCart(this.cart, item)).length;
  }

  private sort(items: ListItem[]): void {
    const { name: field, isDesc } = this.orderProductsBy;
    if (!field) return;
    const compare = (a: ListItem, b: ListItem) =>
      field === 'price'
        ? regularPrice(a.product, a.isCase) - regularPrice(b.product, b.isCase)
        : name(a.product.names, 'long').localeCompare(name(b.product.names, 'long'), this.config.language.culture);
    items.sort((a, b) => (isDesc ? compare(b, a) : compare(a, b)));
  }

  /**
   * Whether the item is ticked. Until the shopper changes the tick, an item is ticked unless it is already in the cart.
   */
  protected isChoosing(item: ListItem): boolean {
    return item.isChoosing ?? !lineInCart(this.cart, item);
  }

  /** The ticks that the shopper has changed, by the keys of the items. */
  private get changedTicks(): Record<string, boolean | undefined> {
    return this.allItems
      ? Object.fromEntries(this.allItems.map(item => [keyByLine(item), item.isChoosing]))
      : this.ticks;
  }

  protected toggleTick(item: ListItem): void {
    item.isChoosing = !this.isChoosing(item);
  }

  protected changeQuantity(item: ListItem, direction: Direction): void {
    // The first tap on "-" removes an item that is out of stock. Its quantity stays, because it is shown again if the
    // removal fails.
    if (direction < 0 && isProductOutOfStock(item)) return void this.removeItem(item);
    item.quantity = quantityAfterTap(item, direction);
    this.quantityChanged(item);
  }

  /** Saves the item, or removes it if its quantity is 0. */
  protected quantityChanged(item: ListItem): void {
    if (item.quantity) this.save(item);
    else void this.removeItem(item);
  }

  /** Saves the item. Sends its changes one after another, so that the back end keeps the last one. */
  protected save(item: ListItem): void {
    this.timesChanged++;
    this.updateTotals();
    if (!this.saves.has(item)) void this.sendUntilSaved(item);
  }

  private async sendUntilSaved(item: ListItem): Promise<void> {
    const valuesToSend = () => `${item.quantity} ${item.productPropertyValueId}`;
    let pause = SEND_AGAIN_AFTER;
    for (let sent; sent !== valuesToSend() && !item.isRemoving;) {
      sent = valuesToSend();
      try {
        const request = this.lists.saveItemInBackground(this.listId, item);
        this.saves.set(item, request);
        await request;
      } catch (failure) {
        if (isNotFound(failure)) await this.load();
        // Retries after an outage, but only while the screen is open. If the shopper opens the list again, they see the
        // data of the back end.
        if (!isOutage(failure) || this.destroyRef.destroyed) continue;
        sent = undefined;
        await wait(pause);
        pause = Math.min(pause * 2, LONGEST_PAUSE);
      }
    }
    this.saves.delete(item);
  }

  /** Sends all unsaved changes at once, because the page is being closed. */
  private sendAllUnsaved(): void {
    for (const item of this.saves.keys()) {
      if (!item.isRemoving) quietly(this.lists.saveItemInBackground(this.listId, item));
    }
  }

  protected async removeItem(item: ListItem): Promise<void> {
    if (item.isRemoving) return;
    this.timesChanged++;
    item.isRemoving = true;
    const quantity = item.quantity || quantityInterval(item, item.soldBy);
    try {
      // Waits for a change of the item that is still being sent, because it could add the item again. A change that
      // waits for a retry isn't sent any more.
      await quietly(this.saves.get(item));
      await this.lists.removeItem(this.listId, item);
    } catch (failure) {
      // Shows the item again, because it is probably still on the list. Saves it, because its latest quantity may not
      // have been sent. If the whole list is gone, `load` leaves the screen.
      item.isRemoving = false;
      item.quantity = quantity;
      return isNotFound(failure) ? this.load() : this.save(item);
    }
    prepareRemoval();
    this.allItems = this.allItems!.filter(each => each !== item);
    if (!this.allItems.length) return this.deleteIfStillEmpty();
    this.groupAndAddUp();
  }

  /**
   * Deletes the list after its last item was removed, unless the back end still has other items. These may come from
   * another device, or be products that are no longer sold.
   */
  private async deleteIfStillEmpty(): Promise<void> {
    this.isEmpty = false;
    await this.load();
    if (this.isEmpty && !this.destroyRef.destroyed) await this.deleteShopList();
    else this.groupAndAddUp();
  }

  protected async deleteShopList(): Promise<void> {
    // The items are being added to the cart, or the list is already being deleted. So doesn't delete the list, and only
    // removes the row of an item that was just removed.
    if (this.isBusy) return this.groupAndAddUp();
    this.isBusy = true;
    const deleted = this.lists.request('DELETE', undefined, this.listId);
    // Also leaves the screen if the list was already deleted elsewhere. After any other failure, the list stays. The
    // request has already shown an alert.
    await deleted.then(() => this.leave(), this.leave).catch(() => this.groupAndAddUp());
    this.isBusy = false;
  }

  protected async importShoppingListToCart(): Promise<void> {
    if (this.isBusy) return;
    this.isBusy = true;
    // Waits for changes from other devices that are being loaded, so that the cart gets the current list.
    await Promise.race([quietly(this.renewing), wait(PATIENCE)]);
    await this.addToCart().finally(() => (this.isBusy = false));
  }

  private async addToCart(): Promise<void> {
    const items = this.groups.flatMap(({ items }) => items).filter(({ isRemoving }) => !isRemoving);
    const nameOf = ({ names }: Product) => names?.[ENGLISH]?.short || name(names, 'short');
    const wanted = items.filter(
      item => item.quantity && !isProductOutOfStock(item) && (this.sortByMainCategories || this.isChoosing(item)),
    );
    if (!wanted.length) return this.design.alert('No products were selected');
    if (!(await ensurePropertiesChosen(wanted, nameOf, this.design, this.rows()))) return;
    const isAdded = await this.linesImport
      .addWithinLimits(wanted.map(toCartLine), SOURCES.SHOP_LIST)
      .catch(() => false);
    if (isAdded) for (const item of wanted) item.isChoosing = undefined;
  }

  protected async comment(line: ListItem, targetEvent: Event): Promise<void> {
    const load = () => import('../../../cart/dialogs/cart-line-comment').then(m => m.CartLineComment);
    const { comments: before, product } = line;
    for (let typed = before; ;) {
      try {
        const inputs = { line: { product, comments: typed } };
        typed = await this.design.dialog<unknown, string>({ load, inputs, targetEvent, focusOnOpen: false });
      } catch {
        return;
      }
      line.comments = typed;
      try {
        return void (await this.lists.patchShopListItems(this.listId, [line]));
      } catch (failure) {
        line.comments = before;
        if (isNotFound(failure)) return this.load();
        // The comment wasn't saved. The loop opens the dialog again, with the text that the shopper has typed.
      }
    }
  }
}

/**
 * Groups the items by category, at most down to the third level of the category tree. Sorts the groups by the ids of
 * the categories.
 */
function groupByCategory(items: ListItem[]): Group[] {
  const groups = new Map<number, Group>();
  for (const item of items) {
    const [path = []] = item.product.family?.categoriesPaths ?? [];
    const { id = 0, names } = path[2] ?? path.at(-1) ?? {};
    const group = groups.get(id) ?? { id, names, items: [] };
    groups.set(id, group);
    group.items.push(item);
  }
  return [...groups.values()].sort((a, b) => Number(a.id) - Number(b.id));
}
