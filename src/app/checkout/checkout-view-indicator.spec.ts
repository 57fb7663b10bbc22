import { TestBed } from '@angular/core/testing';
import { CheckoutViewIndicator } from './checkout-view-indicator';

it.each([
  [{ index: 2, activeIndex: 2 }, '3', 'active'],
  [{ index: 2, activeIndex: 1 }, '3', ''],
  [{ index: 2, activeIndex: 3 }, '', 'passed'],
  [{ index: 1.1, activeIndex: 1, separator: 'line' }, '', 'separator'],
  [{ index: 1.1, activeIndex: 2, separator: 'line' }, '', 'passed separator'],
])('the step bar marks the current step and ticks off completed ones (%o)', (inputs, text, classes) => {
  const fixture = TestBed.createComponent(CheckoutViewIndicator);
  Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
  fixture.detectChanges();
  expect([fixture.nativeElement.textContent.trim(), fixture.nativeElement.className]).toEqual([text, classes]);
});
