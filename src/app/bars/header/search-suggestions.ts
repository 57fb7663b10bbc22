import { Component, OnInit, inject, input, model, output, viewChild } from '@angular/core';
import { CurrentCategory } from '../../catalog/categories/current-category';
import type { Category } from '../../catalog/categories/category';
import { Api } from '../../frame/api/api';
import { name } from '../../frame/filters/name';
import { translate } from '../../frame/filters/translate';
import { retailerNameReplacement } from '../../frame/filters/words';
import { AutocompleteChoice, QvAutocomplete } from '../../frame/widgets/autocomplete/autocomplete';

/** What a search is limited to. "all" means no limit. */
export type SearchFilter = 'all' | 'specials' | Category;

/**
 * The suggestions below the search input: product names, and rows that search for the typed text in all departments, in
 * the current one or in the specials.
 */
@Component({
  selector: 'search-suggestions',
  imports: [QvAutocomplete],
  template: `
    <qv-autocomplete
      mobile
      hideIfEmpty
      [(qvModel)]="query"
      [qvGetOptions]="getAutoCompleteOptions"
      [qvFilters]="filters"
      [qvFiltersTemplate]="scope"
      (qvChoose)="choose.emit($event)"
    />
    <ng-template #scope let-row>
      <span>
        <b>{{ row.value }}</b>
        {{ filterText(row.filter) }}
      </span>
    </ng-template>
  `,
})
export class SearchSuggestions implements OnInit {
  private readonly api = inject(Api);
  private readonly current = inject(CurrentCategory);
  private readonly list = viewChild.required<QvAutocomplete<string, SearchFilter>>(QvAutocomplete);

  readonly field = input.required<HTMLInputElement>();
  readonly query = model.required<string>();
  readonly choose = output<AutocompleteChoice<string, SearchFilter> | undefined>();

  ngOnInit(): void {
    this.list().connectInput(this.field());
  }

  protected get filters(): SearchFilter[] {
    const currentCategory = this.current.category;
    return ['all', ...(currentCategory ? [currentCategory] : []), 'specials'];
  }

  protected filterText(filter: SearchFilter): string {
    if (filter === 'all') return translate('in all departments');
    if (filter === 'specials') return retailerNameReplacement(translate('in specials'));
    return translate('in {name} Dep.').replace('{name}', () => name(filter.names));
  }

  protected readonly getAutoCompleteOptions = async (): Promise<string[]> => {
    const query = this.query();
    if (!query) return [];
    const url = '/v2/retailers/:rid/branches/:bid/products/suggest';
    const request = { url, params: { size: 6, query } };
    return (await this.api.request<{ options: string[] }>(request, { fireAndForgot: true })).options;
  };
}
