import { Directive, OnInit, input } from '@angular/core';
import { DefaultValueAccessor, NG_VALUE_ACCESSOR } from '@angular/forms';
import { roundCurrency } from '../filters/currency';
import { normalizeText, parseDashed, parseDigits, parseDecimal, parsePhone } from '../typed';

const READERS = {
  digits: parseDigits,
  dashed: parseDashed,
  /** Like `dashed`, but the shopper can also type letters, which `refuseLetters` ignores in `dashed` fields. */
  code: parseDashed,
  /** A text that isn't a number, such as "12/3" or "12A", stays as it is, so that the form can refuse it. */
  wholeNumber: (text: string) => {
    const number = normalizeText(text);
    return /^\d+$/.test(number) ? Number(number) : number;
  },
  /** The text may be a copied price with its currency symbol. */
  money: (text: string) => roundCurrency(parseDecimal(text.replace(/\p{Sc}/u, ''))),
  phone: parsePhone,
  phoneOrEmail: parsePhone,
  password: (text: string) => text,
  /** Phones add a blank after a word that they suggest. */
  text: (text: string) => text.trim(),
};

/**
 * Keeps the text of a field as it was typed or pasted, while the model gets the cleaned value:
 *
 *     <input name="phone" type="tel" typedAs="phone" [(ngModel)]="phone" />
 *
 * Don't add a `maxlength` to a field for a number or code. It would cut off a pasted text before it is cleaned.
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
    // Numbers with dashes need the usual keyboard, because an iPhone's keyboard for numbers has no dash.
    if (typedAs === 'digits') this.setProperty('inputMode', 'numeric');
    // The browser shouldn't store codes and card numbers.
    this.setProperty('autocomplete', 'off');
  }

  override registerOnChange(changed: (value: unknown) => object): void {
    super.registerOnChange((text: string) => changed(READERS[this.typedAs()](text)));
  }

  /**
   * Ignores letters that are typed into a field for a number. A pasted text isn't changed, but validated as a whole.
   */
  protected refuseLetters(event: InputEvent): void {
    const takesLetters = ['code', 'phoneOrEmail', 'password', 'text', 'wholeNumber'].includes(this.typedAs());
    if (!takesLetters && event.inputType === 'insertText' && /\p{L}/u.test(event.data ?? '')) event.preventDefault();
  }
}
