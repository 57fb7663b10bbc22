import { Component, inject } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { quietly } from '../../frame/quietly';
import { Reload } from '../../frame/reload';

/**
 * A menu for developers on a phone, which has no console. Nothing in the app opens it: add a call of `MDesign.dialog`
 * to see it.
 */
@Component({
  selector: 'qv-dev-menu',
  imports: [QvDialog],
  template: `
    <qv-dialog heading="">
      <div class="rows">
        <button type="button" (click)="showErrorsList()">Errors List</button>
        <button type="button" (click)="reload.clearLocalStorage()">Clear Local Storage</button>
        <button type="button" (click)="reload.reload()">Reload APP</button>
      </div>
    </qv-dialog>
  `,
})
export class DevMenu {
  private readonly design = inject(MDesign);
  protected readonly reload = inject(Reload);

  protected showErrorsList(): void {
    const load = () => import('./errors-list').then(m => m.DevErrorsList);
    quietly(this.design.dialog({ load, multiple: true }));
  }
}
