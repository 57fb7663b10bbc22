import { Injectable, inject } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { PermanentFiltersGroups } from './permanent-filters-groups';
import type { PermanentViewFiltersCtrl } from './permanent-view-filters/permanent-view-filters';

/** Lets the shopper choose by which product tags the whole shop is filtered. */
@Injectable({ providedIn: 'root' })
export class PermanentViewFiltersDialog {
  private readonly groups = inject(PermanentFiltersGroups);
  private readonly mDesign = inject(MDesign);
  private shown?: Promise<void>;

  /** Settles when it has closed. It doesn't open when there is nothing to choose from, nor twice for a double tap. */
  show(): Promise<void> {
    return (this.shown ??= this.open().finally(() => (this.shown = undefined)));
  }

  private async open(): Promise<void> {
    const load = () => import('./permanent-view-filters/permanent-view-filters').then(m => m.PermanentViewFiltersCtrl);
    try {
      const source = await this.groups.create();
      await this.mDesign.dialog<PermanentViewFiltersCtrl>({ load, inputs: { source }, multiple: true });
    } catch {
      // Closed, or a failure that the shopper has been told.
    }
  }
}
