import { Component, Input, TemplateRef, booleanAttribute, input, output } from '@angular/core';

/** What an option's template sees. */
export interface PickerContext<T> {
  $implicit: T;
  itemPosition: number;
  pickerCtrl: QvVerticalSliderPicker<T>;
}

/**
 * A strip of equally wide options that the finger drags and flicks. With `[(qvModel)]` it is a picker (a tap selects),
 * without it a carousel:
 *
 *     <qv-vertical-slider-picker [options]="banners" [optionTemplate]="banner" [visibleOptions]="1" dots />
 *     <ng-template #banner let-option let-itemPosition="itemPosition" let-pickerCtrl="pickerCtrl">...</ng-template>
 */
@Component({ selector: 'qv-vertical-slider-picker', template: '' })
export class QvVerticalSliderPicker<T, D = unknown> {
  readonly options = input<readonly T[] | null>();
  readonly optionTemplate = input.required<TemplateRef<PickerContext<T>>>();
  @Input() qvModel?: T | null;
  readonly qvModelChange = output<T>();
  /** The chosen one of the selected option's own options (a day's times). */
  @Input() qvDropdownModel?: D | null;
  readonly qvDropdownModelChange = output<D | null>();
  /** The field in which an option holds its own options. */
  readonly dropdownOptionsName = input<keyof T & string>();
  readonly dropdownTemplate = input<TemplateRef<{ $implicit: D; pickerCtrl: QvVerticalSliderPicker<T, D> }>>();
  readonly dropdownTitleTemplate = input<TemplateRef<{ pickerCtrl: QvVerticalSliderPicker<T, D> }>>();
  readonly emptyDropdownTemplate = input<TemplateRef<unknown>>();
  readonly visibleOptions = input(5);
  /** In percent of the strip; a share for each visible option unless given. */
  readonly optionWidth = input<number>();
  /** The options are delivery days: the current one stands in the middle, an express delivery in front. */
  readonly days = input(false, { transform: booleanAttribute });
  readonly scrollToActiveOption = input(false, { transform: booleanAttribute });
  /** Milliseconds between automatic steps. */
  readonly autoPlayInterval = input<number>();
  readonly dots = input(false, { transform: booleanAttribute });
  /** The options are decoration for assistive technology. */
  readonly isPresentation = input(false, { transform: booleanAttribute });
  /** Screen readers step through the options with hidden buttons. */
  readonly srSupport = input(false, { transform: booleanAttribute });
  /** The last option became current: the screen may add more. */
  readonly qvOnLastOption = output<{ scroll: true }>();
  /** A disabled one of an option's own options was tapped. */
  readonly disabledOption = output<D>();
  readonly expressOptionChange = output<{ isShown: boolean }>();

  /** The current option, -1 for the express delivery. */
  currentIndex?: number;
  /** How pictures in the options load. */
  readonly loading: 'eager' | 'lazy' = 'lazy';
}
