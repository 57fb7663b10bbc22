import { Directive, model } from '@angular/core';

/**
 * Sets `qvFocusin` to true while the focus is on the element or inside it. No screen uses this directive: styles can
 * use `:focus-within`.
 */
@Directive({
  selector: '[qvFocusin]',
  host: { '(focusin)': 'qvFocusin.set(true)', '(focusout)': 'qvFocusin.set(false)' },
})
export class QvFocusin {
  readonly qvFocusin = model<boolean>();
}
