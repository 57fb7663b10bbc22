import {
  Component,
  DestroyRef,
  DoCheck,
  ElementRef,
  NgZone,
  OnChanges,
  OnInit,
  SimpleChanges,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';
import { StateService, Transition, TransitionService } from '@uirouter/angular';
import { Session } from '../../../account/session';
import { Cart } from '../../../cart/cart';
import type { Named, Product } from '../../../product/product';
import { Api } from '../../../frame/api/api';
import { onCloseRequest } from '../../../frame/close-request';
import { Config } from '../../../frame/config/config';
import type { ByLanguage } from '../../../frame/config/settings';
import { MDesign } from '../../../frame/dialogs/m-design';
import { Events } from '../../../frame/events';
import { FILTERS } from '../../../frame/filters/filters';
import { name } from '../../../frame/filters/name';
import { QvIcon } from '../../../frame/icons/icon';
import { setLiveAlert } from '../../../frame/live-alert';
import { quietly } from '../../../frame/quietly';
import { Links } from '../../../frame/routing/links';
import { Root } from '../../../frame/root';
import { QvFocusManagement } from '../../../frame/widgets/focus-management';
import { TagClauses } from '../../filters/tag-clauses';
import { QvProductTile } from '../../lists/product-tile/product-tile';
import { Products } from '../../lists/products';
import { searchFilters } from '../../lists/search-params';

/** A category or brand that matches the typed text. The back end may send only its name. */
type Shortcut = Named | string;

interface Rule {
  url: string;
  /** Text of the link. */
  desc: ByLanguage;
  sort?: number;
  rule?: { sort?: number };
}

interface Answer {
  title?: ByLanguage;
  isBrandSuggestionsActive?: boolean;
  brandSuggestionsTitle?: ByLanguage;
  suggestions?: {
    rules?: Rule[];
    suggestProducts?: { products?: Product[]; items?: (Product | { product: Product })[] };
    suggestFilters?: { categories?: Shortcut[]; brands?: Shortcut[] };
  };
}

/** Minimum length of a text for which categories and brands are suggested. */
const SHORTEST = 3;
const PRODUCTS = 10;

/**
 * The suggestions below the header's search field: products that can be added to the cart at once, and the categories
 * and brands in which the shopper can search.
 */
@Component({
  selector: 'qv-search-autocomplete',
  imports: [FILTERS, QvFocusManagement, QvIcon, QvProductTile],
  templateUrl: './search-autocomplete.html',
  styleUrl: './search-autocomplete.scss',
  host: {
    '[class.shown]': 'shown',
    '(document:focusin)': 'trackPanelFocus($event)',
    '(document:click)': 'trackPanelFocus($event)',
    '(document:keydown.escape)': 'closeOnEscape($event)',
  },
})
export class QvSearchAutocomplete implements OnChanges, OnInit, DoCheck {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly destroyed = inject(DestroyRef);
  private readonly events = inject(Events);
  protected readonly links = inject(Links);
  private readonly tagClauses = inject(TagClauses);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly panel = viewChild.required<ElementRef<HTMLElement>>('panel');
  private readonly root = inject(Root);
  private readonly state = inject(StateService);
  private readonly transitions = inject(TransitionService);
  private readonly session = inject(Session);
  private readonly zone = inject(NgZone);

  /** The text in the search field. */
  readonly query = input.required<string>();
  readonly field = input.required<HTMLInputElement>();
  /** How long to wait after a change of the text before the request is sent, in milliseconds. */
  readonly threshold = input(300);
  /** Emitted when the shopper uses "back" instead of choosing a suggestion. */
  readonly left = output<void>();

  protected answer?: Answer;
  /** The text of the last request that has ended, successfully or not. */
  private settled?: string;
  /** Whether the text had at least `SHORTEST` characters when the last response arrived. */
  protected isSearchResult = false;
  protected products: Product[] = [];
  protected readonly productsContext = inject(Products).productsEditContext();
  private isFieldFocused = false;
  private isPanelFocused = false;
  /** Whether the shopper is using a dialog above the open panel. The panel stays open below the dialog. */
  private isBelowDialog = false;
  /**
   * Whether something has closed the panel, such as a choice or "back", and the shopper hasn't used the field since.
   */
  private isChosen = false;
  private stopListening?: () => void;
  private asked = 0;
  private timer?: ReturnType<typeof setTimeout>;

  ngOnInit(): void {
    const field = this.field();
    const attributes = {
      role: 'combobox',
      'aria-autocomplete': 'list',
      'aria-haspopup': 'listbox',
      'aria-controls': 'qv_search_autocomplete',
    };
    for (const [name, value] of Object.entries(attributes)) field.setAttribute(name, value);
    const ended = new AbortController();
    this.destroyed.onDestroy(() => {
      ended.abort();
      clearTimeout(this.timer);
      this.asked = NaN;
      this.stopListening?.();
      this.root.isSearchAutocompleteShown = false;
    });
    field.addEventListener('focus', () => this.focus(), ended);
    // After Escape, the field still has the focus, so a click on it emits no "focus" event.
    field.addEventListener('click', () => this.isChosen && this.focus(), ended);
    // Waits until the focus has arrived at the next element, which may be in the panel.
    field.addEventListener('blur', () => setTimeout(() => this.handleFieldBlur()), ended);
    // A shopper who scrolls the suggestions wants to see them. Moving the focus to the panel closes the phone's
    // keyboard.
    const focusPanel = () => document.activeElement === field && this.panel().nativeElement.focus();
    this.zone.runOutsideAngular(() => this.host.addEventListener('touchmove', focusPanel, { passive: true }));
    if (document.activeElement === field) this.focus();
    this.events.on('historyBack', () => this.isBelowDialog || this.closeAndEmitLeft(), this.destroyed);
    // `BackButton` cancels a step back while the panel is open. This listener needs a higher priority, because the
    // router calls no further listeners for a cancelled step.
    const closeOnTransition = (transition: Transition) => {
      if (!this.isVisible) return;
      const isBack = transition.originalTransition().options().source === 'url';
      if (isBack && this.root.isSearchAutocompleteShown) this.closeAndEmitLeft();
      // Another screen opens. If the panel stayed open there, the next "back" would only close the panel.
      else if (!transition.dynamic() && !(isBack && this.isBackHandledByDialog)) this.isChosen = true;
    };
    this.destroyed.onDestroy(this.transitions.onStart({}, closeOnTransition, { priority: 30 }) as () => void);
  }

  ngOnChanges({ query }: SimpleChanges): void {
    if (query && !query.firstChange && this.isFieldFocused) this.reopenAndRequest();
  }

  ngDoCheck(): void {
    this.field().setAttribute('aria-expanded', String(this.shown));
    if (this.shown) this.stopListening ??= onCloseRequest(() => this.closeAndEmitLeft());
    else {
      this.stopListening?.();
      this.stopListening = undefined;
    }
    // While this is true, `BackButton` cancels each step back. But if the URL contains a dialog, a step back closes
    // that dialog, and must not be cancelled.
    this.root.isSearchAutocompleteShown = this.shown && !this.design.isCurrentUrlADialog;
  }

  protected get shown(): boolean {
    return (!!this.answer || this.showsOldResults) && (this.isFieldFocused || this.isPanelFocused) && !this.isChosen;
  }

  protected get isVisible(): boolean {
    return this.shown || (this.isBelowDialog && !this.isChosen);
  }

  /** Whether a dialog covers the panel and handles "back" itself. */
  private get isBackHandledByDialog(): boolean {
    const dialog = this.isBelowDialog ? this.design.activeDialog : null;
    return !!dialog && !dialog.options.dontPreventRouteChange;
  }

  /** Whether the current text hasn't been searched for yet. The visible results may then belong to an earlier text. */
  protected get showsOldResults(): boolean {
    return this.settled !== this.query();
  }

  protected get rules(): Rule[] {
    const sortNumber = ({ sort, rule }: Rule) => sort ?? rule?.sort ?? 0;
    return [...(this.answer?.suggestions?.rules ?? [])].sort((a, b) => sortNumber(a) - sortNumber(b));
  }

  protected get categories(): Shortcut[] {
    return (this.isSearchResult && this.answer?.suggestions?.suggestFilters?.categories) || [];
  }

  protected get brands(): Shortcut[] {
    const { isBrandSuggestionsActive, suggestions } = this.answer ?? {};
    return (this.isSearchResult && isBrandSuggestionsActive && suggestions?.suggestFilters?.brands) || [];
  }

  protected titleOf = (shortcut: Shortcut): string => (typeof shortcut === 'string' ? shortcut : name(shortcut.names));

  /** Opens the search screen with the typed text, for all products or only for specials. */
  protected search(filter?: 'specials'): void {
    this.openSearchScreen({ query: this.query(), filter });
  }

  /** Opens the search screen for a suggested category or brand. */
  protected searchByFilters(type: 'category' | 'brand', shortcut: Shortcut): void {
    const [query, title] = [this.query(), this.titleOf(shortcut)];
    const ids = typeof shortcut === 'string' ? undefined : [shortcut.id];
    if (!ids) this.openSearchScreen({ query: type === 'brand' ? title : query });
    else if (type === 'brand')
      this.openSearchScreen({ query: '', title, filters: { brand: ids, queryInBrand: query } });
    else this.openSearchScreen({ query, title, filters: { category: ids } });
  }

  protected hide(): void {
    this.isChosen = true;
    this.field().blur();
  }

  private closeAndEmitLeft(): void {
    this.isChosen = true;
    this.left.emit();
  }

  /**
   * Closes the panel on Escape. Otherwise, keyboard users would have to go through all suggestions to reach the
   * controls after the field.
   */
  protected closeOnEscape(event: Event): void {
    if (!this.shown) return;
    // By default, Escape would empty the field.
    event.preventDefault();
    this.field().focus();
    clearTimeout(this.timer);
    this.isChosen = true;
  }

  /** Remembers whether the shopper is using the panel or a dialog above it. In both cases, the panel stays open. */
  protected trackPanelFocus(event: Event): void {
    const isInDialog = !!(event.target as Element).closest?.('.cdk-overlay-container');
    this.isBelowDialog = isInDialog && this.isVisible;
    this.isPanelFocused = event.composedPath().includes(this.host);
  }

  private openSearchScreen(params: { query: string; filter?: string; filters?: object; title?: string }): void {
    this.hide();
    void this.state.go('app.search', { filter: null, filters: null, title: null, sort: null, ...params });
  }

  private focus(): void {
    this.isFieldFocused = true;
    this.reopenAndRequest();
  }

  private handleFieldBlur(): void {
    this.isFieldFocused = false;
    if (!this.isPanelFocused) clearTimeout(this.timer);
  }

  private reopenAndRequest(): void {
    clearTimeout(this.timer);
    this.isChosen = false;
    this.timer = setTimeout(() => void this.request(), this.threshold());
  }

  private async request(): Promise<void> {
    const asked = ++this.asked;
    const query = this.query();
    const params = await this.tagClauses.parsePermanentProductTags({
      from: 0,
      size: PRODUCTS,
      query,
      languageId: this.config.language.id,
      isSearch: true,
      userId: this.session.getUserLoginData()?.uid,
      filters: searchFilters(this.config.retailer?.settings),
    });
    const url = '/v2/retailers/:rid/branches/:bid/products/autocomplete';
    const answer = await quietly(this.api.request<Answer>({ url, params }, { fireAndForgot: true }));
    // Drops the response if a newer request has been sent.
    if (asked !== this.asked) return;
    if (query !== this.settled) {
      this.panel().nativeElement.scrollTop = 0;
      // If this request has failed, the results of the previous text must not stay.
      this.answer = undefined;
      this.products = [];
    }
    this.settled = query;
    if (!answer) return;
    this.answer = answer;
    this.isSearchResult = this.query().length >= SHORTEST;
    const { products, items = [] } = answer.suggestions?.suggestProducts ?? {};
    this.products = this.cart.getProductsWithReplacements(products ?? items);
    const context = { searchTerm: query, resultsCount: this.products.length };
    for (const product of this.products) product.itemsData = context;
    setLiveAlert('Found X results for your search', this.products.length);
  }
}
