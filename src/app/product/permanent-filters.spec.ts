import { TestBed } from '@angular/core/testing';
import { Events } from '../frame/events';
import { PermanentFilters } from './permanent-filters';

const KEY = 'zentaro-permanentFilters';

function setUp(stored?: string) {
  localStorage.clear();
  if (stored) localStorage.setItem(KEY, stored);
  const filters = TestBed.inject(PermanentFilters);
  const told: number[][] = [];
  filters.subscribe(changed => void told.push(changed));
  return { filters, told };
}

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

it('several quick changes of the filters notify the listeners only once', async () => {
  const { filters, told } = setUp('{"1":[2560,1088]}');
  const done = [filters.addProductTagFilter(5), filters.removeProductTagFilter(5)];
  await vi.advanceTimersByTimeAsync(90);
  done.push(filters.addProductTagsFilters([1088], true));
  expect(filters.productTags).toEqual([1088]);
  await vi.advanceTimersByTimeAsync(90);
  expect(told).toEqual([]);
  await vi.advanceTimersByTimeAsync(10);
  await Promise.all(done);
  expect(told).toEqual([[5, 2560]]);
  expect(localStorage.getItem(KEY)).toBe('{"1":[1088]}');
});

it('notifies no listener if the added filter was already set', async () => {
  const { filters, told } = setUp('{"1":[7]}');
  expect(await filters.addProductTagFilter(7)).toEqual([]);
  await vi.advanceTimersByTimeAsync(200);
  expect(told).toEqual([]);
});

it('reports a second change of the filters only after the listeners have handled the first one', async () => {
  const { filters, told } = setUp();
  let finish = () => undefined as void;
  filters.subscribe(() => new Promise<void>(resolve => (finish = resolve)));
  const first = filters.addProductTagFilter(1);
  await vi.advanceTimersByTimeAsync(100);
  void filters.addProductTagFilter(2);
  await vi.advanceTimersByTimeAsync(1000);
  expect(told).toEqual([[1]]);
  finish();
  await first;
  await vi.advanceTimersByTimeAsync(0);
  expect(told).toEqual([[1], [2]]);
});

it('if one listener fails, the others are still notified of changed filters', async () => {
  const { filters, told } = setUp();
  const off = filters.subscribe(() => {
    throw new Error('no');
  });
  const failing = expect(filters.addProductTagFilter(1)).rejects.toThrow('no');
  await vi.advanceTimersByTimeAsync(100);
  await failing;
  off();
  void filters.addProductTagFilter(2);
  await vi.advanceTimersByTimeAsync(100);
  expect(told).toEqual([[1], [2]]);
});

it.each([
  ['not JSON', 'nonsense', []],
  ['a text instead of a list', '{"1":"x"}', []],
  ['null', 'null', []],
  ['not numbers', '{"1":[3,"4",null]}', [3]],
])('ignores filters stored on the device that are %s', (_case, text, valid) => {
  expect(setUp(text).filters.productTags).toEqual(valid);
});

it('after a logout, the filters apply again only when the same shopper logs in', async () => {
  const { filters } = setUp();
  const become = (uid?: number) => {
    localStorage.setItem('userLoginData', JSON.stringify({ uid }));
    TestBed.inject(Events).emit('session.ended');
    return [...filters.productTags];
  };
  void filters.addProductTagFilter(7);
  expect(become(501)).toEqual([7]);
  expect(become()).toEqual([]);
  // The app calls this when the shopper chooses an area.
  void filters.addProductTagsFilters([], true);
  expect(become(503)).toEqual([]);
  expect(become(501)).toEqual([7]);
  void filters.removeProductTagFilter(7);
  expect([become(), become(501)]).toEqual([[], []]);
});
