import { DestroyRef, Injectable, inject } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { PermanentFiltersGroups } from './permanent-filters-groups';
import type { PermanentViewFiltersCtrl } from './permanent-view-filters/permanent-view-filters';

/** Opens the dialog in which the shopper chooses product tags that filter the whole shop. */
@Injectable({ providedIn: 'root' })
export class PermanentViewFiltersDialog {
  private readonly groups = inject(PermanentFiltersGroups);
  private readonly mDesign = inject(MDesign);
  private shown?: Promise<void>;
  /** The screen or dialog that has called `show` last. */
  private asking?: DestroyRef;

  /**
   * Opens the dialog, unless it is already open, and resolves after it has closed. First loads some of the tags that
   * the shopper can choose. The dialog doesn't open if this fails, or if the shopper leaves the calling screen or
   * dialog meanwhile.
   */
  show(asking: DestroyRef): Promise<void> {
    this.asking = asking;
    return (this.shown ??= this.open().finally(() => (this.shown = undefined)));
  }

  private async open(): Promise<void> {
    const load = () => import('./permanent-view-filters/permanent-view-filters').then(m => m.PermanentViewFiltersCtrl);
    try {
      const source = await this.groups.create();
      if (this.asking?.destroyed) return;
      await this.mDesign.dialog<PermanentViewFiltersCtrl>({ load, inputs: { source }, multiple: true });
    } catch {
      // The shopper has closed the dialog, or an alert has already reported the failure.
    }
  }
}
