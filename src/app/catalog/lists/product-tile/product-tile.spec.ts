import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../../../testing/cart';
import { ProductDialog } from '../../../product/product-dialog';
import { SpecialDetailsDialog } from '../../specials/special-details-dialog';
import { ProductsEditContext } from '../products';
import { QvProductTile } from './product-tile';

it.each([
  ['the special’s price and the original price if the retailer wants both', true, true, '8.00 10.00'],
  ['only the special’s price if the retailer hides the original price', true, false, '8.00'],
  ['the sale price and the regular price of a product without a special', false, false, '8.00 10.00'],
])('a product’s tile shows %s', (_name, isSpecial, isShowOriginalPrice, expected) => {
  globalThis.qv = { mobileData: { multiRetailers: {} } } as typeof qv;
  const settings = { isNewPromotionDesignEnabled: true, isShowOriginalPrice };
  const { cart } = createCart({
    config: { retailer: { settings } },
    providers: [SpecialDetailsDialog, ProductDialog].map(provide => ({ provide, useValue: {} })),
  });
  const milk = product(1, { salePrice: 8 });
  const fixture = TestBed.createComponent(QvProductTile);
  fixture.componentRef.setInput('product', milk);
  fixture.componentRef.setInput('productsContext', new ProductsEditContext(cart));
  if (isSpecial) fixture.componentRef.setInput('special', { id: 5, names: {} });
  fixture.detectChanges();
  const prices: HTMLElement[] = [...fixture.nativeElement.querySelectorAll('.price')];
  const shown = prices.map(({ textContent }) => /[\d.]+/.exec(textContent)?.[0]);
  expect(shown.join(' ')).toBe(expected);
});
