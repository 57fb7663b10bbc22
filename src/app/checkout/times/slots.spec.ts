import { sortSlots } from '../../areas/slots';
import type { SlotDay, TimeSlot } from '../../areas/types';
import type { CartLine } from '../../cart/types';
import type { BranchArea, TimesDetails } from '../types';
import { findItemsLimit } from './items-limit';
import { findAgain, hasTime, putFirst, waysOf } from './slots';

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

describe('what was chosen is found in the new records of an area', () => {
  it.each<[string, TimesDetails, string | undefined, number | undefined]>([
    ['a slot with its day', { deliveryTime: slot(2) }, '2026-03-02', 2],
    ['the same slot a week later', { deliveryDay: day('2026-03-09', []), deliveryTime: slot(2) }, '2026-03-09', 2],
    [
      'nothing on another day than the chosen',
      { deliveryDay: day('2026-03-16', []), deliveryTime: slot(2) },
      undefined,
      undefined,
    ],
    ['a delivery within hours, today', { deliveryTime: slot(7) }, '2026-03-01', 7],
    ['nothing of a slot that is taken', { deliveryTime: slot(3) }, undefined, undefined],
    ['nothing without a choice', {}, undefined, undefined],
  ])('%s', (_, details, date, id) => {
    const { deliveryDay, deliveryTime } = findAgain(details, branchArea);
    expect([deliveryDay?.date, deliveryTime?.id]).toEqual([date, id]);
  });

  it.each([2, 3, 5] as const)('a free slot of type %i of an area that has no others', type => {
    const [chosen, again] = [slot(9, 8, { type }), slot(9, 8, { type })];
    const only: BranchArea = { area: branchArea.area, times: { localDelivery: { [type]: again } } };
    const today = day('2026-03-01', [chosen], true);
    const found = findAgain({ deliveryDay: today, deliveryTime: chosen }, only);
    expect(found).toEqual({ deliveryDay: today, deliveryTime: again });
    expect(hasTime({ branchArea: only, ...found })).toBe(true);
  });

  it('nothing of express delivery that is full by now', () => {
    const chosen = slot(9, 8, { type: 5 });
    const full: BranchArea = { area: branchArea.area, times: { localDelivery: { 5: { ...chosen, isFull: true } } } };
    expect(findAgain({ deliveryTime: chosen }, full)).toEqual({});
  });

  it('a way to ship, without a slot', () => {
    const chosen: TimesDetails = { deliveryChoice: 'shipping', deliveryDay: { ...post } };
    expect(findAgain(chosen, branchArea)).toEqual({ deliveryDay: post });
  });
});

it.each<[string, boolean, TimesDetails]>([
  ['a slot of the area', true, { branchArea, deliveryDay: day('2026-03-02', []), deliveryTime: slot(2) }],
  ['one of another area', false, { branchArea, deliveryDay: day('2026-03-02', []), deliveryTime: slot(3) }],
  ['a day without a slot', false, { branchArea, deliveryDay: day('2026-03-02', []) }],
  ['a carrier of the area', true, { branchArea, deliveryChoice: 'shipping', deliveryDay: { ...post } }],
  ['none yet', false, {}],
])('%s is a chosen time: %s', (_, isChosen, details) => expect(hasTime(details)).toBe(isChosen));

it('an area without slots ships, and one without carriers doesn’t', () => {
  expect([{ shipping: [post] }, { localDelivery: {}, shipping: [] }, {}].map(waysOf)).toEqual([
    ['shipping'],
    ['localDelivery'],
    [],
  ]);
});

it('slots come by their start, or by the start that is shown', () => {
  const days = () => [
    day('2026-03-02', [slot(1, 12), slot(2, 10, { fromDisplay: '2026-03-02T14:00:00Z' }), slot(3, 9)]),
  ];
  const order = (isByDisplay: boolean) => sortSlots(days(), isByDisplay)[0].times.map(({ id }) => id);
  expect([order(false), order(true)]).toEqual([
    [3, 2, 1],
    [3, 1, 2],
  ]);
});

it('a quick delivery stands first, once', () => {
  const today = day('2026-03-02', [slot(1)], true);
  const quick = slot(7, 8, { type: 5 });
  expect(putFirst(today, quick)).toBe(quick);
  // They have been sorted since.
  today.times.reverse();
  expect(putFirst(today, { ...quick })).toBe(quick);
  expect(today.times.map(({ id }) => id)).toEqual([7, 1]);
});

it.each([
  ['fits', 2, undefined],
  ['has one too many', 3, 'Here: Limited to 2 products'],
])('a cart that %s is told so where it is to be fetched', (_, products, problem) => {
  const lines = Object.fromEntries(Array.from({ length: products }, (_, id) => [id, { type: 1 } as CartLine]));
  const branch = { areas: [{ id: 1, name: 'Here', deliveryTypeId: 2, deliveryItemsLimit: 2 }] };
  const found = findItemsLimit(branchArea, { branch } as never, { lines });
  expect(found?.msg?.split('.')[0]).toBe(problem);
});
