import { Component, Directive, Input, TemplateRef, booleanAttribute, input, output } from '@angular/core';
import type { AppEvents } from '../../events';

/** An item that the screen supplied, with its text and its identity across reloads. */
export type AutocompleteOption<T> = T & { value: string; identifier?: unknown };

/** A row that starts a narrower search instead of naming an option. */
export interface AutocompleteScope<F> {
  value: string;
  filter: F;
}

/** What the shopper took; absent when the typed text was sent as it stands. */
export interface AutocompleteChoice<T, F = unknown> {
  index: number;
  option: AutocompleteOption<T> | AutocompleteScope<F>;
  filter?: F;
}

/**
 * The suggestions under a text input, in the same parent element:
 *
 *     <input name="city" [(ngModel)]="city" [qvAutocomplete]="cities" />
 *     <qv-autocomplete #cities [(qvModel)]="city" [qvGetOptions]="getCities" [qvValue]="cityName" (qvChoose)="..." />
 */
@Component({ selector: 'qv-autocomplete', template: '' })
export class QvAutocomplete<T, F = never> {
  /** The input's text. */
  @Input({ required: true }) qvModel?: string | null;
  readonly qvModelChange = output<string>();
  /** The chosen option; null while the text matches none. */
  @Input() qvOptionModel?: T | null;
  readonly qvOptionModelChange = output<AutocompleteOption<T> | null>();
  readonly qvGetOptions =
    input.required<() => readonly T[] | null | undefined | Promise<readonly T[] | null | undefined>>();
  readonly qvChoose = output<AutocompleteChoice<T, F> | undefined>();
  /** The pause in milliseconds between a change and the request for options. */
  readonly threshold = input(300);
  readonly hideIfEmpty = input(false, { transform: booleanAttribute });
  /** Each gives a row at the top of the list, drawn with `qvFiltersTemplate`. */
  readonly qvFilters = input<F | readonly F[]>();
  readonly qvFiltersTemplate = input<TemplateRef<{ $implicit: AutocompleteScope<F> }>>();
  /** The text of an item; the item itself unless given. */
  readonly qvValue = input<(option: T) => string>();
  readonly qvIdentifier = input<(option: T) => unknown>();
  /** The input is invalid (`qvAutoCompleteRequireMatch`) while its text names no option. */
  readonly qvRequireMatch = input(false, { transform: booleanAttribute });
  /** An event on which the options are asked for again. */
  readonly qvReloadOptionsOn = input<keyof AppEvents>();
  readonly qvShowOnFocus = input(false, { transform: booleanAttribute });
  readonly qvAriaLabel = input<string>();
  /** The touch layout: rows carry a button that continues the search with their text. */
  readonly mobile = input(false, { transform: booleanAttribute });
  readonly show = output();
  readonly hide = output();
}

/** Joins a text input to its list of suggestions. */
@Directive({ selector: 'input[qvAutocomplete]' })
export class QvAutocompleteInput {
  readonly qvAutocomplete = input.required<unknown>();
}
