import { NgTemplateOutlet } from '@angular/common';
import {
  ApplicationRef,
  Component,
  ElementRef,
  Input,
  OnChanges,
  OnDestroy,
  SimpleChanges,
  TemplateRef,
  booleanAttribute,
  effect,
  inject,
  input,
  output,
} from '@angular/core';
import { AppEvents, Events } from '../../events';
import { QvIcon } from '../../icons/icon';
import { QvSearchHighlight } from './search-highlight';

declare module '../../events' {
  interface AppEvents {
    /** A list of suggestions has new rows. Nothing listens to it so far. */
    'autoComplete.set': void;
  }
}

/**
 * An item from `qvGetOptions`. `value` is its text. If several items have the same text, `identifier` shows which of
 * them was chosen when the options are loaded again.
 */
export type AutocompleteOption<T> = T & { value: string; identifier: unknown };

/** A row that searches for the typed text within a filter, instead of choosing an option. */
export interface AutocompleteScope<F> {
  value: string;
  filter: F;
}

/** The row that the shopper has chosen. */
export interface AutocompleteChoice<T, F = never> {
  index: number;
  option: AutocompleteOption<T> | AutocompleteScope<F>;
  filter?: F;
}

type Row<T, F> = AutocompleteChoice<T, F>['option'];

let lists = 0;

/**
 * A list of suggestions under a text input. Both need the same parent element:
 *
 *     <input name="city" [(ngModel)]="city" [qvAutocomplete]="cities" />
 *     <qv-autocomplete #cities [(qvModel)]="city" [qvGetOptions]="getCities" (qvChoose)="..." />
 */
@Component({
  selector: 'qv-autocomplete',
  imports: [NgTemplateOutlet, QvIcon, QvSearchHighlight],
  templateUrl: './autocomplete.html',
  styleUrl: './autocomplete.scss',
  host: {
    class: 'auto-complete',
    role: 'listbox',
    // Without this, the Tab key would stop at a list that can be scrolled.
    tabindex: '-1',
    '[id]': 'elementId',
    '[hidden]': '!shown',
    '[attr.aria-label]': 'qvAriaLabel()',
    '(focusin)': 'onFocus()',
    '(focusout)': 'update()',
    // Keeps the focus in the input when the list is tapped.
    '(mousedown)': '$event.preventDefault()',
    '(window:resize)': 'placeList()',
  },
})
export class QvAutocomplete<T, F = never> implements OnChanges, OnDestroy {
  /** The input's text. */
  @Input({ required: true }) qvModel?: string | null;
  readonly qvModelChange = output<string>();
  /** The chosen option. Becomes null when options have been loaded and none of them matches the text. */
  @Input() qvOptionModel?: NoInfer<T> | null;
  readonly qvOptionModelChange = output<AutocompleteOption<T> | null>();
  readonly qvGetOptions =
    input.required<() => readonly T[] | null | undefined | Promise<readonly T[] | null | undefined>>();
  readonly qvChoose = output<AutocompleteChoice<T, F> | undefined>();
  /** The pause in milliseconds between a change and the request for options. */
  readonly threshold = input(300);
  readonly hideIfEmpty = input(false, { transform: booleanAttribute });
  /** Filters for a narrower search. Each adds a row at the top of the list, drawn with `qvFiltersTemplate`. */
  readonly qvFilters = input<F | readonly F[]>();
  readonly qvFiltersTemplate = input<TemplateRef<{ $implicit: AutocompleteScope<F> }>>();
  /** Returns the text of an item. By default, the item itself is the text. */
  readonly qvValue = input((option: T) => String(option));
  /** Returns a value that distinguishes an item from others with the same text. */
  readonly qvIdentifier = input<(option: T) => unknown>();
  /**
   * Whether the input is invalid while its text matches no option. The validation error has the key
   * `qvAutoCompleteRequireMatch`.
   */
  readonly qvRequireMatch = input(false, { transform: booleanAttribute });
  /** The name of an event after which the options are loaded again. */
  readonly qvReloadOptionsOn = input<keyof AppEvents>();
  readonly qvShowOnFocus = input(false, { transform: booleanAttribute });
  readonly qvAriaLabel = input<string>();
  /** Whether to use the layout for touch screens, where each row has a button that puts its text into the input. */
  readonly mobile = input(false, { transform: booleanAttribute });
  readonly show = output();
  readonly hide = output();

  /** The rows of the list. Undefined at first. */
  options?: Row<T, F>[];
  /** The index of the highlighted row, or -1 if none is highlighted. */
  currentIndex = -1;
  shown = false;
  /** Whether there is content below the rows that is shown even without rows. */
  hasLastRow = false;
  readonly elementId = `qv_autocomplete_${lists++}`;
  /** The text that is highlighted in the rows. */
  protected query = '';

  private field?: HTMLInputElement;
  /** The parent element of the input and the list. */
  private wrapper!: HTMLElement;
  private readonly joined = new AbortController();
  private validate?: () => void;
  private chosen?: Row<T, F>;
  private previous?: Row<T, F>;
  /**
   * Whether the shopper has chosen a row or submitted the text. The list then stays closed, usually until they type
   * again.
   */
  private postChooseOptionClick = false;
  /**
   * Whether Escape has closed the list. It stays closed until the shopper types, uses the arrow keys or focuses the
   * input again. Until then, Enter submits the typed text and chooses no row.
   */
  private isClosed = false;
  /** The timer of the current request for options. Undefined if there is none. */
  private timer?: ReturnType<typeof setTimeout>;
  private readonly app = inject(ApplicationRef);
  private readonly events = inject(Events);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    effect(cleanup => {
      const event = this.qvReloadOptionsOn();
      if (event) cleanup(this.events.on(event, () => this.reloadOptions()));
    });
  }

  ngOnChanges({ qvModel, qvOptionModel, qvRequireMatch }: SimpleChanges<QvAutocomplete<T, F>>): void {
    if (qvModel && (qvModel.firstChange || this.text !== this.chosen?.value)) {
      const isPut = this.postChooseOptionClick;
      this.request();
      // After the shopper has chosen a row, the form may put another text into the input. The list then stays closed,
      // because it would cover the next fields. If the form clears the input, the list may open again.
      this.postChooseOptionClick = isPut && !!this.text;
    }
    // Runs later, because Angular is checking the screen now, and this changes values that it has checked already.
    if (qvOptionModel && this.qvOptionModel && this.qvOptionModel !== this.chosen) {
      queueMicrotask(() => this.setChosen(this.optionOf(this.qvOptionModel!)));
    } else if (qvRequireMatch) queueMicrotask(() => this.validate?.());
    queueMicrotask(() => this.update());
  }

  ngOnDestroy(): void {
    this.setShown(false);
    this.joined.abort();
    this.cancelRequest();
  }

  /** Whether the input has a text that matches no option. False while the options are loading. */
  get unmatched(): boolean {
    return !this.timer && !!this.text && !this.chosen;
  }

  /** Connects the list with its input, and listens to the input's focus and keys. */
  connectInput(field: HTMLInputElement, validate?: () => void): void {
    this.field = field;
    this.wrapper = field.parentElement!;
    this.validate = validate;
    this.wrapper.classList.add('auto-complete-wrapper');
    // If the field has an `autocomplete` attribute, keeps it, so that the browser can fill in the field.
    if (!field.autocomplete) field.autocomplete = 'off';
    const about = { role: 'combobox', 'aria-autocomplete': 'list', 'aria-haspopup': 'listbox' };
    for (const [name, value] of Object.entries(about)) field.setAttribute(name, value);
    field.setAttribute('aria-controls', this.elementId);
    field.setAttribute('aria-expanded', 'false');
    const { signal } = this.joined;
    field.addEventListener('keydown', event => this.onKey(event), { signal, capture: true });
    // Captures the event, so that this runs before the model gets the new text.
    field.addEventListener('input', () => (this.postChooseOptionClick = false), { signal, capture: true });
    field.addEventListener('focus', () => this.onFocus(), { signal });
    field.addEventListener('blur', () => this.update(), { signal });
    if (field === document.activeElement) this.onFocus();
  }

  protected onFocus(): void {
    this.isClosed = false;
    if (!this.options || (this.qvShowOnFocus() && !this.options.length && this.text)) this.request();
    this.placeList();
    this.update();
  }

  private onKey(event: KeyboardEvent): void {
    const step = { ArrowDown: 1, ArrowUp: -1, Enter: 0 }[event.key];
    const closes = event.key === 'Escape' && this.shown;
    if (step === undefined && !closes) return;
    // Keeps the key from closing a dialog around the input, or from submitting its form.
    event.preventDefault();
    event.stopImmediatePropagation();
    if (step === 0) {
      // Angular passes on a typed text with the next frame. If Enter comes sooner, the rows still belong to the
      // previous text, and `chooseOption` has to know that.
      this.app.tick();
      return this.chooseOption(this.currentIndex);
    }
    this.isClosed = closes;
    this.update();
    if (!step) return this.clearHighlight();
    const count = this.options?.length ?? 0;
    this.currentIndex += step;
    if (this.currentIndex < -1) this.currentIndex = count - 1;
    if (this.currentIndex >= count) this.currentIndex = -1;
    this.setActiveDescendant();
    document.getElementById(this.optionId(this.currentIndex))?.scrollIntoView({ block: 'nearest' });
  }

  /**
   * Chooses a row. With -1, submits the typed text. But if the open list has only one row for this text, chooses that
   * row.
   */
  chooseOption(index: number): void {
    if (index < 0 && this.options?.length === 1 && !this.timer && !this.isClosed) index = 0;
    const row = this.options?.[index];
    if (row) {
      // A response that is still to come is for the previous text.
      this.cancelRequest();
      this.setText(row.value);
      this.setChosen(row);
      this.currentIndex = index;
      this.setActiveDescendant();
    }
    setTimeout(() => {
      if (this.joined.signal.aborted) return;
      this.qvChoose.emit(row && { index, option: row, ...('filter' in row && { filter: row.filter }) });
      // Returns the focus to the input, unless the shopper has moved on to another field.
      const active = document.activeElement;
      if (!active || active === document.body || this.element.contains(active)) this.field?.focus();
      this.setRows([]);
      setTimeout(() => {
        this.postChooseOptionClick = true;
        this.update();
      });
    }, 100);
  }

  /** Puts a row's text into the input, and loads the options for it. */
  protected changeQuery(event: Event, index: number): void {
    event.stopPropagation();
    event.preventDefault();
    this.setText(this.options![index].value);
    this.request();
  }

  protected optionId = (index: number) => `${this.elementId}_option_${index}`;

  protected scopeOf = (row: Row<T, F>) => ('filter' in row ? (row as AutocompleteScope<F>) : undefined);

  /** Moves the list above its input if there isn't enough room below, and more room above. */
  protected placeList(): void {
    setTimeout(() => {
      if (!this.field) return;
      const { top, bottom } = this.wrapper.getBoundingClientRect();
      const below = (window.visualViewport?.height ?? innerHeight) - bottom;
      this.element.classList.toggle('out-of-screen', below < this.element.offsetHeight && top > below);
    });
  }

  private setActiveDescendant(): void {
    this.field?.setAttribute('aria-activedescendant', this.optionId(this.currentIndex));
  }

  private clearHighlight(): void {
    this.currentIndex = -1;
    this.field?.removeAttribute('aria-activedescendant');
  }

  private get text(): string {
    return this.qvModel ?? '';
  }

  private setText(text: string): void {
    this.qvModel = text;
    this.qvModelChange.emit(text);
  }

  private request(): void {
    this.cancelRequest();
    // The highlighted row belongs to the previous text.
    this.clearHighlight();
    queueMicrotask(() => this.validate?.());
    this.postChooseOptionClick = this.isClosed = false;
    this.previous = this.chosen ?? this.previous;
    this.chosen = undefined;
    const timer = setTimeout(async () => {
      const text = this.text;
      const filters = text && this.qvFiltersTemplate() ? [this.qvFilters() ?? []].flat() : [];
      const items = await this.loadItems();
      if (timer !== this.timer) return;
      this.timer = undefined;
      const options = items.map(this.optionOf);
      const matches = options.filter(option => option.value === this.text);
      const chosen =
        matches.length === 1
          ? matches[0]
          : matches.find(({ identifier }) => identifier === this.identity(this.previous));
      this.previous = undefined;
      this.setChosen(chosen);
      this.setRows([...(filters as F[]).map(filter => ({ value: text, filter })), ...options]);
    }, this.threshold());
    this.timer = timer;
  }

  private reloadOptions(): void {
    // An open list keeps its rows until the new ones are loaded, because the shopper may be about to tap one.
    if (!this.shown) this.options = [];
    this.request();
  }

  private cancelRequest(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  private async loadItems(): Promise<readonly T[]> {
    try {
      return (await this.qvGetOptions()()) ?? [];
    } catch {
      return [];
    }
  }

  private readonly optionOf = (item: T): AutocompleteOption<T> => {
    const value = this.qvValue()(item);
    const identifier = this.qvIdentifier()?.(item) || value;
    return Object.assign({}, typeof item === 'object' ? item : undefined, {
      value,
      identifier,
    }) as AutocompleteOption<T>;
  };

  private identity = (row?: Row<T, F>) => row && 'identifier' in row && row.identifier;

  private setChosen(row: Row<T, F> | undefined): void {
    this.chosen = row;
    this.qvOptionModel = (row as AutocompleteOption<T>) ?? null;
    this.qvOptionModelChange.emit(this.qvOptionModel as AutocompleteOption<T> | null);
    this.validate?.();
  }

  private setRows(rows: Row<T, F>[]): void {
    this.options = rows;
    this.query = this.text;
    this.clearHighlight();
    this.validate?.();
    this.events.emit('autoComplete.set');
    this.update();
    this.placeList();
    // Repeats this when the phone's keyboard has opened and left less room.
    setTimeout(() => this.placeList(), 500);
  }

  protected update(): void {
    const active = document.activeElement;
    const isInFocus = !!active && (active === this.field || this.element.contains(active));
    const wanted = !!this.text || !this.hideIfEmpty();
    const isDone = this.postChooseOptionClick || this.isClosed;
    this.setShown((this.hasLastRow || !!this.options?.length) && isInFocus && wanted && !isDone);
  }

  private setShown(shown: boolean): void {
    if (shown === this.shown) return;
    this.shown = shown;
    this.field!.setAttribute('aria-expanded', String(shown));
    this.wrapper.classList.toggle('auto-complete-options-shown', shown);
    (shown ? this.show : this.hide).emit();
  }
}
