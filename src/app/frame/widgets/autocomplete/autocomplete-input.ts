import { Directive, ElementRef, OnInit, inject, input } from '@angular/core';
import { NG_VALIDATORS, ValidationErrors, Validator } from '@angular/forms';
import type { QvAutocomplete } from './autocomplete';

/** Connects a text input with its list of suggestions. */
@Directive({
  selector: 'input[qvAutocomplete]',
  providers: [{ provide: NG_VALIDATORS, useExisting: QvAutocompleteInput, multi: true }],
})
export class QvAutocompleteInput implements OnInit, Validator {
  readonly qvAutocomplete =
    input.required<Pick<QvAutocomplete<never>, 'connectInput' | 'unmatched' | 'qvRequireMatch'>>();
  private readonly element = inject<ElementRef<HTMLInputElement>>(ElementRef).nativeElement;
  private changed?: () => void;

  ngOnInit(): void {
    this.qvAutocomplete().connectInput(this.element, () => this.changed?.());
  }

  registerOnValidatorChange(changed: () => void): void {
    this.changed = changed;
  }

  validate(): ValidationErrors | null {
    const { unmatched, qvRequireMatch } = this.qvAutocomplete();
    return unmatched && qvRequireMatch() ? { qvAutoCompleteRequireMatch: true } : null;
  }
}
