import { Component, DestroyRef, effect, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { Config } from '../../../../frame/config/config';
import { OpenDialog } from '../../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../../../frame/filters/filters';
import { name } from '../../../../frame/filters/name';
import { QvIcon } from '../../../../frame/icons/icon';
import { setLiveAlert } from '../../../../frame/live-alert';
import { PermanentViewFiltersDialog } from '../../permanent-view-filters-dialog';
import type { FilterItem, SideFilter } from '../../side-filter';
import type { ToolBar } from '../tool-bar';

/** How many values of a group are visible while it is collapsed. */
const FEW = 3;

/** Dialog in which the shopper sorts and filters a list. Each tap changes the list at once. */
@Component({
  selector: 'qv-filter-panel',
  imports: [FILTERS, FormsModule, QvDialog, QvIcon],
  templateUrl: './filter-panel.html',
  styleUrl: './filter-panel.scss',
})
export class FilterPanel {
  private readonly config = inject(Config);
  protected readonly dialog = inject(OpenDialog);
  protected readonly destroyRef = inject(DestroyRef);
  protected readonly permanentDialog = inject(PermanentViewFiltersDialog);
  readonly toolBar = input.required<ToolBar>();
  protected readonly few = FEW;
  private readonly showAll = new Map<SideFilter, boolean>();
  protected searchText?: string;

  constructor() {
    let isOpen = false;
    effect(() => {
      const total = this.toolBar().total();
      if (isOpen && total !== undefined) setLiveAlert('Found X results for your search', total);
      isOpen = true;
    });
  }

  protected get filtersWithChoice(): SideFilter[] {
    return this.toolBar()
      .filters()
      .filter(({ items, notInclusive }) => items.length > (notInclusive ? 0 : 1));
  }

  /** Whether to offer a search within the list. This requires that a filter is selected. */
  protected get canSearch(): boolean {
    const { searchText, selectedFiltersLength } = this.toolBar();
    return (
      !!this.config.retailer?.searchAutocompleteIsActive && searchText() !== undefined && selectedFiltersLength > 0
    );
  }

  /** Whether all values of the group are visible. At first, a group without a selected value shows only three. */
  protected isExpanded(filter: SideFilter): boolean {
    if (!this.showAll.has(filter)) this.showAll.set(filter, filter.selected.length > 0);
    return this.showAll.get(filter)!;
  }

  protected toggleExpanded(filter: SideFilter): void {
    this.showAll.set(filter, !this.isExpanded(filter));
  }

  protected visibleItems(filter: SideFilter): FilterItem[] {
    const title = (item: FilterItem) => name(item.names, item.field);
    const { isInOrder, items } = filter;
    const ordered = isInOrder ? items : [...items].sort((a, b) => title(a).localeCompare(title(b)));
    return this.isExpanded(filter) ? ordered : ordered.slice(0, FEW);
  }
}
