import type { Cart } from '../../cart/cart';
import { shownAmount } from '../amounts';
import { countItems, groupLines, lacksChosenProperty } from './order-lines';
import { paymentRows } from './order-payment/payment-rows';
import { canPick, toPickableItem } from './single-order/picked-line';
import { isDelivery, shortSlotText } from '../slot-text';
import { display, setDisplay } from '../../frame/filters/display';
import type { Order, OrderLine } from '../types';

const line = (id: number, more: Partial<OrderLine> = {}): OrderLine => ({
  id,
  type: 1,
  categoryName: 'Dairy',
  ...more,
});

it('finds the products of an order for which a property, such as “sliced”, still has to be chosen', () => {
  const product = { id: 1, productProperties: [{ values: [] }] } as unknown as OrderLine['product'];
  const lines = [{}, { productPropertyValueId: 10 }, { productPropertyValue: { id: 10 } }];
  expect(lines.map(chosen => lacksChosenProperty(line(1, { product, ...chosen })))).toEqual([true, false, false]);
});

it.each([
  ['can be bought again if it is available', false, true],
  ['can’t be bought again while it is out of stock, even if the retailer keeps it in carts', true, false],
])('a product of an order %s', (_, isOutOfStock, canBuy) => {
  setDisplay({ ...display, retailer: { settings: { doNotRemoveTemporarilyMissingItems: true } } });
  const branch = { isActive: true, isVisible: true, isOutOfStock };
  const product = { id: 1, branch, family: { categoriesPaths: [[]] } } as unknown as OrderLine['product'];
  const [{ lines }] = groupLines([line(1, { product, quantity: 1 })]);
  expect(canPick({ lines: {} } as Cart, toPickableItem(lines[0])!)).toBe(canBuy);
});

it('offers the exact weight of an order again, such as 1 1/8 lb', () => {
  const product = { id: 1, isWeighable: true } as OrderLine['product'];
  const [{ lines }] = groupLines([line(1, { product, quantity: 1.125 })]);
  expect(toPickableItem(lines[0])!.quantity).toBe(1.125);
});

it('lists the products of an order by category', () => {
  const lines = [
    line(1, { index: 3 }),
    line(2, { isPseudo: true, categoryName: undefined, index: 9 }),
    line(3, { index: 7, substituteId: 2, substitute: true, categoryName: 'Plants' }),
    line(4, { index: 2, substituteId: 2, substitute: true, categoryName: 'Plants' }),
    line(5, { type: 6 }),
    line(6, { index: 8, status: 3 }),
    line(7, { isPseudo: true, categoryName: 'Plants', index: 1 }),
    line(8, { type: 3, categoryName: undefined }),
    line(9, { type: 2, categoryName: undefined }),
  ];
  const groups = groupLines(lines).map(({ name, lines }) => [name, ...lines.map(({ id }) => id)]);
  expect(groups).toEqual([
    ['', 9],
    ['Dairy', 6, 1],
    ['Plants', 2, 3, 4, 7],
    ['Coupons', 8],
  ]);
  expect(countItems(lines)).toBe(3);
});

const sums = { totalAmount: 100, ebtSnapTaxSaved: 4, ebtWeightDeposit: 2, overallCharged: 91 };

it.each<[string, Partial<Order>, number]>([
  ['the estimated price if the order is new', { statusId: 1 }, 98],
  [
    'the charged amount if some products of a new order are already charged',
    { statusId: 1, aisleStatuses: [{ status: 2 }] },
    91,
  ],
  ['the charged amount if the order is delivered', { statusId: 3 }, 91],
  [
    'the value of amountCharged if the order has no other charged amount',
    { statusId: 3, overallCharged: undefined, amountCharged: 90 },
    90,
  ],
  ['the estimated price if the order is cancelled', { statusId: 4 }, 98],
])('the amount shown for an order is %s', (_name, order, amount) =>
  expect(shownAmount({ id: 1, ...sums, ...order })).toBe(amount),
);

it.each<[string, Partial<Order>, object, string]>([
  ['start and end of the slot in the shop’s local time', {}, {}, '02/03/2026 22:00 - 23:30'],
  [
    'the number of business days for a delivery within days',
    { deliveryTimeTypeId: 3, deliveryTimeDaysRange: 4 },
    {},
    '02/03/2026 + 4 business days',
  ],
  [
    'only the start of a delivery if the retailer promises it within two hours',
    {},
    { twoHourLaw: true },
    '02/03/2026 21:30',
  ],
  [
    'start and end of a pickup even if the retailer promises deliveries within two hours',
    { branchDeliveryTypeId: 2 },
    { twoHourLaw: true },
    '02/03/2026 22:00 - 23:30',
  ],
])('the order history shows %s', (_name, more, retailer, text) => {
  setDisplay({ ...display, retailer });
  const order: Partial<Order> = {
    branchDeliveryTypeId: 1,
    shippingTimeFrom: '2026-03-02T22:00:00Z',
    shippingTimeTo: '2026-03-02T23:30:00Z',
    shippingTimeFromDisplay: '2026-03-02T21:30:00Z',
    ...more,
  };
  expect(shortSlotText(order)).toBe(text);
});

it.each([
  ['a delivery if it is delivered to the door', 1, true],
  ['a pickup if the shopper picks it up', 2, false],
  ['a delivery if it was bought in a branch with Pick & Go', 3, true],
] as const)('an order counts as %s', (_name, branchDeliveryTypeId, isBrought) =>
  expect(isDelivery({ branchDeliveryTypeId })).toBe(isBrought),
);

it('shows the credit card charge, unless the order was cancelled', () => {
  setDisplay({ ...display, retailer: {} });
  const order = { id: 1, paymentData: { mainPayment: { paymentMethodId: 2, initialAmount: 98 } } } as Order;
  const charged = [1, 4].map(statusId =>
    paymentRows({ ...order, statusId } as Order, 5, true).filter(({ label }) => label === 'Credit card charge'),
  );
  expect(charged).toEqual([[{ label: 'Credit card charge', value: '98.00' }], []]);
});

it.each([
  ['what each gift card has paid if the order is charged', 15, ['15.00', '0.00']],
  ['what each gift card will pay if the order isn’t charged yet', undefined, ['20.00', '20.00']],
])('the payment details of an order show %s', (_, overallCharged, amounts) => {
  setDisplay({ ...display, retailer: {} });
  const paid = overallCharged ? [overallCharged, 0] : [0, 0];
  const secondaryPayments = paid.map(amountCharged => ({ paymentMethodId: 10, amountCharged, initialAmount: 20 }));
  const rows = paymentRows({ id: 1, overallCharged, paymentData: { secondaryPayments } } as Order, 5, true);
  expect(rows.slice(-2).map(({ value }) => value)).toEqual(amounts);
});

it('the payment details of a packed order list the charges and refunds of an EBT card', () => {
  setDisplay({ ...display, retailer: {} });
  const order: Order = {
    id: 1,
    statusId: 2,
    ...sums,
    paymentData: {
      ebtPayment: { lastFourDigits: '0007' },
      ebtSNAPPayment: { preAuthAmount: 40, amountCharged: 35.5 },
      ebtCashPayment: { preAuthAmount: 10, amountCharged: null },
    },
  };
  const rows = paymentRows(order, 5, true).map(({ label, value }) => `${label} ${value}`);
  expect(rows).toEqual([
    'Items 5',
    'Subtotal 104.00',
    'Delivery fee 0.00',
    'Tax -4.00',
    'Total 91.00',
    'EBT card **** 0007',
    'EBT SNAP charge 40.00',
    'EBT cash charge 10.00',
    'EBT finalized amount 35.50',
    'EBT SNAP refund 4.50',
  ]);
  expect(paymentRows({ ...order, statusId: 1 }, 5, false).map(({ label }) => label)).toEqual(['Total (estimated)']);
  const placed = paymentRows({ ...order, statusId: 1 }, 5, true).map(({ label, value }) => `${label} ${value}`);
  expect(placed.slice(0, 2)).toEqual(['Subtotal 102.00', 'Includes 10% weight debit 2.00']);
});
