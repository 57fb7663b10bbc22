import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ebtEligibleAmounts } from '../src/app/cart/ebt.ts';
import type { CartTotals, ServerCartAnswer } from '../src/app/cart/types.ts';
import { basicBill } from '../src/app/payments/bill.ts';
import { leftToPay } from '../src/app/payments/cashback.ts';
import { calculateEBTAmounts, lowerToLimits } from '../src/app/payments/ebt-amounts.ts';
import type { PaymentMethodId, PaymentMethodName } from '../src/app/payments/methods.ts';
import { orderPayments } from '../src/app/payments/order-payments.ts';
import type { PaymentDetails } from '../src/app/payments/types.ts';
import { type Row, type Sums, costRows, paymentRows, totalAfterPoints } from '../src/app/checkout/summary/rows.ts';
import { priceCart } from '../src/testing/priced.ts';
import { seededRandom } from '../src/testing/random.ts';
import { freeSlots } from './areas.ts';
import { type DemoOptions, createDemo } from './server.ts';
import { heron } from './shops.ts';

const next = seededRandom(1);
const random = (below: number) => Math.floor(next() * below);
const pick = <T>(values: readonly T[]): T => values[random(values.length)];
const cents = (amount: number) => Math.round(amount * 100) / 100;

/** Returns random payment details for an order with this total. */
function choose(total: CartTotals): PaymentDetails {
  const paymentMethod: PaymentMethodName = pick(['CreditCard', 'EBT', 'TavPlus']);
  const details: PaymentDetails = { paymentMethod, isUsedCashbackPoints: !random(2), userPointsToCashback: random(80) };
  details.userCashbackLoyalty = { id: 1, loyaltyClubId: 1 };
  if (paymentMethod === 'EBT') details.ebt = { fsAmount: random(9000) / 100, cbAmount: random(9000) / 100 };
  for (const methodId of [34, 24] as PaymentMethodId[]) {
    const amount = cents(Math.min(random(9000) / 100, leftToPay(details, basicBill(total))));
    if (paymentMethod !== 'EBT' && amount)
      details.giftCards = { ...details.giftCards, [methodId]: { methodId, amount } };
  }
  if (paymentMethod === 'TavPlus') details.tavPlusCard = { amount: random(9000) / 100 };
  return details;
}

const order = {
  ...{ areaId: 101, deliveryMethod: 1, phoneNumber: '1', phoneNumberObject: {}, customPhoneValidation: false },
  ...{ languageId: 2, geoCoordinates: {}, friendlyName: 'Dana', substitutePreferences: 1, leaveByTheDoor: false },
  address: { city: 'Tel Aviv', isNewAddressVersion: true },
};

/** Places an order whose payment was chosen before another device removed products from the cart. */
async function checkOut({ state, server }: Awaited<ReturnType<typeof createDemo>>) {
  const { id: retailer, isRegularPriceWithTax } = state.retailer as { id?: unknown; isRegularPriceWithTax?: unknown };
  const post = async (path: string, payload: object) => {
    const url = `/v2/retailers/${retailer}/branches/1/${path}?appId=3`;
    return server.inject({ method: 'POST', url, payload, headers: { authorization: 'Bearer t' } });
  };
  const read = async (lines: object[]) => {
    const { cart } = (await post('carts', { lines })).json() as ServerCartAnswer;
    return { id: cart!.id, ...priceCart(cart!, !!isRegularPriceWithTax) };
  };
  const products = state.products.filter(({ branch }) => branch.isVisible && !branch.isOutOfStock);
  const lines = Array.from({ length: 2 + random(5) }, () => {
    const { id, isWeighable } = pick(products);
    const quantity = isWeighable ? (1 + random(60)) / 20 : 1 + random(4);
    return { retailerProductId: id, type: 1, quantity, soldBy: isWeighable ? 'Weight' : null };
  });
  const fee = { retailerProductId: -1, type: 2, quantity: 1, areaId: order.areaId };
  const payment = choose((await read([...lines, fee])).total);
  const { id: cartId, lines: left, total } = await read([lines[0], fee]);

  const eligible = ebtEligibleAmounts(left);
  if (payment.ebt) lowerToLimits(payment.ebt, eligible);
  const ebt = payment.ebt && calculateEBTAmounts(payment.ebt, eligible);
  const { taxSaved, deposit } = ebt?.total ?? {};
  const bill = { ...basicBill(total), taxSaved, deposit };
  const sums = { total, bill, payment, ebt, isEbtCashAllowed: true } as Sums;

  const area = state.retailer.branches[0].areas.find(({ id }) => id === order.areaId)!;
  const [{ id: deliveryTimeId }] = freeSlots(state, area);
  const payments = orderPayments(payment, bill, true);
  const sent = { ...order, cartId, payments, deliveryTimeId, taxSaved, ebtWeightDeposit: deposit };
  const answer = await post('users/501/_checkout', sent);
  return { sums, answer, placed: state.orders.at(-1)! };
}

/** Returns the amounts of the rows, in cents. */
const amounts = (rows: Row[]) => rows.map(({ amount }) => Math.round(Number(amount.replace(/[^\d.-]/g, '')) * 100));
const sum = (all: number[]) => all.reduce((total, each) => total + each, 0);

for (const [name, options] of Object.entries<DemoOptions>({ 'prices include tax': {}, 'tax is added': heron })) {
  test(`the sample back end charges the amounts that the checkout shows (${name})`, async () => {
    const demo = await createDemo(options);
    demo.state.sessions.set('t', 501);
    for (const { branch } of demo.state.products) {
      Object.assign(branch, { isEbtEligible: !random(2), isEbtCashEligible: !random(2) });
    }
    for (let run = 0; run < 150; run++) {
      const { sums, answer, placed } = await checkOut(demo);
      const [costs, shares] = [costRows(sums), paymentRows(sums)];
      const what = JSON.stringify({ payment: sums.payment, bill: sums.bill, costs, shares });
      assert.equal(answer.statusCode, 200, `${answer.body} ${what}`);
      const { mainPayment, ebtSNAPPayment, ebtCashPayment, secondaryPayments = [] } = placed.paymentData!;
      const isPoints = ({ paymentMethodId }: { paymentMethodId?: number }) => paymentMethodId === 11;
      const charged = [
        mainPayment,
        ebtSNAPPayment,
        ebtCashPayment,
        ...secondaryPayments.filter(each => !isPoints(each)),
      ];
      const inCents = charged.map(part => Math.round((part?.initialAmount ?? 0) * 100)).filter(Boolean);
      assert.deepEqual(amounts(shares).filter(Boolean).sort(), inCents.sort(), what);
      // The checkout lists the points as a negative cost, so the costs add up to what is left after them.
      const due = Math.round(totalAfterPoints(sums) * 100);
      assert.deepEqual([sum(amounts(costs)), sum(amounts(shares))], [due, due], what);
    }
    await demo.server.close();
  });
}

test('a cancelled order gives back all the points that it has cost', async () => {
  const demo = await createDemo();
  const { coupons, carts, sessions, shoppers } = demo.state;
  const shopper = shoppers.find(({ id }) => id === 501)!;
  sessions.set('t', shopper.id);
  shopper.points = 5000;
  // The coupon in the shopper's other cart isn't part of the order.
  const retailerProductId = coupons.find(({ points }) => points)!.coupon!.id;
  carts.set(1, { id: 1, owner: shopper.id, lines: new Map([['coupon', { retailerProductId, quantity: 1, type: 3 }]]) });
  const { placed } = await checkOut(demo);
  const url = `/v2/retailers/1/branches/1/users/501/orders/${placed.id}/_cancel?appId=3`;
  await demo.server.inject({ method: 'POST', url, headers: { authorization: 'Bearer t' } });
  assert.deepEqual([placed.statusId, shopper.points], [4, 5000]);
  await demo.server.close();
});
