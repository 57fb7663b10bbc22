import { Injectable, inject } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';
import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import { quietly } from '../../frame/quietly';

/**
 * What the device stores about the dialog that offers to take over a former account: when it was first closed, or that
 * it was closed twice. After that, it no longer opens by itself.
 */
export interface Migration {
  initialTime?: string | number;
  hide?: boolean;
}

/** Offers shoppers to take over their account from the retailer's former shop. */
@Injectable({ providedIn: 'root' })
export class UserMigrationDialog {
  private readonly design = inject(MDesign);
  private readonly urlDialogs = inject(QvDialogUrlManager);

  /** Opens the dialog. If the URL has opened another one, such as the login, closes that first. */
  async goToUserMigrationDialog(email?: string): Promise<void> {
    await this.urlDialogs.backClose();
    return this.show(email);
  }

  /**
   * Opens the dialog. `email` is the e-mail address of a former account, if the shopper has tried to log in or register
   * with it.
   */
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
