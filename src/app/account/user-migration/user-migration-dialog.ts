import { Injectable, inject } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';
import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import { quietly } from '../../frame/quietly';

/** What the device remembers of the offer: when it was first closed, or that it was closed again. */
export interface Migration {
  initialTime?: string | number;
  hide?: boolean;
}

/** Offers to take over an account of the retailer's former shop. */
@Injectable({ providedIn: 'root' })
export class UserMigrationDialog {
  private readonly design = inject(MDesign);
  private readonly urlDialogs = inject(QvDialogUrlManager);

  /** In place of the dialog that is open by the address, if any. */
  async goToUserMigrationDialog(email?: string): Promise<void> {
    await this.urlDialogs.backClose();
    return this.show(email);
  }

  /** With an e-mail address it is that of a login or registration which found the former account. */
  async show(email?: string): Promise<void> {
    const load = () => import('./user-migration').then(m => m.UserMigrationCtrl);
    const inputs = { openedFor: email };
    await quietly(this.design.dialog({ load, inputs, multiple: true, fullscreen: true, clickOutsideToClose: false }));
    const { hide, initialTime } = tryParseJson<Migration>(onDevice.getItem('migration'), {});
    const next: Migration = hide || initialTime ? { hide: true } : { initialTime: new Date().toISOString() };
    onDevice.setItem('migration', JSON.stringify(next));
  }

  hide(): void {
    this.design.hide();
  }
}
