import { DestroyRef, Injectable, inject } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { PermanentFiltersGroups } from './permanent-filters-groups';
import type { PermanentViewFiltersCtrl } from './permanent-view-filters/permanent-view-filters';

/** Lets the shopper choose by which product tags the whole shop is filtered. */
@Injectable({ providedIn: 'root' })
export class PermanentViewFiltersDialog {
  private readonly groups = inject(PermanentFiltersGroups);
  private readonly mDesign = inject(MDesign);
  private shown?: Promise<void>;
  /** The screen or dialog that has asked for it last. */
  private asking?: DestroyRef;

  /**
   * Settles when it has closed. It doesn't open when there is nothing to choose from, nor twice for a double tap, nor
   * for who has gone elsewhere meanwhile.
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
      // Closed, or a failure that the shopper has been told.
    }
  }
}
