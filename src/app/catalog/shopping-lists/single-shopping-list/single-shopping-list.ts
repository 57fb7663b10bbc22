import { Component, DestroyRef, inject, viewChildren } from '@angular/core';
import { AnchorUISref, StateService, UISref } from '@uirouter/angular';
import { Cart } from '../../../cart/cart';
import { SOURCES } from '../../../cart/enums';
import { keyByLine, quantityInterval } from '../../../cart/line';
import { LinesImport } from '../../../cart/lines-import';
import { isGone, isOutage } from '../../../frame/api/outage';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { FILTERS } from '../../../frame/filters/filters';
import { name } from '../../../frame/filters/name';
import { translate } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import { givingWayTo } from '../../../frame/routing/giving-way';
import { task } from '../../../frame/task';
import { wait } from '../../../frame/wait';
import { whenOld } from '../../../frame/when-back';
import { IconButton } from '../../../frame/widgets/icon-button';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { moveUp } from '../../../frame/widgets/move-up';
import { NearRows } from '../../../frame/widgets/near-rows';
import { RowActionsSwipe } from '../../../frame/widgets/row-actions-swipe/row-actions-swipe';
import { regularPrice } from '../../../product/filters';
import type { PerLanguage, Product } from '../../../product/product';
import { isUnitsWeighable, listedAs } from '../../../product/sale-unit';
import { isProductOutOfStock, markStock } from '../../../cart/stock';
import type { Sorter } from '../../filters/filters-manager';
import type { SideFilter } from '../../filters/side-filter';
import { ToolBar } from '../../filters/tool-bar/tool-bar';
import { Direction, ListItem, haveProperties, lineInCart, listItems, propertyOf, stepped, toCartLine } from '../items';
import { keepChoice } from '../kept-choice';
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
/** Nobody waits longer for what may have changed elsewhere. */
const PATIENCE = 5000;

/** One of the shopper's lists: what is on it, how much of it, and the way into the cart for all of it. */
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
  private readonly leave = givingWayTo('^');
  private readonly linesImport = inject(LinesImport);
  private readonly lists = inject(ShoppingList);
  private readonly state = inject(StateService);

  private readonly listId: number = this.state.params['listId'];
  /** The latest request for each item whose changes the back end has yet to take. */
  private readonly saves = new Map<ListItem, Promise<unknown>>();
  protected shoppingListName = '';
  protected allItems?: ListItem[];
  private readonly ticks = keepChoice(`list ${this.listId}`, () => this.ticked);
  /** So many of its products aren't sold any more, as the shopper knows. */
  private gone = 0;
  private renewing?: Promise<void>;
  /** By the shopper, here. */
  private timesChanged = 0;
  protected groups: Group[] = [];
  protected total = { quantity: 0, price: 0, lines: 0 };
  private readonly rows = viewChildren<NearRows<ListItem>>(NearRows);
  protected isBusy = false;
  /** The back end has nothing on it either, not even what isn't sold here. */
  private isEmpty = false;
  protected readonly filters: SideFilter[] = [];
  protected readonly sorters = [
    { name: 'price', title: 'Price' },
    { name: 'name', title: 'Name' },
  ];
  protected orderProductsBy: Sorter = {};
  protected readonly propertyOf = propertyOf;

  constructor() {
    const sendAll = () => this.sendAll();
    addEventListener('pagehide', sendAll);
    this.destroyRef.onDestroy(() => removeEventListener('pagehide', sendAll));
    whenOld(() => (this.renewing = this.renew()));
    void this.load();
  }

  /** All that is in stock goes into the cart then, and there is nothing to tick. */
  protected get sortByMainCategories(): boolean {
    return !!this.config.retailer?.settings.sortCartByCategories;
  }

  protected readonly load = task(async () => {
    const list = await this.lists.getList(this.listId, { ownLoading: true }).catch(this.leave);
    if (list) this.take(list);
  });

  /** What another device has put on the list or taken off it. What the shopper is changing of it comes first. */
  private async renew(): Promise<void> {
    const { timesChanged } = this;
    const isChanging = () => !!this.saves.size || !this.allItems || this.allItems.some(({ isRemoving }) => isRemoving);
    if (this.isBusy || isChanging()) throw undefined;
    const list = await this.lists.getList(this.listId, { fireAndForgot: true }).catch(this.leave);
    if (isChanging() || timesChanged !== this.timesChanged) throw undefined;
    if (list) this.take(list);
  }

  private take(list: ServerList): void {
    // A row that stays is the same, whatever is being done with it.
    const before = new Map(this.allItems?.map(item => [keyByLine(item), item]));
    const known = listItems(list.items).map(item =>
      Object.assign(before.get(keyByLine(item)) ?? item, { comments: undefined, ...item }),
    );
    for (const item of known) {
      if (!before.size) item.isChoosing = this.ticks[keyByLine(item)];
      if (!isUnitsWeighable(item.product) || item.isCase) continue;
      // Pieces are whole: an older list may hold a weight all the same.
      item.soldBy = item.product.soldBy = item.quantity % 1 ? 'Weight' : listedAs(item.product);
    }
    markStock(known);
    this.shoppingListName = list.name;
    this.allItems = known;
    this.isEmpty = !list.items.length;
    this.arrange();
    void this.cart.setCartLineReplacements(known);
    const gone = list.items.length - known.length;
    if (gone > this.gone && !this.destroyRef.destroyed)
      void this.design.alert(`${gone} ${translate('Products are no longer available', gone)}`);
    this.gone = gone;
  }

  /** Puts the items into their groups, and adds them up. */
  protected arrange(): void {
    const items = this.allItems!;
    this.groups = this.sortByMainCategories ? this.byMainCategory(items) : byCategory(items);
    if (!this.sortByMainCategories) for (const group of this.groups) this.sort(group.items);
    this.addUp();
  }

  private byMainCategory(items: ListItem[]): Group[] {
    const groups = this.cart.sortByTree(this.cart.sortCartByCategories(items, [], true));
    return groups.map((items, at) => ({ id: at, names: items[0].mainCategoryNames, items }));
  }

  private addUp(): void {
    const items = this.allItems!;
    const inStock = items.filter(item => !isProductOutOfStock(item));
    const sum = (all: ListItem[], value: (item: ListItem) => number) => all.reduce((sum, item) => sum + value(item), 0);
    this.total = {
      quantity: sum(items, ({ quantity }) => quantity),
      price: sum(inStock, ({ quantity, product }) => quantity * (product.branch?.regularPrice || 0)),
      lines: inStock.length,
    };
  }

  /** Says that the list, or a part of it, needn't be added any more. */
  protected get linesInCart(): number {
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

  /** What is in the cart already is ticked only if the shopper wants more of it. */
  protected isChoosing(item: ListItem): boolean {
    return item.isChoosing ?? !lineInCart(this.cart, item);
  }

  /** As far as the shopper has said it. */
  private get ticked(): Record<string, boolean | undefined> {
    return this.allItems
      ? Object.fromEntries(this.allItems.map(item => [keyByLine(item), item.isChoosing]))
      : this.ticks;
  }

  protected choose(item: ListItem): void {
    item.isChoosing = !this.isChoosing(item);
  }

  protected step(item: ListItem, direction: Direction): void {
    // Should that fail, the list still says how much was wanted.
    if (direction < 0 && isProductOutOfStock(item)) return void this.removeItem(item);
    item.quantity = stepped(item, direction);
    this.quantityChanged(item);
  }

  /** What isn't wanted any more leaves the list. */
  protected quantityChanged(item: ListItem): void {
    if (item.quantity) this.save(item);
    else void this.removeItem(item);
  }

  /** The back end gets one change of an item after the other, so that the last one holds. */
  protected save(item: ListItem): void {
    this.timesChanged++;
    this.addUp();
    if (!this.saves.has(item)) void this.send(item);
  }

  private async send(item: ListItem): Promise<void> {
    const said = () => `${item.quantity} ${item.productPropertyValueId}`;
    let pause = SEND_AGAIN_AFTER;
    for (let sent; sent !== said() && !item.isRemoving;) {
      sent = said();
      try {
        const request = this.lists.changeItem(this.listId, item);
        this.saves.set(item, request);
        await request;
      } catch (failure) {
        if (isGone(failure)) await this.load();
        // The list shows what nobody else knows yet. Opened anew, it shows what the back end has.
        if (!isOutage(failure) || this.destroyRef.destroyed) continue;
        sent = undefined;
        await wait(pause);
        pause = Math.min(pause * 2, LONGEST_PAUSE);
      }
    }
    this.saves.delete(item);
  }

  /** The page goes, so that nothing can wait for its turn. */
  private sendAll(): void {
    for (const item of this.saves.keys()) {
      if (!item.isRemoving) quietly(this.lists.changeItem(this.listId, item));
    }
  }

  protected async removeItem(item: ListItem): Promise<void> {
    if (item.isRemoving) return;
    this.timesChanged++;
    item.isRemoving = true;
    const quantity = item.quantity || quantityInterval(item, item.soldBy);
    try {
      // A change that is under way mustn't bring it back; one that waits to be sent again needn't be waited for.
      await quietly(this.saves.get(item));
      await this.lists.removeItem(this.listId, item);
    } catch (failure) {
      // It is still on the list, if there is one.
      item.isRemoving = false;
      item.quantity = quantity;
      this.addUp();
      return isGone(failure) ? this.load() : undefined;
    }
    moveUp();
    this.allItems = this.allItems!.filter(each => each !== item);
    if (!this.allItems.length) return this.leaveEmpty();
    this.arrange();
  }

  /** A list ends with its last item, unless it holds more by now, or what isn't sold here. */
  private async leaveEmpty(): Promise<void> {
    this.isEmpty = false;
    await this.load();
    if (this.isEmpty && !this.destroyRef.destroyed) await this.deleteShopList();
    else this.arrange();
  }

  protected async deleteShopList(): Promise<void> {
    // Its last item may have gone: what stays is an empty list.
    if (this.isBusy) return this.arrange();
    this.isBusy = true;
    const deleted = this.lists.request('DELETE', undefined, this.listId);
    // Another tab may have deleted it. Else the list stays, as the shopper has been told.
    await deleted.then(() => this.leave(), this.leave).catch(() => this.arrange());
    this.isBusy = false;
  }

  protected async importShoppingListToCart(): Promise<void> {
    if (this.isBusy) return;
    this.isBusy = true;
    // Into the cart goes what the list holds now.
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
    if (!(await haveProperties(wanted, nameOf, this.design, this.rows()))) return;
    const isAdded = await this.linesImport.add(wanted.map(toCartLine), SOURCES.SHOP_LIST).catch(() => false);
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
        if (isGone(failure)) return this.load();
        // What was typed is there again.
      }
    }
  }
}

/** By the third level of the product's category, in the order of its id. */
function byCategory(items: ListItem[]): Group[] {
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
