import { Component, DestroyRef, ElementRef, inject, input, model, output, viewChild } from '@angular/core';
import { MDesign } from '../../../frame/dialogs/m-design';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import type { Sorter } from '../filters-manager';
import { PermanentFilters } from '../../../product/permanent-filters';
import type { FilterItem, SideFilter } from '../side-filter';
import type { FilterPanel } from './filter-panel/filter-panel';

/** A field by which a list can be sorted, up or down. */
export interface SorterItem {
  name: string;
  title: string;
}

const REPORT_MS = 100;
const NONE: readonly SideFilter[] = [];

/**
 * The head of a list's screen: its title, a picture, and what narrows and sorts the list.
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
  /** A screen that gives any list, even an empty one, has room for the tools from the first paint on. */
  readonly filters = input(NONE, { transform: (filters: readonly SideFilter[] | undefined) => filters ?? NONE });
  /** Changes made within 100 ms of each other are one. */
  readonly filtersChange = output();
  readonly sorterItems = input<readonly SorterItem[]>([]);
  readonly sortBy = model<Sorter>({});
  /** A search within the list, which the panel offers to a screen that asks for it; it starts with this text. */
  readonly searchText = input<string>();
  readonly searchProducts = output<string>();
  /** How much the list holds as it is narrowed now, once that is known. */
  readonly total = input<number>();

  protected readonly none = NONE;
  private readonly head = viewChild.required<ElementRef<Element>>('head');
  /** The picture is much wider than high. */
  protected isPoster = false;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.timer));
  }

  get selectedFiltersLength(): number {
    return this.filters().reduce((sum, { selected }) => sum + selected.length, 0);
  }

  /** The chosen one. */
  protected get sorter(): SorterItem | undefined {
    return this.sorterItems().find(({ name }) => name === this.sortBy().name);
  }

  /** The selected values, as far as their names are known. */
  protected get chips(): { filter: SideFilter; item: FilterItem }[] {
    return this.filters().flatMap(filter =>
      filter.selected.flatMap(id => {
        const item = filter.items.find(({ value }) => value === id);
        return item ? { filter, item } : [];
      }),
    );
  }

  /** How much there is to choose from. */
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
    this.report();
  }

  /** All of them when none is named. What is locked stays. */
  clearFilters(filters = this.filters()): void {
    for (const filter of filters) filter.selected = filter.selected.filter(id => filter.isLocked?.(id));
    this.report();
  }

  /** Whether the whole shop is filtered by it. */
  isPinned({ isPermanent }: SideFilter, { value }: FilterItem): boolean {
    return !!isPermanent && this.permanent.hasProductTagFilter(value);
  }

  /** Brings the list's beginning into sight again, right below the tools. */
  scrollToList(): void {
    const main = document.getElementById('main');
    if (!main) return;
    const past = main.getBoundingClientRect().top - this.head().nativeElement.getBoundingClientRect().bottom;
    if (past > 0) main.scrollTop -= past;
  }

  protected open(): void {
    const load = () => import('./filter-panel/filter-panel').then(m => m.FilterPanel);
    quietly(this.mDesign.dialog<FilterPanel>({ load, inputs: { toolBar: this } }));
  }

  private report(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.filtersChange.emit(), REPORT_MS);
  }
}
