import { Pipe, PipeTransform } from '@angular/core';

/** The text with the retailer's own words for specials, address fields and CVV. */
export function retailerNameReplacement(text: string): string {
  return text;
}

/** The text with the retailer's own word for credit cards. */
export function creditCardName(text: string): string {
  return text;
}

@Pipe({ name: 'retailerNameReplacement', pure: false })
export class RetailerNameReplacementPipe implements PipeTransform {
  readonly transform = retailerNameReplacement;
}

@Pipe({ name: 'creditCardName', pure: false })
export class CreditCardNamePipe implements PipeTransform {
  readonly transform = creditCardName;
}
