import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { EnLanguage, HeLanguage } from '../../translations/languages';
import { FILTERS } from './filters';
import { useSettings } from './settings';

@Component({
  imports: [FILTERS],
  template: `
    {{ 'cart' | translate }}, {{ names | name: 'short' }}, {{ 5 | currency }}
  `,
})
class Line {
  names = { 1: { short: 'חלב' }, 2: { short: 'Milk' } };
}

it('shows another language and currency at the next refresh', () => {
  const line = TestBed.createComponent(Line);
  const text = () => {
    line.changeDetectorRef.detectChanges();
    return (line.nativeElement as HTMLElement).textContent?.trim();
  };
  useSettings({ language: EnLanguage, retailerCulture: 'en', retailer: { currencySymbol: '$' } });
  expect(text()).toBe('Cart, Milk, $5.00');
  HeLanguage.translations = { cart: 'סל' };
  useSettings({ language: HeLanguage, retailerCulture: 'en', retailer: { currencySymbol: '€' } });
  expect(text()).toBe('סל, חלב, 5,00€');
});
