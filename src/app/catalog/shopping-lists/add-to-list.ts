import { DestroyRef, Injectable, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { LoginDialog } from '../../account/login-dialog';
import { Session } from '../../account/session';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import type { NewLine } from '../../cart/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';
import { quietly } from '../../frame/quietly';
import { ShoppingList } from './shopping-list';

/** Adds a product to one of the shopper's lists, or to a new one. */
@Injectable({ providedIn: 'root' })
export class AddToList {
  private readonly dataLayer = inject(DataLayer);
  private readonly design = inject(MDesign);
  private readonly globals = inject(UIRouterGlobals);
  private readonly lists = inject(ShoppingList);
  private readonly loginDialog = inject(LoginDialog);
  private readonly session = inject(Session);
  private readonly urlDialogs = inject(QvDialogUrlManager);
  private isOpen = false;

  /**
   * Lets the shopper choose a list in a dialog, and adds the product to it. Does nothing if that dialog is already open
   * or about to open, or if `page` is closed before the lists are loaded.
   */
  async chooseListAndAdd(line: NewLine, page: DestroyRef): Promise<void> {
    if (this.isOpen) return;
    this.isOpen = true;
    const isNew = await this.addThroughDialog(line, page).finally(() => (this.isOpen = false));
    if (!isNew) return;
    this.dataLayer.push(EVENTS.ADD_TO_WISH_LIST, { wishListItem: line.product });
    await this.design.alert('Product added to shop list');
  }

  /**
   * Opens the dialog in which the shopper chooses a list, or asks a guest to log in. Returns whether the product was
   * added to a list that didn't contain it.
   */
  private async addThroughDialog(line: NewLine, page: DestroyRef): Promise<boolean | void> {
    if (!this.session.getUserLoginData()?.uid) return this.askToLogIn();
    const answer = await quietly(this.lists.getListsFor(line.product.productId!, line.isCase));
    if (!answer || page.destroyed) return;
    const { formattedNameList: savedIn, dontContainProductList: others = savedIn && [] } = answer;
    if (!others) return this.design.alert('Not found shop lists');
    let isNew = false;
    const inputs = {
      savedIn,
      isExistingFirst: true,
      shoppingLists: others.map(({ Id: id, Name: name }) => ({ id, name })),
      create: (name: string) => this.lists.create(name),
      add: async (listId: number) => (isNew = await this.lists.addProduct(listId, line)),
    };
    const load = () =>
      import('./import-to-shopping-list-dialog/import-to-shopping-list-dialog').then(m => m.ImportToShoppingListDialog);
    await quietly(this.design.dialog({ load, inputs, multiple: true }));
    return isNew;
  }

  private async askToLogIn(): Promise<void> {
    const question = { content: 'You must login first', ok: 'Connect', cancel: 'Cancel' };
    if (!(await this.design.confirm(question))) return;
    const retStateParams = JSON.stringify(this.globals.params);
    await this.urlDialogs.backClose();
    await this.loginDialog.goToLoginDialog({ retStateParams });
  }
}
