import { Directive, OnInit, input } from '@angular/core';
import { DefaultValueAccessor, NG_VALUE_ACCESSOR } from '@angular/forms';
import { roundCurrency } from '../filters/currency';
import { dashedIn, digitsIn, numberIn, phoneIn } from '../typed';

const READERS = {
  digits: digitsIn,
  dashed: dashedIn,
  /** The same with letters. */
  code: dashedIn,
  /** Also as a price is copied, with its sign. */
  money: (text: string) => roundCurrency(numberIn(text.replace(/\p{Sc}/u, ''))),
  phone: phoneIn,
  phoneOrEmail: phoneIn,
  password: (text: string) => text,
  /** Phones put a blank after the word that they propose. */
  text: (text: string) => text.trim(),
};

/**
 * A field that stays as it was typed or pasted, while its model holds what is meant:
 *
 *     <input name="phone" type="tel" typedAs="phone" [(ngModel)]="phone" />
 *
 * It wants no `maxlength`, which would cut before that.
 */
@Directive({
  selector: 'input[typedAs][ngModel]',
  providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: TypedAs, multi: true }],
  host: { '(beforeinput)': 'refuseLetters($event)' },
})
export class TypedAs extends DefaultValueAccessor implements OnInit {
  readonly typedAs = input.required<keyof typeof READERS>();

  ngOnInit(): void {
    const typedAs = this.typedAs();
    if (typedAs !== 'digits' && typedAs !== 'dashed') return;
    // An iPhone's keys for numbers have no dash.
    if (typedAs === 'digits') this.setProperty('inputMode', 'numeric');
    // Codes and the numbers of cards are nothing for a browser to remember.
    this.setProperty('autocomplete', 'off');
  }

  override registerOnChange(changed: (value: unknown) => object): void {
    super.registerOnChange((text: string) => changed(READERS[this.typedAs()](text)));
  }

  /** A slipped key does nothing. What is pasted or filled in is checked as a whole. */
  protected refuseLetters(event: InputEvent): void {
    const takesLetters = ['code', 'phoneOrEmail', 'password', 'text'].includes(this.typedAs());
    if (!takesLetters && event.inputType === 'insertText' && /\p{L}/u.test(event.data ?? '')) event.preventDefault();
  }
}
