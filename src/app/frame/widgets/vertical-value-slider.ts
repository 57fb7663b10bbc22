import { Component, Input, input, output } from '@angular/core';

/** A number that rolls when it changes: a counter (`qvTagName="span"`), or a box in which a quantity can be typed. */
@Component({ selector: 'qv-vertical-value-slider', template: '' })
export class QvVerticalValueSlider {
  @Input({ required: true }) qvModel?: number | null;
  readonly qvModelChange = output<number>();
  readonly qvTagName = input<'input' | 'span'>('input');
  readonly qvLang = input<string>();
  readonly qvDisabled = input(false);
  /** What each typed character must match. */
  readonly qvIncludeRegex = input<string | RegExp>();
  /** A typed number is in the model. */
  readonly qvChange = output<KeyboardEvent>();
  readonly qvFocus = output<FocusEvent>();
  readonly qvBlur = output<FocusEvent>();
}
