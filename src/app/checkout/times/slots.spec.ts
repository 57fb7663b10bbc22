import { sortSlots } from '../../areas/slots';
import type { SlotDay, TimeSlot } from '../../areas/types';
import type { CartLine } from '../../cart/types';
import type { BranchArea, TimesDetails } from '../types';
import { findItemsLimitProblem } from './items-limit';
import { findChosenSlot, isChosenTimeAvailable, putTypeFirst, deliveryChoicesOf } from './slots';

const slot = (id: number, hour = 8, more: Partial<TimeSlot> = {}): TimeSlot => ({
  id,
  type: 1,
  from: `2026-03-02T${String(hour).padStart(2, '0')}:00:00Z`,
  ...more,
});
const day = (date: string, times: TimeSlot[], isToday = false): SlotDay => ({ date, isToday, day: 1, times });
const post = { serviceName: 'Post', serviceCode: 'post', carrierCode: 'il', price: 25 };
const branchArea: BranchArea = {
  area: { id: 1, name: 'Here', deliveryTypeId: 1 },
  times: {
    localDelivery: {
      1: [day('2026-03-01', [slot(1)], true), day('2026-03-02', [slot(2)]), day('2026-03-09', [slot(2)])],
      2: slot(7, 8, { type: 2 }),
    },
    shipping: [{ ...post, carrierCode: 'abroad', price: 90 }, post],
  },
};

describe('after the slots are loaded again', () => {
  it.each<[string, TimesDetails, string | undefined, number | undefined]>([
    ['finds the chosen slot and its day', { deliveryTime: slot(2) }, '2026-03-02', 2],
    [
      'finds the slot on the chosen day if it exists every week',
      { deliveryDay: day('2026-03-09', []), deliveryTime: slot(2) },
      '2026-03-09',
      2,
    ],
    [
      'finds no slot if the chosen day is missing',
      { deliveryDay: day('2026-03-16', []), deliveryTime: slot(2) },
      undefined,
      undefined,
    ],
    ['finds the chosen delivery within a few hours, for today', { deliveryTime: slot(7) }, '2026-03-01', 7],
    ['finds no slot if the chosen one is missing', { deliveryTime: slot(3) }, undefined, undefined],
    ['finds no slot if none was chosen', {}, undefined, undefined],
  ])('%s', (_, details, date, id) => {
    const { deliveryDay, deliveryTime } = findChosenSlot(details, branchArea);
    expect([deliveryDay?.date, deliveryTime?.id]).toEqual([date, id]);
  });

  it.each([
    ['delivery within a few hours', 2],
    ['delivery within some days', 3],
    ['express delivery', 5],
  ] as const)('finds the chosen slot if it is the area’s only one: %s', (_, type) => {
    const [chosen, again] = [slot(9, 8, { type }), slot(9, 8, { type })];
    const only: BranchArea = { area: branchArea.area, times: { localDelivery: { [type]: again } } };
    const today = day('2026-03-01', [chosen], true);
    const found = findChosenSlot({ deliveryDay: today, deliveryTime: chosen }, only);
    expect(found).toEqual({ deliveryDay: today, deliveryTime: again });
    expect(isChosenTimeAvailable({ branchArea: only, ...found })).toBe(true);
  });

  it('doesn’t find the chosen express delivery if it is fully booked', () => {
    const chosen = slot(9, 8, { type: 5 });
    const full: BranchArea = { area: branchArea.area, times: { localDelivery: { 5: { ...chosen, isFull: true } } } };
    expect(findChosenSlot({ deliveryTime: chosen }, full)).toEqual({});
  });

  it('finds the delivery by post that the shopper has chosen', () => {
    const chosen: TimesDetails = { deliveryChoice: 'shipping', deliveryDay: { ...post } };
    expect(findChosenSlot(chosen, branchArea)).toEqual({ deliveryDay: post });
  });
});

it.each<[string, boolean, TimesDetails]>([
  [
    'accepts a slot that the area still offers',
    true,
    { branchArea, deliveryDay: day('2026-03-02', []), deliveryTime: slot(2) },
  ],
  [
    'rejects a slot that the area no longer offers',
    false,
    { branchArea, deliveryDay: day('2026-03-02', []), deliveryTime: slot(3) },
  ],
  ['rejects a day without a slot', false, { branchArea, deliveryDay: day('2026-03-02', []) }],
  [
    'accepts a delivery by post that the area still offers',
    true,
    { branchArea, deliveryChoice: 'shipping', deliveryDay: { ...post } },
  ],
  ['requires a slot', false, {}],
])('the checkout %s', (_, isChosen, details) => expect(isChosenTimeAvailable(details)).toBe(isChosen));

it('lists local delivery and delivery by post only if the area offers them', () => {
  expect(
    [{ shipping: [post] }, { localDelivery: {}, shipping: [post] }, { localDelivery: {}, shipping: [] }, {}].map(
      deliveryChoicesOf,
    ),
  ).toEqual([['shipping'], ['shipping'], ['localDelivery'], []]);
});

it('can sort slots by their displayed start time, which may differ from the real one', () => {
  const days = () => [
    day('2026-03-02', [slot(1, 12), slot(2, 10, { fromDisplay: '2026-03-02T14:00:00Z' }), slot(3, 9)]),
  ];
  const order = (isByDisplay: boolean) => sortSlots(days(), isByDisplay)[0].times.map(({ id }) => id);
  expect([order(false), order(true)]).toEqual([
    [3, 2, 1],
    [3, 1, 2],
  ]);
});

it('lists an express slot once, before the other slots of the day', () => {
  const today = day('2026-03-02', [slot(1)], true);
  const quick = slot(7, 8, { type: 5 });
  expect(putTypeFirst(today, quick)).toBe(quick);
  // Sorting may have moved the slot in the meantime.
  today.times.reverse();
  expect(putTypeFirst(today, { ...quick })).toBe(quick);
  expect(today.times.map(({ id }) => id)).toEqual([7, 1]);
});

it.each([
  ['with 2 products is accepted', 2, undefined],
  ['with 3 products is refused', 3, 'Here: Limited to 2 products'],
])('if the area accepts at most 2 products, a cart %s', (_, products, problem) => {
  const lines = Object.fromEntries(Array.from({ length: products }, (_, id) => [id, { type: 1 } as CartLine]));
  const branch = { areas: [{ id: 1, name: 'Here', deliveryTypeId: 2, deliveryItemsLimit: 2 }] };
  const found = findItemsLimitProblem(branchArea, { branch } as never, { lines });
  expect(found?.msg?.split('.')[0]).toBe(problem);
});
