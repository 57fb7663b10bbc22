import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { task } from '../../frame/task';
import { FORM } from '../../frame/widgets/checked';
import { listNameCheck } from './list-name';

/**
 * Asks for the name of a new list, and whether to add the products of the cart to it. Closes when the list is created.
 */
@Component({
  selector: 'qv-new-shopping-list-dialog',
  imports: [FORM, QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Create new shopping list' | translate">
      <form id="new-shopping-list" novalidate (send)="save()">
        <label class="field" id="new-list-name">
          <span>{{ 'Shopping list name' | translate }}</span>
          <input
            #field="checked"
            cdkFocusInitial
            id="add-new-list-name"
            name="newListName"
            autocomplete="off"
            enterkeyhint="done"
            [check]="isNamed"
            [(ngModel)]="newListName"
          />
          <small [problemOf]="field"></small>
        </label>
        <label class="check">
          <input type="checkbox" name="isAdd" [(ngModel)]="isAdd" />
          {{ 'add cart products' | translate }}
        </label>
      </form>
      <button class="button" form="new-shopping-list" actions [attr.aria-busy]="save.isRunning">
        {{ 'Create' | translate }}
      </button>
    </qv-dialog>
  `,
})
export class NewShoppingListDialog {
  private readonly dialog = inject(OpenDialog);
  readonly create = input.required<(name: string, isAdd: boolean) => Promise<unknown>>();
  protected newListName = '';
  protected isAdd = true;
  protected readonly isNamed = listNameCheck;

  protected readonly save = task(async () => {
    await this.create()(this.newListName.trim(), this.isAdd);
    this.dialog.hide(true);
  });
}
