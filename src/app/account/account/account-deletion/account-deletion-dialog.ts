import { Injectable, inject } from '@angular/core';
import { MDesign } from '../../../frame/dialogs/m-design';

/** Opens the dialog in which shoppers can request the deletion of their account. */
@Injectable({ providedIn: 'root' })
export class AccountDeletionDialogSrv {
  private readonly design = inject(MDesign);

  show(): Promise<void> {
    const load = () => import('./account-deletion').then(m => m.AccountDeletionCtrl);
    return this.design.dialog({ load, clickOutsideToClose: true, focusOnOpen: false });
  }
}
