import { Directive, inject } from '@angular/core';
import { NgModel } from '@angular/forms';

/** Keeps everything but digits and "+" out of a phone number, typed or pasted. */
@Directive({
  selector: 'input[phoneCharacters][ngModel]',
  host: { '(beforeinput)': 'refuse($event)', '(input)': 'clean($event)' },
})
export class PhoneCharacters {
  private readonly model = inject(NgModel);

  protected refuse(event: InputEvent): void {
    // A whole number at once is what the keyboard proposes: that is cleaned.
    if (event.inputType === 'insertText' && /^[^\d+]$/.test(event.data ?? '')) event.preventDefault();
  }

  protected clean({ target }: Event): void {
    const { value } = target as HTMLInputElement;
    const clean = value.replace(/[^\d+]/g, '');
    if (clean !== value) this.model.control.setValue(clean);
  }
}
