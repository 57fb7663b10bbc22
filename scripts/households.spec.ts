import { deepEqual } from 'node:assert/strict';
import test from 'node:test';
import { type Change, HOUR, Wants, amountAfter } from './households/wants.ts';

const [phone, laptop] = [{}, {}];
const MINUTE = 60_000;
const change = (device: object, by: number, at: number, more: Partial<Change> = {}) => ({
  device,
  by,
  at,
  sentAt: at,
  ...more,
});
const two = change(phone, 2, 0);

const AMOUNTS: [what: string, changes: Change[], least: number, most: number][] = [
  ['what one device puts in and takes out', [two, change(phone, 3, 1000), change(phone, -1, 2000)], 4, 4],
  ['one more on a device that had time to hear of the others', [two, change(laptop, 1, MINUTE)], 3, 3],
  [
    'one more on a device that may not know of them yet',
    [two, change(phone, 3, MINUTE), change(laptop, 1, MINUTE + 5000)],
    3,
    6,
  ],
  [
    'one that is taken out while another is put in',
    [two, change(phone, 1, MINUTE), change(laptop, -1, MINUTE + 1)],
    1,
    2,
  ],
  ['more for an order whose edit may be given up', [two, change(phone, 3, MINUTE, { mayFail: true })], 2, 5],
  [
    'all that is given up',
    [two, change(phone, -Infinity, MINUTE, { mayFail: true }), change(phone, 1, 2 * MINUTE)],
    1,
    3,
  ],
  [
    'what is told later than what another device has done since',
    [two, change(phone, 1, MINUTE, { sentAt: 9 * MINUTE }), change(laptop, 4, 5 * MINUTE)],
    6,
    7,
  ],
  [
    'one that two devices take out at once, of which one tells later',
    [two, change(laptop, -1, MINUTE), change(phone, -1, MINUTE + 1000, { sentAt: 9 * MINUTE })],
    0,
    1,
  ],
  ['more that is told hours later', [two, change(phone, 4, MINUTE, { sentAt: 2 * HOUR })], 6, 6],
  ['a product that is told of hours later', [change(phone, 1, 0, { sentAt: 9 * HOUR })], 1, 1],
];

for (const [what, changes, least, most] of AMOUNTS) {
  test(`households know how many there have to be after ${what}`, () => {
    deepEqual(amountAfter(changes), { least, most });
  });
}

test('the households script expects a product brought to a pickup point, but not one refused there', () => {
  let now = 0;
  const wants = new Wants(() => (now += MINUTE));
  const device = { isOffline: false };
  const putIn = (name: string) => wants.change(name, { by: 1, device, mayFail: false });
  const least = (name: string) => wants.amount(name, Infinity).least;
  putIn('milk');
  const arrivedAt = now;
  wants.refuse(device, arrivedAt);
  putIn('salad');
  wants.refuse(device, arrivedAt);
  deepEqual([least('milk'), least('salad')], [1, 0]);
});

test('an hour late, the households script still expects a new product, but not more of an ordered one', () => {
  let now = 0;
  const wants = new Wants(() => now);
  const device = { isOffline: false };
  const putIn = (name: string) => wants.change(name, { by: 1, device, mayFail: false });
  putIn('milk');
  const orderedAt = (now += MINUTE);
  device.isOffline = true;
  putIn('milk');
  putIn('salad');
  now += HOUR;
  wants.tell(device);
  deepEqual(wants.amount('milk', orderedAt), { least: 1, most: 2 });
  deepEqual(wants.amount('salad', Infinity), { least: 1, most: 1 });
});
