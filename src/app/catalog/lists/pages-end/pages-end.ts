import { Component, input } from '@angular/core';
import { FILTERS } from '../../../frame/filters/filters';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { NoResultsMessage } from '../no-results-message';
import { ScrolledToEnd } from '../scrolled-to-end';
import type { ToolBar } from '../../filters/tool-bar/tool-bar';

/** A list that is loaded page by page. */
interface Paged {
  readonly items: readonly unknown[];
  readonly loading: boolean;
  readonly failed: boolean;
  readonly isEmpty?: boolean;
  more(): unknown;
}

/**
 * The end of a list that is loaded page by page. Loads the next page before the shopper gets there. Shows a message if
 * the list is empty or a request has failed.
 */
@Component({
  selector: 'pages-end',
  imports: [FILTERS, LoadFailed, NoResultsMessage, ScrolledToEnd],
  templateUrl: './pages-end.html',
  styleUrl: './pages-end.scss',
})
export class PagesEnd {
  readonly pages = input.required<Paged>();
  /** The message if the list is empty. Not needed if the screen shows its own message. */
  readonly nothing = input<string>();
  /** If the filters of this tool bar leave the list empty, the message offers to clear them. */
  readonly toolBar = input<ToolBar>();
}
