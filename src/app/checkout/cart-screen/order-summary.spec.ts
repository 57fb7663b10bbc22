import { display, setDisplay } from '../../frame/filters/display';
import { orderSummary } from './order-summary';

it.each([
  ['Israel', '₪', 'Wednesday 06/03', '00:30 - 02:00'],
  ['America', '$', 'Wednesday 03/06', '12:30\u00a0AM - 2:00\u00a0AM'],
])('the summary of an updated order shows date and time as usual in %s', (_, currencySymbol, day, time) => {
  display.currencySymbol = currencySymbol;
  const slot = { shippingTimeFrom: '2030-03-06T00:30:00.000Z', shippingTimeTo: '2030-03-06T02:00:00.000Z' };
  const lines = [
    { id: 1, type: 1 as const, actualQuantity: 1.1 },
    { id: 3, type: 1 as const, actualQuantity: 2.2 },
    { id: 2, type: 5 as const, totalPrice: 4 },
  ];
  const summary = orderSummary({
    id: 7,
    ...slot,
    lines,
    totalAmount: 84,
    deliveryFee: 20,
    totalTax: 10,
    paymentData: {
      mainPayment: { paymentMethodId: 2, lastFourDigits: '7788' },
      secondaryPayments: [{ paymentMethodId: 10, amountCharged: 0, initialAmount: 30 }],
    },
  });
  expect([summary.day, summary.time]).toEqual([day, time]);
  expect(summary.columns.flat().map(({ text, value }) => `${text}: ${value}`)).toEqual([
    'Items: 3.3',
    'Subtotal: 50.00',
    'Delivery fee: 20.00',
    'Service fee: 4.00',
    'Tax: 10.00',
    'Total (estimated): 84.00',
    'Credit Card: ****7788',
    'Tav Plus: 30.00',
  ]);
});

it('the summary of an updated order shows three decimals in Kuwait', () => {
  setDisplay({ ...display, retailer: { currencyMinorUnit: 0.001 } });
  const [[, subtotal]] = orderSummary({ id: 7, totalAmount: 1.255 }).columns;
  expect(subtotal.value).toBe('1.255');
});

it('the summary of an updated order without a slot says within how many days it is delivered', () => {
  const time = {
    deliveryTimeTypeId: 3 as const,
    deliveryTimeDaysRange: 4,
    shippingTimeFrom: '2030-03-06T00:00:00.000Z',
  };
  expect(orderSummary({ id: 7, ...time })).toMatchObject({ day: '', time: 'Within 4 business days' });
});
