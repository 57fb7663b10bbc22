import { StateService } from '@uirouter/angular';
import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../../../testing/cart';
import { SmartListCtrl } from './smart-list';

function open(item: object, settings = {}) {
  TestBed.overrideComponent(SmartListCtrl, { set: { template: '', imports: [] } });
  const config = { retailer: { settings } };
  const { cart } = createCart({ config, providers: [{ provide: StateService, useValue: {} }] });
  vi.spyOn(cart, 'setCartLineReplacements').mockResolvedValue();
  const fixture = TestBed.createComponent(SmartListCtrl);
  fixture.componentRef.setInput('smartList', { items: [item] });
  fixture.detectChanges();
  return fixture.componentInstance;
}
const family = { id: 1, categoriesPaths: [[{ id: 1 }]] };

it.each([
  ['6 pieces instead of 1.5 kg if a piece weighs 250 g', { weight: 0.25, productDisplayModeId: 3 }, 1.5, 6, 'Unit'],
  ['1 piece instead of 0.1 kg if a piece weighs 250 g', { weight: 0.25 }, 0.1, 1, 'Unit'],
  ['1.5 kg if shopping lists show the product’s weight', { weight: 0.25, productDisplayModeId: 1 }, 1.5, 1.5, 'Weight'],
  ['1.5 kg if the weight of a piece isn’t known', {}, 1.504, 1.5, undefined],
])('the list of suggested products shows %s', (_, sold, quantity, shown, soldBy) => {
  const item = { product: product(1, {}, { isWeighable: true, family, ...sold } as never), quantity };
  expect(open(item)['items']).toMatchObject([{ quantity: shown, soldBy }]);
});

it('“All” doesn’t select products that are out of stock, even if the retailer keeps them in carts', () => {
  const sold = product(1, { isOutOfStock: true }, { family } as never);
  const screen = open({ product: sold, quantity: 1 }, { doNotRemoveTemporarilyMissingItems: true });
  screen['toggleAll']();
  expect(screen['selectedAvailable']).toEqual([]);
});
