import { Pipe, PipeTransform } from '@angular/core';
import { leftToRight } from './left-to-right';
import { display } from './display';

/** Amounts are converted to whole numbers for rounding, because 1.005 as a floating-point number is a little less. */
const SCALE = 10_000_000_000;
const step = { minorUnit: 0, scaled: 1, decimals: 0 };

/** Returns the smallest unit of the retailer's prices, and the number of its decimals. */
function currencyStep(): typeof step {
  const minorUnit = display.retailer?.currencyMinorUnit || 0.01;
  if (minorUnit !== step.minorUnit) {
    step.minorUnit = minorUnit;
    step.scaled = Math.round(minorUnit * SCALE);
    step.decimals = String(minorUnit).split('.')[1]?.length ?? 0;
  }
  return step;
}

/**
 * Rounds an amount to a multiple of the smallest unit of the retailer's prices, such as 0.01 or 0.05. The retailer has
 * set whether to round up, down or to the nearest multiple. Numbers may also be given as text. Returns null, undefined
 * and texts such as "abc" unchanged.
 */
export function roundCurrency(value: number, mode?: number): number;
export function roundCurrency<T>(value: T): T | number;
export function roundCurrency(value: unknown, mode = display.retailer?.priceRoundModeId): unknown {
  const number = Number(value);
  if (value == null || Number.isNaN(number)) return value;
  const { scaled } = currencyStep();
  const round = mode === 2 ? Math.ceil : mode === 3 ? Math.floor : Math.round;
  return (round(Math.round(number * SCALE) / scaled) * scaled) / SCALE;
}

/** Rounds a balance down, because a payment that exceeds it would be refused. */
export const roundBalance = (balance: number): number => roundCurrency(balance, 3);

/** Formats a price, such as "$12.50" or "12,50€". Returns an empty text for null and undefined. */
export function currency(amount: number | string | null | undefined, separator = '', decimals = 0): string {
  const rounded = amount == null ? NaN : Number(roundCurrency(amount));
  if (Number.isNaN(rounded)) return '';
  return withCurrencySymbol(rounded.toFixed(decimals || currencyStep().decimals), separator);
}

/** Adds the symbol of the retailer's currency to a formatted number, before or after it. */
export function withCurrencySymbol(number: string, separator = ''): string {
  const symbol = display.retailer?.currencySymbol ?? '';
  if (symbol === '€') return leftToRight(number.replace('.', ',') + separator + symbol);
  return leftToRight(symbol + (separator || (symbol === 'KWD' ? ' ' : '')) + number);
}

@Pipe({ name: 'roundCurrency', pure: false })
export class RoundCurrencyPipe implements PipeTransform {
  readonly transform = roundCurrency;
}

@Pipe({ name: 'currency', pure: false })
export class CurrencyPipe implements PipeTransform {
  readonly transform = currency;
}
