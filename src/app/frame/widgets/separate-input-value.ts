import { Component, Input, input, output } from '@angular/core';

/** One value typed across a row of small boxes, such as a code from a text message. */
@Component({ selector: 'qv-separate-input-value', template: '' })
export class QvSeparateInputValue {
  @Input({ required: true }) qvModel?: string | null;
  readonly qvModelChange = output<string>();
  readonly modelLength = input.required<number>();
  /** Characters in each box. */
  readonly inputLength = input(1);
  readonly inputType = input('text');
}
