import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../../../testing/cart';
import { CATEGORIES_TYPES } from '../../../product/enums';
import type { Product } from '../../../product/product';
import { ProductDialog } from '../../../product/product-dialog';
import { SpecialDetailsDialog } from '../../specials/special-details-dialog';
import { ProductsEditContext } from '../products';
import { QvProductTile } from './product-tile';

function show(shown: Product, retailer: object, inputs: Record<string, unknown> = {}): HTMLElement {
  globalThis.qv = { mobileData: { multiRetailers: {} } } as typeof qv;
  const { cart } = createCart({
    config: { retailer, defaultWeightUnitNames: { 2: 'kg' } },
    providers: [SpecialDetailsDialog, ProductDialog].map(provide => ({ provide, useValue: {} })),
  });
  const fixture = TestBed.createComponent(QvProductTile);
  const all = { product: shown, productsContext: new ProductsEditContext(cart), ...inputs };
  for (const [name, value] of Object.entries(all)) fixture.componentRef.setInput(name, value);
  fixture.detectChanges();
  return fixture.nativeElement;
}

it.each([
  ['the special’s price and the original price if the retailer wants both', true, true, '8.00 10.00'],
  ['only the special’s price if the retailer hides the original price', true, false, '8.00'],
  ['the sale price and the regular price of a product without a special', false, false, '8.00 10.00'],
])('a product’s tile shows %s', (_name, isSpecial, isShowOriginalPrice, expected) => {
  const settings = { isNewPromotionDesignEnabled: true, isShowOriginalPrice };
  const tile = show(product(1, { salePrice: 8 }), { settings }, isSpecial ? { special: { id: 5, names: {} } } : {});
  const prices = [...tile.querySelectorAll('.price')].map(({ textContent }) => /[\d.]+/.exec(textContent)?.[0]);
  expect(prices.join(' ')).toBe(expected);
});

it.each([
  ['unit and weight', false, 'Unit kg'],
  ['unit and case while the case is chosen', true, 'Unit Case'],
])('the tile of a product that is sold in all ways offers %s', (_name, isCaseMode, expected) => {
  const ways = { isWeighable: true, weight: 0.2, productDisplayModeId: 3, isCaseMode };
  const tile = show(product(1, { case: { price: 45 } }, ways), { enableSwitchUnitWeight: true, settings: {} });
  const buttons = [...tile.querySelectorAll('.segments button')];
  expect(buttons.map(({ textContent }) => textContent.trim()).join(' ')).toBe(expected);
});

it.each([
  ['the estimated weight of a piece', false, 'Est. weight 0.20 kg'],
  ['the size of a case instead of the weight of a piece', true, '5 kg'],
])('the tile of a product that is sold by the piece and by the case shows %s', (_name, isCaseMode, expected) => {
  const apples = { isWeighable: true, weight: 0.2, soldBy: 'Unit' as const, isCaseMode };
  const tile = show(product(1, { case: { price: 45, items: 5 } }, apples), { settings: {} });
  expect(tile.querySelector('.more')!.textContent.trim()).toBe(expected);
});

it('a large tile shows the text of the product’s description without its markup', () => {
  const cheese = { data: { 2: { description: '<p>Sliced <b>thinly</b></p><p>Salt &amp; milk</p>' } } };
  const tile = show(product(1, {}, cheese), { settings: {} }, { categoryType: CATEGORIES_TYPES.LARGE_ITEMS });
  expect(tile.querySelector('.said')!.textContent.replace(/\s+/g, ' ').trim()).toBe('Sliced thinly Salt & milk');
});
