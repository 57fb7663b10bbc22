import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../../../testing/cart';
import type { Special } from '../../../product/special';
import { QvSaleIcon } from '../sale-icon/sale-icon';
import { SpecialDetailsDialog } from '../special-details-dialog';
import { OpenTooltip } from './open-tooltip';
import { QvPromotion } from './promotion';

const special = (id: number, promotionTag: string): Special => ({
  id,
  names: { 2: { promotionTag, name: promotionTag } },
  startDate: '2020-01-01',
  endDate: '2090-01-01',
  firstLevel: { type: 2, firstPurchaseTotal: 2 },
});

it.each([
  ['new design', QvPromotion, '2 for 10'],
  ['old design', QvSaleIcon, 'Buy 2'],
])('hides the badge of a special for single items while a whole case is chosen (%s)', async (_name, badge, text) => {
  globalThis.qv = { mobileData: { multiRetailers: {} } } as typeof qv;
  // The badge contains a part that is loaded later, so it has to be compiled first.
  await TestBed.configureTestingModule({ imports: [badge] }).compileComponents();
  createCart({ providers: [OpenTooltip, SpecialDetailsDialog].map(provide => ({ provide, useValue: {} })) });
  const milk = product(1, { specials: [special(5, '2 for 10')], case: { price: 79, items: 12 } });
  const fixture = TestBed.createComponent<QvPromotion | QvSaleIcon>(badge);
  fixture.componentRef.setInput('product', milk);
  const shown = () => {
    fixture.detectChanges();
    return fixture.nativeElement.textContent.trim();
  };
  expect(shown()).toContain(text);
  fixture.componentRef.setInput('isCase', true);
  expect(shown()).toBe('');
  fixture.componentRef.setInput('isCase', false);
  expect(shown()).toContain(text);
});
