import { Component, ElementRef, OnInit, inject } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { AnchorUISref, UISref } from '@uirouter/angular';
import { Cart } from '../../../cart/cart';
import { readCartAgain } from '../../../cart/sync/settled';
import { outageText } from '../../../frame/api/outage';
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
import { refreshWhenOld } from '../../../frame/when-back';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { RowActionsSwipe } from '../../../frame/widgets/row-actions-swipe/row-actions-swipe';
import { ToolBar } from '../../filters/tool-bar/tool-bar';
import { ShopList, ShoppingList } from '../shopping-list';

/** A list whose name the shopper may be changing. */
type Entry = ShopList & {
  isEditing?: boolean;
  isRemoving?: boolean;
  newName?: string;
  /** The request that renames the list. Resolves with the name that the back end then has. */
  renaming?: Promise<string>;
};

/** The screen with the shopper's lists. A swipe on a list uncovers the buttons that rename and delete it. */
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
    refreshWhenOld(() => this.loadLists({ fireAndForgot: true }));
  }

  ngOnInit(): void {
    void this.load();
  }

  protected readonly load = task(() => this.loadLists({ ownLoading: !this.myShoppingLists }));

  private async loadLists(options: ApiOptions): Promise<void> {
    const asked = (this.latest = this.lists.getLists(options));
    const { shopLists } = await asked;
    // The configuration decides whether a link stands above the lists. Waits for it, because a link that appears later
    // would move the lists while the shopper taps.
    await this.config.waitForInit();
    if (asked !== this.latest) return;
    this.latest = undefined;
    // Keeps the existing entries, because the shopper may be renaming or deleting one of them.
    const known = new Map(this.myShoppingLists?.map(list => [list.id, list]));
    this.myShoppingLists = shopLists.map(list => {
      const entry = known.get(list.id);
      // Leaves an entry alone while its name is being edited or saved. If the name changed below the open text field,
      // closing that field would save the old name again.
      return entry?.isEditing || entry?.renaming ? entry : Object.assign(entry ?? list, list);
    });
  }

  protected async createNewList(): Promise<void> {
    const load = () => import('../new-shopping-list-dialog').then(m => m.NewShoppingListDialog);
    const createAndReload = async (name: string, isAdd: boolean) => {
      if (isAdd) await this.refreshCartOrAlert();
      await this.lists.create(name, isAdd && !!this.cart.total.lines);
      // Loads the lists here, because the code below isn't reached if the shopper has closed the dialog meanwhile.
      void this.load();
    };
    try {
      await this.design.dialog({ load, inputs: { create: createAndReload }, multiple: true });
    } catch {
      return;
    }
    await this.design.alert('New shopping list was created');
  }

  /**
   * Loads the cart again, because it may not be loaded yet, or another device may have changed it. Shows an alert and
   * rejects if this fails.
   */
  private async refreshCartOrAlert(): Promise<void> {
    if (await readCartAgain(this.cart, this.events)) return;
    void this.design.alert(outageText());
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
    // Waits until the field is drawn.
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
    // Sends the requests one after another, so that the last name is the one that the back end keeps.
    const renaming = earlier.then(async before =>
      (await succeeds(this.lists.request('PUT', name, list.id))) ? name : before,
    );
    list.renaming = renaming;
    const held = await renaming;
    if (renaming !== list.renaming) return;
    list.renaming = undefined;
    list.name = held;
    // The request has failed. Opens the field with the typed name again, so that the shopper can retry.
    if (held !== name) list.isEditing = true;
    // If the lists are being loaded, the response may still contain the old name, so they are loaded again.
    else if (this.latest) void this.load();
  }
}
