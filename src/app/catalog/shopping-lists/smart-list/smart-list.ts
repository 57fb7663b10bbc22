import { Component, DestroyRef, OnInit, inject, input, viewChildren } from '@angular/core';
import { AnchorUISref, StateService, UISref } from '@uirouter/angular';
import { Cart } from '../../../cart/cart';
import { SOURCES } from '../../../cart/enums';
import { LinesImport } from '../../../cart/lines-import';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { roundNumber } from '../../../frame/round-number';
import { task } from '../../../frame/task';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { NearRows } from '../../../frame/widgets/near-rows';
import { productName } from '../../../product/filters';
import { convertQuantity, isUnitsWeighable, isWeightQuantity, soldByInLists } from '../../../product/sale-unit';
import { isShowOutOfStock, markStock } from '../../../cart/stock';
import { ToolBar } from '../../filters/tool-bar/tool-bar';
import {
  Direction,
  ListItem,
  ServerListItem,
  ensurePropertiesChosen,
  lineInCart,
  toListItems,
  chosenPropertyText,
  quantityAfterTap,
  toCartLine,
} from '../items';
import { ListItemRow } from '../list-item/list-item';

/** The products that the back end suggests, or an error. */
export interface SmartList {
  items: ServerListItem[];
  /** Whether these are the shop's popular products, because this shopper hasn't bought enough yet. */
  isSitePopularProducts?: boolean;
  error?: string;
}

/** The screen with the products that the shopper usually buys. The ticked ones can be added to the cart together. */
@Component({
  selector: 'qv-smart-list',
  imports: [AnchorUISref, FILTERS, ListItemRow, LoadFailed, NearRows, QvIcon, ToolBar, UISref],
  templateUrl: './smart-list.html',
  styleUrl: './smart-list.scss',
})
export class SmartListCtrl implements OnInit {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly destroyRef = inject(DestroyRef);
  private readonly linesImport = inject(LinesImport);
  private readonly state = inject(StateService);

  readonly smartList = input.required<SmartList>();
  protected items: ListItem[] = [];
  /** The items, grouped by main category if the cart is sorted that way. Otherwise, all are in one group. */
  protected groups: ListItem[][] = [];
  protected isSorted = false;
  private readonly rows = viewChildren<NearRows<ListItem>>(NearRows);
  protected readonly propertyOf = chosenPropertyText;

  ngOnInit(): void {
    this.items = toListItems(this.smartList().items);
    for (const item of this.items) this.convertSuggestedWeight(item);
    markStock(this.items);
    this.isSorted = !!this.config.retailer?.settings.sortCartByCategories;
    this.groups = this.isSorted
      ? this.cart.sortByTree(this.cart.sortCartByCategories(this.items, [], true))
      : [this.items];
    void this.cart.setCartLineReplacements(this.items);
  }

  /**
   * Converts the suggested weight to pieces if the product is sold by the piece. Call this only once for each item,
   * because a second call would convert the quantity again.
   */
  private convertSuggestedWeight(item: ListItem): void {
    const { product } = item;
    item.soldBy = undefined;
    if (isUnitsWeighable(product)) {
      item.soldBy = lineInCart(this.cart, item)?.soldBy || soldByInLists(product);
      item.quantity = convertQuantity(item.soldBy, { ...item, soldBy: 'Weight' });
    }
    product.soldBy = item.soldBy;
    item.quantity = roundNumber(item.quantity);
  }

  protected reload(): void {
    void this.state.reload();
  }

  protected canChoose(item: ListItem): boolean {
    return !!item.quantity && !isShowOutOfStock(item) && !lineInCart(this.cart, item, true);
  }

  /** The ticked items that can still be added to the cart. */
  protected get selectedAvailable(): ListItem[] {
    return this.items.filter(item => item.isChoosing && this.canChoose(item));
  }

  protected get isAllSelected(): boolean {
    const able = this.items.filter(item => this.canChoose(item));
    return !!able.length && able.every(({ isChoosing }) => isChoosing);
  }

  protected toggleAll(): void {
    const isChoosing = !this.isAllSelected;
    for (const item of this.items) item.isChoosing = isChoosing && this.canChoose(item);
  }

  protected selectItem(item: ListItem): void {
    item.isChoosing = !item.isChoosing;
  }

  protected changeQuantity(item: ListItem, direction: Direction): void {
    if (direction > 0 && this.cart.checkHeavyLimitBeforeAddLine(item)) return;
    item.quantity = quantityAfterTap(item, direction, quantityStep(item));
  }

  protected readonly importSmartListToCart = task(async () => {
    const { selectedAvailable } = this;
    if (!selectedAvailable.length) return this.design.alert('No products were selected');
    if (!(await ensurePropertiesChosen(selectedAvailable, productName, this.design, this.rows()))) return;
    await this.linesImport.addAndOpenCart(selectedAvailable.map(toCartLine), SOURCES.SMART_LIST, this.destroyRef);
  });
}

/** Returns by how much one tap on "+" or "-" changes the quantity. */
function quantityStep({ product, isCase, soldBy }: ListItem): number {
  const byWeight = !isCase && (soldBy === 'Weight' || isWeightQuantity(product));
  return byWeight ? product.weight || product.unitResolution || 0.5 : 1;
}
