import { Component, OnInit, inject, input } from '@angular/core';
import type { ShopList } from '../shopping-list';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../../frame/filters/translate';
import { task } from '../../../frame/task';
import { FORM } from '../../../frame/widgets/checked';
import { isListNamed } from '../list-name';

/** Asks for the list, a new one or one that there is, into which a product or those of an order go. */
@Component({
  selector: 'qv-import-to-shopping-list-dialog',
  imports: [FORM, QvDialog, TranslatePipe],
  templateUrl: './import-to-shopping-list-dialog.html',
})
export class ImportToShoppingListDialog implements OnInit {
  private readonly dialog = inject(OpenDialog);
  readonly shoppingLists = input<ShopList[]>([]);
  /** Begins with the lists that there are. */
  readonly isExistingFirst = input(false);
  /** The lists that hold it already. */
  readonly savedIn = input<string>();
  /** Makes a list and answers its id. */
  readonly create = input.required<(name: string) => Promise<number>>();
  readonly add = input.required<(listId: number) => Promise<unknown>>();
  protected isCreateNewList = true;
  protected newListName = '';
  protected chosenList?: number;
  protected readonly isNamed = isListNamed;
  /** What was made before the products couldn't be added isn't made again. */
  private made?: { name: string; id: number };

  ngOnInit(): void {
    if (this.isExistingFirst() && this.shoppingLists().length) this.toggleAddToExistingList();
  }

  protected toggleAddToExistingList(): void {
    this.isCreateNewList = !this.isCreateNewList;
    this.chosenList ??= this.shoppingLists()[0]?.id;
  }

  protected readonly save = task(async () => {
    await this.add()(this.isCreateNewList ? await this.newList() : this.chosenList!);
    this.dialog.hide(true);
  });

  private async newList(): Promise<number> {
    const name = this.newListName.trim();
    if (this.made?.name !== name) this.made = { name, id: await this.create()(name) };
    return this.made.id;
  }
}
