import { Injectable, inject } from '@angular/core';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';

/** Opens the dialog with a special's details. */
@Injectable({ providedIn: 'root' })
export class SpecialDetailsDialog {
  private readonly urlDialogs = inject(QvDialogUrlManager);

  /** `showFrom` says which products to list: "purchases" for those to buy, or "gifts". */
  show(special: number, showFrom?: string): Promise<unknown> {
    return this.urlDialogs.setDialogParams({ special, showFrom });
  }
}
