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
  ['changes on one device add up', [two, change(phone, 3, 1000), change(phone, -1, 2000)], 4, 4],
  ['a change adds to another device’s change of a minute ago', [two, change(laptop, 1, MINUTE)], 3, 3],
  [
    'a change may overwrite another device’s change of five seconds ago',
    [two, change(phone, 3, MINUTE), change(laptop, 1, MINUTE + 5000)],
    3,
    6,
  ],
  [
    'of two opposite changes on two devices at once, one may get lost',
    [two, change(phone, 1, MINUTE), change(laptop, -1, MINUTE + 1)],
    1,
    2,
  ],
  ['a change in an order being edited may have no effect', [two, change(phone, 3, MINUTE, { mayFail: true })], 2, 5],
  [
    'an action that may remove a product may also leave some or all of it',
    [two, change(phone, -Infinity, MINUTE, { mayFail: true }), change(phone, 1, 2 * MINUTE)],
    1,
    3,
  ],
  [
    'a change that is sent late may have no effect if another device changed the product meanwhile',
    [two, change(phone, 1, MINUTE, { sentAt: 9 * MINUTE }), change(laptop, 4, 5 * MINUTE)],
    6,
    7,
  ],
  [
    'if two devices remove one piece each, and one is offline, only one piece may be gone',
    [two, change(laptop, -1, MINUTE), change(phone, -1, MINUTE + 1000, { sentAt: 9 * MINUTE })],
    0,
    1,
  ],
  [
    'an added quantity counts even if it is sent hours later',
    [two, change(phone, 4, MINUTE, { sentAt: 2 * HOUR })],
    6,
    6,
  ],
  ['a new product counts even if it is sent hours later', [change(phone, 1, 0, { sentAt: 9 * HOUR })], 1, 1],
];

for (const [what, changes, least, most] of AMOUNTS) {
  test(`the simulation of shoppers calculates a product’s quantity from the changes on all devices (${what})`, () => {
    deepEqual(amountAfter(changes), { least, most });
  });
}

test('the simulation of shoppers accepts that a pickup point refuses the last product that was added', () => {
  let now = 0;
  const wants = new Wants(() => (now += MINUTE));
  const device = { isOffline: false };
  const putIn = (name: string) => wants.recordChange(name, { by: 1, device, mayFail: false });
  const least = (name: string) => wants.expectedAmount(name, Infinity).least;
  putIn('milk');
  const arrivedAt = now;
  wants.recordPossibleRefusal(device, arrivedAt);
  putIn('salad');
  wants.recordPossibleRefusal(device, arrivedAt);
  deepEqual([least('milk'), least('salad')], [1, 0]);
});

test('the simulation of shoppers accepts that an addition to an ordered product is lost if sent an hour late', () => {
  let now = 0;
  const wants = new Wants(() => now);
  const device = { isOffline: false };
  const putIn = (name: string) => wants.recordChange(name, { by: 1, device, mayFail: false });
  putIn('milk');
  const orderedAt = (now += MINUTE);
  device.isOffline = true;
  putIn('milk');
  putIn('salad');
  now += HOUR;
  wants.recordSending(device);
  deepEqual(wants.expectedAmount('milk', orderedAt), { least: 1, most: 2 });
  deepEqual(wants.expectedAmount('salad', Infinity), { least: 1, most: 1 });
});
