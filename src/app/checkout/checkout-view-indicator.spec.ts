import { TestBed } from '@angular/core/testing';
import { StateRegistry } from '@uirouter/angular';
import { CheckoutViewIndicator } from './checkout-view-indicator';

it.each([
  [{ state: 'payment', activeIndex: 2 }, '3', 'active'],
  [{ state: 'payment', activeIndex: 1 }, '3', ''],
  [{ state: 'payment', activeIndex: 3 }, '', 'passed'],
  [{ index: 1.1, activeIndex: 1, separator: 'line' }, '', 'separator'],
  [{ index: 1.1, activeIndex: 2, separator: 'line' }, '', 'passed separator'],
  [{ activeIndex: 0 }, '1', 'active'],
])('%o shows "%s" as "%s"', (inputs, text, classes) => {
  const states = { get: (name: string) => (name.endsWith('process.payment') ? { checkoutViewIndex: 2 } : undefined) };
  TestBed.configureTestingModule({ providers: [{ provide: StateRegistry, useValue: states }] });
  const fixture = TestBed.createComponent(CheckoutViewIndicator);
  Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
  fixture.detectChanges();
  expect([fixture.nativeElement.textContent.trim(), fixture.nativeElement.className]).toEqual([text, classes]);
});
