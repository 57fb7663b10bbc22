import { createCart, product } from '../../testing/cart';
import { deliveryDate } from './irrelevant-sales';
import type { Gift, ServerLine } from './types';

const slot = { typeId: 1, newFrom: '2031-05-03T08:00:00Z', newTo: '2031-05-03T10:00:00Z' } as const;
const sold = { family: { id: 1, categoriesPaths: [[]] } };
const weekdays = {
  productTagsData: [{ id: 1, typeId: 9, isActive: true, sellDaysType: 1, sellDaysAvailableWeekdays: [1, 2, 3] }],
};

/** Creates a cart for which the back end always returns these lines. */
async function start(lines: (Partial<ServerLine> & { product: ReturnType<typeof product> })[], settings = {}) {
  localStorage.setItem('serverCartId', '7');
  const all = lines.map(line => ({ retailerProductId: line.product.id as number, quantity: 1, ...line }));
  const made = createCart({
    config: { retailer: { settings } },
    answer: async ({ url }) =>
      url.includes('/carts') ? { cart: { id: 7, lines: all } } : ([{ id: 'answered' }] as never),
  });
  await vi.advanceTimersByTimeAsync(0);
  const check = async (...args: Parameters<typeof made.cart.checkIrrelevantSales>) => {
    const result = made.cart.checkIrrelevantSales(...args);
    await vi.dynamicImportSettled();
    await vi.advanceTimersByTimeAsync(600);
    return result;
  };
  return { ...made, check };
}

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
});

it('checkIrrelevantSales returns null if everything in the cart is available at the delivery time', async () => {
  const { check, requests } = await start([{ product: product(1, {}, sold) }]);
  expect(await check(slot)).toBeNull();
  expect(requests).toHaveLength(1);
});

it('finds products in the cart that are out of stock, or not sold on the day of the delivery', async () => {
  const late = product(1, {}, { ...sold, ...weekdays });
  const { check } = await start([{ product: late }, { product: product(2) }, { product: product(3, {}, sold) }]);
  const result = await check(slot);
  expect(result?.expiredInfo.sellDates.map(({ id }) => id)).toEqual(['10']);
  expect(result?.outOfStockLines.map(({ id }) => id)).toEqual(['20']);
});

it('finds specials and coupons in the cart that end before the delivery', async () => {
  const gift = (id: number, endDate = '2031-05-01T00:00:00Z'): Gift => ({ promotion: { id, endDate }, discount: 2 });
  const of = (id: number, ...gifts: Gift[]) => ({
    product: product(id, { specials: [{ id: 5 }] }, sold),
    gifts,
    totalGifts: 2,
  });
  const { check, requests } = await start([of(1, gift(5)), of(2, gift(5), gift(6, '2031-05-03T00:00:00Z'))]);
  const result = await check(slot);
  expect(result?.expiredInfo.special).toMatchObject([{ id: 5 }]);
  expect(result?.expiredInfo.coupon).toEqual([{ id: 'answered' }]);
  expect(requests[1].data?.timeTravel).toEqual({ date: '2031-05-03T10:00:00.000Z', override: false });
  expect(requests[2].url).toMatch(/coupons\/6$/);
});

it('prices a slot that ends at midnight for the day on which it begins', () => {
  const late = { typeId: 1, newFrom: '2031-05-03T22:00:00Z', newTo: '2031-05-04T00:00:00Z' } as const;
  expect(deliveryDate(late)).toEqual(new Date('2031-05-03T23:59:00Z'));
});
