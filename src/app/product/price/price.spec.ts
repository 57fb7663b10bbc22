import { TestBed } from '@angular/core/testing';
import { product } from '../../../testing/cart';
import { Config } from '../../frame/config/config';
import { setDisplay } from '../../frame/filters/display';
import { EnLanguage } from '../../translations/languages';
import type { Product } from '../product';
import { QvPrice } from './price';

const kilos = { isWeighable: true, unitResolution: 0.1 };
const can = { weight: 330, unitOfMeasure: { names: { 2: 'ml' } } };

it.each<[string, Partial<Product>, object, object, string]>([
  ['shows only the regular price if the product isn’t on sale', {}, { price: 20 }, {}, '$20.00'],
  ['shows the sale price before the regular one', {}, { price: 20, salePrice: 16 }, {}, '$16.00 $20.00'],
  ['shows the price per kilogram', { isWeighable: true }, { price: 20, showMeasure: true }, {}, '$20.00 / kg'],
  [
    'shows the price per 100 g if the product is sold in steps of 100 g',
    kilos,
    { price: 20, salePrice: 16, showMeasure: true },
    {},
    '$1.60 / 100 g $2.00 / 100 g',
  ],
  [
    'shows the whole price of a case, even if the product is also sold in steps of 100 g',
    { ...kilos, isCaseMode: true, branch: { case: { items: 10 } } },
    { price: 200, salePrice: 160 },
    {},
    '$160.00 $200.00',
  ],
  ['shows the price of a pack', { branch: { packPrice: 50 } }, { price: 20, packQuantity: 3 }, {}, '3 for $50.00'],
  [
    'adds the tax to the price of a pack',
    { branch: { packPrice: 50, taxAmount: 0.2 } },
    { price: 24, packQuantity: 3 },
    {},
    '3 for $60.00',
  ],
  [
    'shows the price of a pack without its deposits',
    { branch: { packPrice: 50, linkedProductPrice: 1 } },
    { price: 19, packQuantity: 3 },
    { showPriceWithoutBottleDeposit: true },
    '3 for $57.00',
  ],
  [
    'shows the price per 100 ml of a pack',
    { ...can, branch: { packPrice: 9.9 } },
    { price: 6.6, packQuantity: 3 },
    {},
    '3 for $9.90 $1.00 per 100 ml',
  ],
  ['shows the sale price per 100 ml', can, { price: 6.6, salePrice: 3.3 }, {}, '$3.30 $6.60 $1.00 per 100 ml'],
  [
    'shows the regular price per 100 ml if the retailer’s settings say so',
    can,
    { price: 6.6, salePrice: 3.3 },
    { isNewPromotionDesignEnabled: true, isShowOriginalPrice: true },
    '$3.30 $6.60 Regular price: $2.00 per 100 ml',
  ],
  [
    'shows the price per 100 ml of a case',
    { ...can, isCaseMode: true, branch: { case: { items: 6 } } },
    { price: 19.8 },
    {},
    '$19.80 $1.00 per 100 ml',
  ],
  [
    'shows the unit price that the back end has calculated',
    { ...can, unitPrice: 9.9, unitOfNormalization: 'six-pack' },
    { price: 6.6 },
    { isFlexibleUnitNormalization: true },
    '$6.60 $9.90 per six-pack',
  ],
])('%s', (_name, own, inputs, settings, expected) => {
  const retailer = { currencySymbol: '$', shouldNormalizePrice: true, includeTaxInPrice: true, settings };
  const config = { language: EnLanguage, retailerCulture: 'en', defaultWeightUnitNames: { 2: 'kg' }, retailer };
  setDisplay(config);
  TestBed.configureTestingModule({ providers: [{ provide: Config, useValue: config }] });
  const fixture = TestBed.createComponent(QvPrice);
  const all = { product: { ...product(1), ...own }, showNormalizePrice: true, ...inputs };
  for (const [name, value] of Object.entries(all)) fixture.componentRef.setInput(name, value);
  fixture.detectChanges();
  const element: HTMLElement = fixture.nativeElement;
  for (const unseen of element.querySelectorAll('.unseen')) unseen.remove();
  expect(element.textContent!.replace(/\s+/g, ' ').trim()).toBe(expected);
});
