import type { AreaTimes } from '../../areas/types';
import { resumedCheckout, startOfSlotWeek } from './resume';

// A Wednesday.
const now = '2026-03-04T15:00:00Z';

it.each([
  ['for the whole week of the delivery, from Sunday on', '2026-03-18T00:00:00Z', '2026-03-15'],
  ['from today on if the delivery is this week', '2026-03-06T00:00:00Z', '2026-03-04'],
  ['from today on if the delivery is today', '2026-03-04T00:00:00Z', '2026-03-04'],
  ['from the chosen day on if that day is in the past', '2026-02-27T00:00:00Z', '2026-02-27'],
  ['from today on if no day was chosen', undefined, '2026-03-04'],
])('after an unfinished payment, the shopper sees the slots %s', (_, day, start) => {
  expect(startOfSlotWeek(day, new Date(now))).toBe(`${start}T00:00:00.000Z`);
});

const slot = { id: 5, type: 1 as const };
const day = { date: '2026-03-05T00:00:00Z', isToday: false, day: 4, times: [slot] };
const area: AreaTimes = {
  id: 101,
  name: 'Tel Aviv',
  deliveryTypeId: 1,
  timesObject: {
    times: {
      localDelivery: { 1: [day] },
      shipping: [{ serviceName: 'Post', serviceCode: 'post', carrierCode: 'national', price: 5 }],
    },
  },
};

it.each([
  [
    'to the payment if the chosen slot is still available',
    'payment',
    { deliveryTimeId: 5 },
    { deliveryChoice: 'localDelivery', deliveryDay: day, deliveryTime: slot },
  ],
  [
    'to the choice of a slot if the chosen one is no longer available',
    'times',
    { deliveryTimeId: 6, shippingCarrierCode: '77' },
    { deliveryChoice: 'localDelivery', shippingCarrierCode: '77', isTimeGone: true },
  ],
  [
    'to the payment if the order is sent by post',
    'payment',
    { shippingServiceCode: 'post', shippingCarrierCode: 'national' },
    { deliveryChoice: 'shipping', deliveryDay: { serviceCode: 'post' } },
  ],
])('after an unfinished payment, the shopper returns %s', (_, step, options, timesDetails) => {
  const payments = [
    { methodId: 11, amount: 5 },
    { methodId: 34, amount: 20, token: 'gift', lastFourDigits: '0004' },
    { methodId: 3, isMain: true, token: 'account' },
  ] as const;
  // The next request for an order needs address and phone again.
  const address = { street: 'Dizengoff St', countryCode: 'IL' };
  const phoneNumberObject = { phoneNumber: '050', countryCode: '972' };
  const request = { ...options, payments: [...payments], phoneNumber: '050', phoneNumberObject, address };
  expect(resumedCheckout(request, area)).toMatchObject({
    method: 'delivery',
    state: `app.cart.checkout.process.${step}`,
    addressDetails: { phone: '050', ...address },
    mobilePhone: phoneNumberObject,
    paymentDetails: {
      paymentMethod: 'StoreCredit',
      storeCredit: 'account',
      giftCards: { 34: { amount: 20, token: 'gift' } },
    },
    timesDetails,
  });
});
