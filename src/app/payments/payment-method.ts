import { Pipe, PipeTransform } from '@angular/core';
import { display } from '../frame/filters/display';
import { DISPLAY_NAMES } from './methods';

/** Returns the retailer's own name for a payment method, or else the app's name, which the caller has to translate. */
export function paymentMethod(
  id: number | undefined,
  isBuiltIn = false,
  { id: language }: { id?: number } = {},
): string | undefined {
  const names = isBuiltIn ? undefined : display.retailer?.settings?.giftCardNamesSettings?.[id!];
  return names?.[(language ?? display.language.id) as keyof typeof names] || DISPLAY_NAMES[id!];
}

@Pipe({ name: 'paymentMethod', pure: false })
export class PaymentMethodPipe implements PipeTransform {
  readonly transform = paymentMethod;
}
