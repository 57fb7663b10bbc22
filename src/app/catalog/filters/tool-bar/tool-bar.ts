import { Component, DestroyRef, ElementRef, inject, input, model, output, viewChild } from '@angular/core';
import { MDesign } from '../../../frame/dialogs/m-design';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import { prepareRemoval } from '../../../frame/widgets/move-up';
import type { Sorter } from '../filters-manager';
import { PermanentFilters } from '../../../product/permanent-filters';
import type { FilterItem, SideFilter } from '../side-filter';
import type { FilterPanel } from './filter-panel/filter-panel';

/** A field that a list can be sorted by, in ascending or descending order. */
export interface SorterItem {
  name: string;
  title: string;
}

const REPORT_MS = 100;
const NONE: readonly SideFilter[] = [];

/**
 * The top of a list's screen: its title, a picture, and buttons to filter and sort the list.
 *
 *     <tool-bar [filters]="filters" (filtersChange)="reload()"><h1>Fruit</h1></tool-bar>
 */
@Component({
  selector: 'tool-bar',
  imports: [FILTERS, QvIcon],
  templateUrl: './tool-bar.html',
  styleUrl: './tool-bar.scss',
  host: { '[class.with-tools]': 'filters() !== none' },
})
export class ToolBar {
  private readonly mDesign = inject(MDesign);
  private readonly permanent = inject(PermanentFilters);

  readonly backgroundImage = input<string>();
  /**
   * If this is set, even to an empty array, the row of buttons is shown. This reserves its place until filters are
   * loaded.
   */
  readonly filters = input(NONE, { transform: (filters: readonly SideFilter[] | undefined) => filters ?? NONE });
  /** Emitted 100 ms after the last change, so that several quick taps reload the list only once. */
  readonly filtersChange = output();
  readonly sorterItems = input<readonly SorterItem[]>([]);
  readonly sortBy = model<Sorter>({});
  /** The initial text of the search within the list. Only screens that set this input offer that search. */
  readonly searchText = input<string>();
  readonly searchProducts = output<string>();
  /** The number of entries of the filtered list. Undefined until it is known. */
  readonly total = input<number>();

  protected readonly none = NONE;
  protected readonly prepareRemoval = prepareRemoval;
  private readonly head = viewChild.required<ElementRef<Element>>('head');
  /** Whether the picture behind the title is at least twice as wide as high. */
  protected isPoster = false;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.timer));
  }

  get selectedFiltersLength(): number {
    return this.filters().reduce((sum, { selected }) => sum + selected.length, 0);
  }

  /** The field that the shopper has chosen to sort by. */
  protected get sorter(): SorterItem | undefined {
    return this.sorterItems().find(({ name }) => name === this.sortBy().name);
  }

  /** The selected values of all filters, except those whose names aren't loaded yet. */
  protected get selectedItems(): { filter: SideFilter; item: FilterItem }[] {
    return this.filters().flatMap(filter =>
      filter.selected.flatMap(id => {
        const item = filter.items.find(({ value }) => value === id);
        return item ? { filter, item } : [];
      }),
    );
  }

  /** How many filter values and sort fields there are to choose from. */
  protected get toolLength(): number {
    return this.filters().reduce((sum, { items }) => sum + items.length, this.sorterItems().length);
  }

  changeSorter({ name }: SorterItem, isDesc: boolean): void {
    const { name: current, isDesc: wasDesc } = this.sortBy();
    this.sortBy.set(name === current && isDesc === !!wasDesc ? {} : { name, isDesc });
  }

  changeFilter(filter: SideFilter, { value }: FilterItem): void {
    const isSelected = filter.selected.includes(value);
    filter.selected = isSelected ? filter.selected.filter(id => id !== value) : [...filter.selected, value];
    this.scheduleFiltersChange();
  }

  /** Clears the selection of these filters, or by default of all. Locked values stay selected. */
  clearFilters(filters = this.filters()): void {
    prepareRemoval();
    for (const filter of filters) filter.selected = filter.selected.filter(id => filter.isLocked?.(id));
    this.scheduleFiltersChange();
  }

  filtersWholeShop({ isPermanent }: SideFilter, { value }: FilterItem): boolean {
    return !!isPermanent && this.permanent.hasProductTagFilter(value);
  }

  /** If the shopper has scrolled past the beginning of the list, scrolls back to it. */
  scrollBackToList(): void {
    const main = document.getElementById('main');
    if (!main) return;
    const past = main.getBoundingClientRect().top - this.head().nativeElement.getBoundingClientRect().bottom;
    if (past > 0) main.scrollTop -= past;
  }

  protected open(): void {
    const load = () => import('./filter-panel/filter-panel').then(m => m.FilterPanel);
    quietly(this.mDesign.dialog<FilterPanel>({ load, inputs: { toolBar: this } }));
  }

  private scheduleFiltersChange(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.filtersChange.emit(), REPORT_MS);
  }
}
