import { Pipe, PipeTransform } from '@angular/core';
import { display } from '../frame/filters/display';
import { DISPLAY_NAMES } from './methods';

/** What a way to pay is called: the retailer's own name for it, else the app's, which is still to be translated. */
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
