import type { ChosenArea } from '../areas/chosen-area';
import type { Config } from '../frame/config/config';
import { translate } from '../frame/filters/translate';
import { emptyTotals } from './totals';
import { includedFeeKey, feeNameKey, priceWithFee } from './shown-price';

const fee = (id: number): never =>
  ({ 10: { type: 1, product: { id: 1 } }, fee: { type: 2, product: { id } } }) as never;

it.each([
  ['an area without a delivery type', 'Delivery fee', undefined],
  ['delivery', 'Delivery fee', 1],
  ['pickup', 'Pickup fee', 2],
  ['shopping in a branch with Pick & Go', 'Pickup fee', 3],
  ['shopping in a branch with Scan & Go', 'Pickup fee', 4],
  ['express delivery', 'Express delivery fee', 5],
])('the fee for %s is called “%s”', (_, name, deliveryTypeId) => {
  const area = { deliveryTypeId, deliveryProduct_Id: 900 };
  const other = { deliveryTypeId: deliveryTypeId === 1 ? 2 : 1 };
  const says = (own: object, id: number) =>
    translate(feeNameKey({ branch: { areas: [other, area] }, getBranchArea: () => own } as never, fee(id)));
  expect([says(area, 900), says(area, 901), says(other, 900)]).toEqual([name, name, name]);
  expect(translate(`includes_${feeNameKey({} as ChosenArea, fee(900))}`)).toBe('Includes delivery fee');
});

it.each([
  ['says that the delivery fee is included if there is one', 5, 'includes_delivery_type_1_fee'],
  ['doesn’t mention a delivery fee of 0', 0, undefined],
])('the text below the cart’s total %s', (_, finalPriceWithTax, text) => {
  const config = { retailer: { settings: { includeDeliveryFeeInCart: true } } } as Config;
  const total = { ...emptyTotals(), deliveryCost: { ...emptyTotals().deliveryCost, finalPriceWithTax } };
  expect(includedFeeKey(config, {} as ChosenArea, { lines: fee(900), total })).toBe(text);
});

it.each([
  ['excludes products that are out of stock', undefined, 25],
  ['includes products that are out of stock if a placed order is being edited', 5, 32],
])('the price shown in the cart %s', (_, editOrderId, price) => {
  const deliveryCost = { ...emptyTotals().deliveryCost, finalPriceWithTax: 5 };
  const total = { ...emptyTotals(), finalPriceWithTax: 27, finalPriceForViewWithDeliveryFee: 32, deliveryCost };
  const line = { type: 1, quantity: 1, product: { id: 1 } };
  const lines = {
    10: { ...line, finalPriceWithTax: 20 },
    20: { ...line, finalPriceWithTax: 7, isProductOutOfStock: true },
  } as never;
  expect(priceWithFee({ lines, total, editOrderId })).toBe(price);
});
