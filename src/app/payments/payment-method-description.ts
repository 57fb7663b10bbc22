/*
 * Looks up a description by a translation key built from the method's name. EBT returns before any
 * lookup, and credit cards use a key that depends on the mode.
 */
import { Component, input } from '@angular/core';
import { translate } from '../frame/filters/translate';
import { creditCardName } from '../frame/filters/words';

/** Explains a payment method to the shopper. Empty for methods without a text. */
@Component({ selector: 'payment-method-description', template: '{{ text }}' })
export class PaymentMethodDescription {
  readonly paymentMethod = input.required<{ name: string }>();
  readonly isRememberCardsMode = input(false);

  protected get text(): string {
    const { name } = this.paymentMethod();
    if (name === 'EBT') return '';
    if (name !== 'CreditCard') {
      const key = `${name}_description`;
      const text = translate(key);
      // A key that comes back unchanged counts as untranslated, so the raw key isn't shown.
      return text === key ? '' : text;
    }
    return creditCardName(translate(`${this.isRememberCardsMode() ? '' : 'pay_'}${name}_description`));
  }
}
