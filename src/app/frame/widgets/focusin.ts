import { Directive, model } from '@angular/core';

/**
 * No screen uses this directive, because `:focus-within` is enough for styles.
 * True while the focus is on the element or inside it.
 */
@Directive({
  selector: '[qvFocusin]',
  host: { '(focusin)': 'qvFocusin.set(true)', '(focusout)': 'qvFocusin.set(false)' },
})
export class QvFocusin {
  readonly qvFocusin = model<boolean>();
}
