import { Component, OnInit, inject, input } from '@angular/core';
import type { ShopList } from '../shopping-list';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../../frame/filters/translate';
import { task } from '../../../frame/task';
import { FORM } from '../../../frame/widgets/checked';
import { listNameCheck } from '../list-name';

/** Lets the shopper choose a list or create one, and adds a product or the products of an order to it. */
@Component({
  selector: 'qv-import-to-shopping-list-dialog',
  imports: [FORM, QvDialog, TranslatePipe],
  templateUrl: './import-to-shopping-list-dialog.html',
})
export class ImportToShoppingListDialog implements OnInit {
  private readonly dialog = inject(OpenDialog);
  readonly shoppingLists = input<ShopList[]>([]);
  /** Whether to offer the existing lists first, instead of a new one. */
  readonly isExistingFirst = input(false);
  /** Names of the lists that already contain the product. */
  readonly savedIn = input<string>();
  /** Creates a list and returns its id. */
  readonly create = input.required<(name: string) => Promise<number>>();
  readonly add = input.required<(listId: number) => Promise<unknown>>();
  protected isCreateNewList = true;
  protected newListName = '';
  protected chosenList?: number;
  protected readonly isNamed = listNameCheck;
  /** The list that was created last. If adding the products to it has failed, the next try uses it again. */
  private made?: { name: string; id: number };

  ngOnInit(): void {
    if (this.isExistingFirst() && this.shoppingLists().length) this.toggleAddToExistingList();
  }

  protected toggleAddToExistingList(): void {
    this.isCreateNewList = !this.isCreateNewList;
    this.chosenList ??= this.shoppingLists()[0]?.id;
  }

  protected readonly save = task(async () => {
    await this.add()(this.isCreateNewList ? await this.createListOnce() : this.chosenList!);
    this.dialog.hide(true);
  });

  private async createListOnce(): Promise<number> {
    const name = this.newListName.trim();
    if (this.made?.name !== name) this.made = { name, id: await this.create()(name) };
    return this.made.id;
  }
}
