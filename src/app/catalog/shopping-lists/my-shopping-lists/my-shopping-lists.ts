import { Component, ElementRef, OnInit, inject } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { AnchorUISref, UISref } from '@uirouter/angular';
import { Cart } from '../../../cart/cart';
import { readAnew } from '../../../cart/sync/settled';
import { whatFailed } from '../../../frame/api/outage';
import type { ApiOptions } from '../../../frame/api/types';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { Events } from '../../../frame/events';
import { WrittenPipe } from '../../../frame/filters/dates';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { IMAGES_PATHS } from '../../../frame/images';
import { succeeds } from '../../../frame/succeeds';
import { task } from '../../../frame/task';
import { whenOld } from '../../../frame/when-back';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { RowActionsSwipe } from '../../../frame/widgets/row-actions-swipe/row-actions-swipe';
import { ToolBar } from '../../filters/tool-bar/tool-bar';
import { ShopList, ShoppingList } from '../shopping-list';

/** A list whose name the shopper may be changing. */
type Entry = ShopList & {
  isEditing?: boolean;
  isRemoving?: boolean;
  newName?: string;
  /** Answers the name that holds then. */
  renaming?: Promise<string>;
};

/** The shopper's lists. A swipe uncovers the ways to rename one and to delete it. */
@Component({
  selector: 'qv-my-shopping-lists',
  imports: [AnchorUISref, FILTERS, FormsModule, LoadFailed, QvIcon, RowActionsSwipe, ToolBar, UISref, WrittenPipe],
  templateUrl: './my-shopping-lists.html',
  styleUrl: './my-shopping-lists.scss',
  host: { id: 'shoppingListContainer' },
})
export class MyShoppingListsCtrl implements OnInit {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly lists = inject(ShoppingList);
  protected readonly config = inject(Config);
  protected readonly poster = IMAGES_PATHS.SHOPPING_LIST_POSTER;
  protected myShoppingLists?: Entry[];
  private latest?: Promise<unknown>;

  constructor() {
    whenOld(() => this.read({ fireAndForgot: true }));
  }

  ngOnInit(): void {
    void this.load();
  }

  protected readonly load = task(() => this.read({ ownLoading: !this.myShoppingLists }));

  private async read(options: ApiOptions): Promise<void> {
    const asked = (this.latest = this.lists.getLists(options));
    const { shopLists } = await asked;
    // It says what stands above them.
    await this.config.waitForInit();
    if (asked !== this.latest) return;
    // What the shopper is doing with a list goes on.
    const known = new Map(this.myShoppingLists?.map(list => [list.id, list]));
    this.myShoppingLists = shopLists.map(list => {
      const entry = known.get(list.id);
      // A name that the shopper looks at and leaves as it is isn't sent, whatever it is elsewhere by now.
      return entry?.isEditing || entry?.renaming ? entry : Object.assign(entry ?? list, list);
    });
  }

  protected async createNewList(): Promise<void> {
    const load = () => import('../new-shopping-list-dialog').then(m => m.NewShoppingListDialog);
    const create = async (name: string, isAdd: boolean) => {
      if (isAdd) await this.readCart();
      await this.lists.create(name, isAdd && !!this.cart.total.lines);
      // It is there also for who has closed the dialog meanwhile.
      void this.load();
    };
    try {
      await this.design.dialog({ load, inputs: { create }, multiple: true });
    } catch {
      return;
    }
    await this.design.alert('New shopping list was created');
  }

  /** It may still be on its way, and seem empty, or another device may have changed it. */
  private async readCart(): Promise<void> {
    if (await readAnew(this.cart, this.events)) return;
    void this.design.alert(whatFailed());
    throw undefined;
  }

  protected async deleteShopList(list: Entry): Promise<void> {
    if (list.isRemoving) return;
    list.isRemoving = true;
    await this.lists.request('DELETE', undefined, list.id).catch(() => (list.isRemoving = false));
    await this.load();
  }

  protected editShopList(list: Entry): void {
    list.newName = list.name;
    list.isEditing = true;
    // The field is drawn first.
    setTimeout(() => this.element.querySelector<HTMLInputElement>('#list_new_name')?.select());
  }

  protected async saveNewName(list: Entry): Promise<void> {
    if (!list.isEditing) return;
    const name = list.newName?.trim();
    list.isEditing = false;
    if (!name) return this.design.alert('Invalid name');
    if (name === list.name) return;
    const earlier = list.renaming ?? Promise.resolve(list.name);
    list.name = name;
    // One after the other, so that the last one holds.
    const renaming = earlier.then(async before =>
      (await succeeds(this.lists.request('PUT', name, list.id))) ? name : before,
    );
    list.renaming = renaming;
    const held = await renaming;
    if (renaming !== list.renaming) return;
    list.renaming = undefined;
    list.name = held;
    // What was typed stays to be sent again.
    if (held !== name) list.isEditing = true;
    // What is being read may still have the old one.
    else if (this.load.isRunning) void this.load();
  }
}
