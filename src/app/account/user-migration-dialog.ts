import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { openUnbuilt } from '../frame/unbuilt/unbuilt';

/** Offers to take over an account of the retailer's former shop. */
@Injectable({ providedIn: 'root' })
export class UserMigrationDialog {
  private readonly design = inject(MDesign);
  private readonly urlDialogs = inject(QvDialogUrlManager);

  /** In place of the dialog that is open by the address, if any. */
  async goToUserMigrationDialog(email?: string): Promise<unknown> {
    await this.urlDialogs.backClose();
    return this.show(email);
  }

  show(email?: string): Promise<unknown> {
    return openUnbuilt(this.design, 'Account migration', email);
  }
}
