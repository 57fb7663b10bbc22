import { TestBed } from '@angular/core/testing';
import { product } from '../../testing/cart';
import { Api } from '../frame/api/api';
import type { ProductTagRelation } from './product-tag';
import { QvProductTags } from './product-tags';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/** Creates the service with a back end that knows all tags but 404. Only tags below 100 have an icon. */
function setUp() {
  const asked: number[][] = [];
  const request = vi.fn(async ({ params: { id } }: { params: { id: number[] } }) => {
    asked.push(id);
    const languages = (each: number) => ({ 2: { iconResourceUrl: each < 100 ? 'icon.svg' : '' } });
    return { productTags: id.filter(each => each !== 404).map(each => ({ id: each, languages: languages(each) })) };
  });
  TestBed.configureTestingModule({ providers: [{ provide: Api, useValue: { request } }] });
  return { tags: TestBed.inject(QvProductTags), asked, request };
}

const relation = (id: number, rest: Partial<ProductTagRelation> = {}) => ({ id, typeId: 1, isActive: true, ...rest });

it('loads up to 100 product tags with one request', async () => {
  const { tags, asked } = setUp();
  const ids = Array.from({ length: 150 }, (_, id) => id + 1);
  const all = Promise.all([...ids, 404, 1].map(id => tags.getLocalProductTag(id)));
  expect(tags.productTag(3)).toBeUndefined();
  await vi.advanceTimersByTimeAsync(200);
  expect(asked.map(({ length }) => length)).toEqual([100, 51]);
  expect((await all).map(tag => tag?.id)).toEqual([...ids, undefined, 1]);
  expect(tags.productTag(3)?.id).toBe(3);
  expect(tags.productTag(404)).toBeUndefined();
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked).toHaveLength(2);
});

it('waits a minute before it requests a tag again whose request has failed', async () => {
  const { tags, asked, request } = setUp();
  request.mockRejectedValueOnce(new Error('offline'));
  tags.productTag(1);
  await vi.advanceTimersByTimeAsync(1000);
  expect(tags.productTag(1)).toBeUndefined();
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked).toEqual([]);
  await vi.advanceTimersByTimeAsync(60_000);
  tags.productTag(1);
  await vi.advanceTimersByTimeAsync(200);
  expect(tags.productTag(1)?.id).toBe(1);
});

it.each<[string, { relations: ProductTagRelation[]; preferred?: number[]; expected?: number }]>([
  ['the first of two tags', { relations: [relation(3), relation(7)], expected: 3 }],
  [
    'a preferred tag before the others',
    { relations: [relation(3), relation(7), relation(9)], preferred: [7], expected: 7 },
  ],
  [
    'no tag that is only for the product’s page',
    { relations: [relation(3, { showIconOnProductPageOnly: true })], expected: undefined },
  ],
  ['no tag that is only for landing pages', { relations: [relation(3, { typeId: 2 })], expected: undefined }],
  [
    'no excluded or inactive tag',
    {
      relations: [relation(3, { isGlobalRelation: true, isExcluded: true }), relation(4, { isActive: false })],
      expected: undefined,
    },
  ],
  ['the first tag with an icon', { relations: [100, 101, 102, 103, 104, 105, 8].map(id => relation(id)), expected: 8 }],
])('a product’s tile shows %s', async (_, { relations, preferred, expected }) => {
  const { tags } = setUp();
  const one = product(1, {}, { productTagsData: relations });
  expect(tags.productMainTag(one, preferred)).toBeUndefined();
  await vi.advanceTimersByTimeAsync(1000);
  expect(tags.productMainTag(one, preferred)?.id).toBe(expected);
});

it('after a failed request, loads the tag for a product’s tile again', async () => {
  const { tags, request } = setUp();
  const [lost, unknown] = [3, 404].map(id => product(id, {}, { productTagsData: [relation(id)] }));
  tags.productMainTag(unknown);
  await vi.advanceTimersByTimeAsync(1000);
  expect(vi.getTimerCount()).toBe(0);
  request.mockRejectedValueOnce(new Error('offline'));
  tags.productMainTag(lost);
  await vi.advanceTimersByTimeAsync(62_000);
  tags.productMainTag(lost);
  await vi.advanceTimersByTimeAsync(1000);
  expect(tags.productMainTag(lost)?.id).toBe(3);
});
