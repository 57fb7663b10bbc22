import { Injectable, inject } from '@angular/core';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';

/** Opens a special's details. */
@Injectable({ providedIn: 'root' })
export class SpecialDetailsDialog {
  private readonly urlDialogs = inject(QvDialogUrlManager);

  /** `showFrom` is the place from which its products are listed. */
  show(special: number, showFrom?: string): Promise<unknown> {
    return this.urlDialogs.setDialogParams({ special, showFrom });
  }
}
