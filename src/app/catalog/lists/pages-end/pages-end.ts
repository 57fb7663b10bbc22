import { Component, input } from '@angular/core';
import { FILTERS } from '../../../frame/filters/filters';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { NoResultsMessage } from '../no-results-message';
import { ScrolledToEnd } from '../scrolled-to-end';
import type { ToolBar } from '../../filters/tool-bar/tool-bar';

/** A list that comes page by page. */
interface Paged {
  readonly items: readonly unknown[];
  readonly loading: boolean;
  readonly failed: boolean;
  readonly isEmpty?: boolean;
  more(): unknown;
}

/** What follows such a list: it fetches the next page in time, or says why there is none. */
@Component({
  selector: 'pages-end',
  imports: [FILTERS, LoadFailed, NoResultsMessage, ScrolledToEnd],
  templateUrl: './pages-end.html',
  styleUrl: './pages-end.scss',
})
export class PagesEnd {
  readonly pages = input.required<Paged>();
  /** Says that the list is empty, unless its screen does. */
  readonly nothing = input<string>();
  /** Offers to clear the filters when they leave nothing. */
  readonly toolBar = input<ToolBar>();
}
