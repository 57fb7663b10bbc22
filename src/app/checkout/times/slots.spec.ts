import { sortSlots } from '../../areas/slots';
import type { SlotDay, TimeSlot } from '../../areas/types';
import type { CartLine } from '../../cart/types';
import type { BranchArea, TimesDetails } from '../types';
import { findItemsLimitProblem } from './items-limit';
import { findChosenSlot, isChosenTimeAvailable, putFirst, deliveryChoicesOf } from './slots';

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

describe('the search for the chosen slot after all slots were loaded again', () => {
  it.each<[string, TimesDetails, string | undefined, number | undefined]>([
    ['finds the chosen slot and its day', { deliveryTime: slot(2) }, '2026-03-02', 2],
    [
      'finds the chosen day of a slot that exists every week',
      { deliveryDay: day('2026-03-09', []), deliveryTime: slot(2) },
      '2026-03-09',
      2,
    ],
    [
      'finds nothing if the chosen day is missing',
      { deliveryDay: day('2026-03-16', []), deliveryTime: slot(2) },
      undefined,
      undefined,
    ],
    ['finds a delivery within hours, with today as its day', { deliveryTime: slot(7) }, '2026-03-01', 7],
    ['finds nothing if the chosen slot is missing', { deliveryTime: slot(3) }, undefined, undefined],
    ['finds nothing if no slot was chosen', {}, undefined, undefined],
  ])('%s', (_, details, date, id) => {
    const { deliveryDay, deliveryTime } = findChosenSlot(details, branchArea);
    expect([deliveryDay?.date, deliveryTime?.id]).toEqual([date, id]);
  });

  it.each([
    ['delivery within hours', 2],
    ['delivery within days', 3],
    ['express delivery', 5],
  ] as const)('finds the chosen slot if the area has no others (%s)', (_, type) => {
    const [chosen, again] = [slot(9, 8, { type }), slot(9, 8, { type })];
    const only: BranchArea = { area: branchArea.area, times: { localDelivery: { [type]: again } } };
    const today = day('2026-03-01', [chosen], true);
    const found = findChosenSlot({ deliveryDay: today, deliveryTime: chosen }, only);
    expect(found).toEqual({ deliveryDay: today, deliveryTime: again });
    expect(isChosenTimeAvailable({ branchArea: only, ...found })).toBe(true);
  });

  it('finds nothing if the chosen express slot is full', () => {
    const chosen = slot(9, 8, { type: 5 });
    const full: BranchArea = { area: branchArea.area, times: { localDelivery: { 5: { ...chosen, isFull: true } } } };
    expect(findChosenSlot({ deliveryTime: chosen }, full)).toEqual({});
  });

  it('finds the chosen shipping option, which has no slot', () => {
    const chosen: TimesDetails = { deliveryChoice: 'shipping', deliveryDay: { ...post } };
    expect(findChosenSlot(chosen, branchArea)).toEqual({ deliveryDay: post });
  });
});

it.each<[string, boolean, TimesDetails]>([
  ['a slot of the area', true, { branchArea, deliveryDay: day('2026-03-02', []), deliveryTime: slot(2) }],
  [
    'a slot that the area doesn’t have',
    false,
    { branchArea, deliveryDay: day('2026-03-02', []), deliveryTime: slot(3) },
  ],
  ['a day without a slot', false, { branchArea, deliveryDay: day('2026-03-02', []) }],
  ['a shipping option of the area', true, { branchArea, deliveryChoice: 'shipping', deliveryDay: { ...post } }],
  ['no choice', false, {}],
])('accepts only a time that the area still offers (%s)', (_, isChosen, details) =>
  expect(isChosenTimeAvailable(details)).toBe(isChosen),
);

it('lists local delivery and shipping only if the area offers them', () => {
  expect([{ shipping: [post] }, { localDelivery: {}, shipping: [] }, {}].map(deliveryChoicesOf)).toEqual([
    ['shipping'],
    ['localDelivery'],
    [],
  ]);
});

it('can sort slots by the start time shown to shoppers instead of the real one', () => {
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
  expect(putFirst(today, quick)).toBe(quick);
  // Sorting may have moved the slot in the meantime.
  today.times.reverse();
  expect(putFirst(today, { ...quick })).toBe(quick);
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
