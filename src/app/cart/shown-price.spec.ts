import type { ChosenArea } from '../areas/chosen-area';
import type { Config } from '../frame/config/config';
import { translate } from '../frame/filters/translate';
import { emptyTotals } from './totals';
import { feeIncluded, feeName, priceWithFee } from './shown-price';

it.each([
  [undefined, 'Delivery fee'],
  [1, 'Delivery fee'],
  [2, 'Pickup fee'],
  [3, 'Pickup fee'],
  [4, 'Pickup fee'],
  [5, 'Express delivery fee'],
])('the fee of an area of type %s is called "%s"', (deliveryTypeId, name) => {
  const chosen = { branch: {}, getBranchArea: () => ({ deliveryTypeId }) } as Partial<ChosenArea> as ChosenArea;
  expect(translate(feeName(chosen))).toBe(name);
  expect(translate(`includes_${feeName(chosen)}`)).toBe(`Includes ${name.toLowerCase()}`);
});

it.each([
  ['that the server has priced', 900, 'includes_delivery_type_1_fee'],
  ['that is on its way there', -1, undefined],
])('a total says that it includes a fee %s: %s', (_, id, text) => {
  const config = { retailer: { settings: { includeDeliveryFeeInCart: true } } } as Config;
  const chosen = { branch: {}, deliveryAreaPrice: 19.9, getBranchArea: () => ({ deliveryTypeId: 1 }) } as never;
  const lines = { 10: { type: 1, product: { id: 1 } }, fee: { type: 2, product: { id } } } as never;
  expect(feeIncluded(config, chosen, { lines, total: emptyTotals() })).toBe(text);
});

it.each([
  ['a new order is shown without what is out of stock', undefined, 25],
  ['an order in edit with all that it costs', 5, 32],
])('%s', (_, editOrderId, price) => {
  const deliveryCost = { ...emptyTotals().deliveryCost, finalPriceWithTax: 5 };
  const total = { ...emptyTotals(), finalPriceWithTax: 27, finalPriceForViewWithDeliveryFee: 32, deliveryCost };
  const line = { type: 1, quantity: 1, product: { id: 1 } };
  const lines = {
    10: { ...line, finalPriceWithTax: 20 },
    20: { ...line, finalPriceWithTax: 7, isProductOutOfStock: true },
  } as never;
  expect(priceWithFee({ lines, total, editOrderId })).toBe(price);
});
