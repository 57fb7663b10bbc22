import type { IndexedArea } from '../types';
import { pickFirstPerBranch } from './found-areas';

const area = (id: number, branchId: number, deliveryTypeId: 1 | 2 | 5, times: IndexedArea['times'] = []) =>
  ({ id, deliveryTypeId, times, branch: { id: branchId } }) as IndexedArea;

it('lists each branch only once, even if the search has found several of its areas', () => {
  const found = pickFirstPerBranch([area(1, 12, 1), area(2, 3, 5), area(3, 3, 1), area(4, 7, 1)]);
  expect(found.areas.map(({ id }) => id)).toEqual([2, 4, 1]);
  expect(found.scheduled.get(3)?.id).toBe(3);
});

it('offers express delivery only during its slot, and only if that isn’t full', () => {
  const at = (hour: number) => `2026-03-06T${String(hour).padStart(2, '0')}:00:00Z`;
  const slot = (from: number, to: number, isFull = false) => ({ newFrom: at(from), newTo: at(to), isFull });
  const noon = new Date('2026-03-06T12:00:00').getTime();
  const cases: [IndexedArea['times'], boolean][] = [
    [[], false],
    [[slot(9, 23)], true],
    [[slot(13, 15)], false],
    [[slot(9, 23, true)], false],
    [[slot(9, 23), slot(13, 15, true)], false],
  ];
  for (const [times, isOffered] of cases)
    expect(pickFirstPerBranch([area(1, 1, 5, times)], noon).express.has(1)).toBe(isOffered);
});
