import { StateService } from '@uirouter/angular';
import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../../../testing/cart';
import { SmartListCtrl } from './smart-list';

it.each([
  ['1.5 kg become 6 pieces', { weight: 0.25, productDisplayModeId: 3 }, 1.5, 6, 'Unit'],
  ['0.1 kg becomes 1 piece', { weight: 0.25 }, 0.1, 1, 'Unit'],
  ['the weight stays if lists use weights', { weight: 0.25, productDisplayModeId: 1 }, 1.5, 1.5, 'Weight'],
  ['the weight stays if the weight of a piece is unknown', {}, 1.504, 1.5, undefined],
])('converts a suggested weight to pieces if the product is counted: %s', (_, sold, quantity, shown, soldBy) => {
  TestBed.overrideComponent(SmartListCtrl, { set: { template: '', imports: [] } });
  const { cart } = createCart({ providers: [{ provide: StateService, useValue: {} }] });
  vi.spyOn(cart, 'setCartLineReplacements').mockResolvedValue();
  const family = { id: 1, categoriesPaths: [[{ id: 1 }]] };
  const item = { product: product(1, {}, { isWeighable: true, family, ...sold } as never), quantity };
  const fixture = TestBed.createComponent(SmartListCtrl);
  fixture.componentRef.setInput('smartList', { items: [item] });
  fixture.detectChanges();
  expect(fixture.componentInstance['items']).toMatchObject([{ quantity: shown, soldBy }]);
});
