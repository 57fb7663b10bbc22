import { TestBed } from '@angular/core/testing';
import { CheckoutViewIndicator } from './checkout-view-indicator';

it.each([
  ['highlights the current step', { index: 2, activeIndex: 2 }, '3', 'active'],
  ['shows the number of a later step', { index: 2, activeIndex: 1 }, '3', ''],
  ['ticks off a completed step', { index: 2, activeIndex: 3 }, '', 'passed'],
  ['shows a plain line after the current step', { index: 1.1, activeIndex: 1, separator: 'line' }, '', 'separator'],
  [
    'highlights the line after a completed step',
    { index: 1.1, activeIndex: 2, separator: 'line' },
    '',
    'passed separator',
  ],
])('the bar with the steps of the checkout %s', (_, inputs, text, classes) => {
  const fixture = TestBed.createComponent(CheckoutViewIndicator);
  Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
  fixture.detectChanges();
  expect([fixture.nativeElement.textContent.trim(), fixture.nativeElement.className]).toEqual([text, classes]);
});
