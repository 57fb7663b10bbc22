import { TestBed } from '@angular/core/testing';
import { Cart } from '../../cart/cart';
import { product } from '../../../testing/cart';
import { Events } from '../../frame/events';
import { isProduct } from '../../product/bumper';
import { Places } from '../../frame/routing/places';
import { Bumpers } from './bumpers';
import { ProductPages } from './product-pages';
import type { ProductPage } from './search-params';

interface Asked {
  from: number;
  answer: (page: ProductPage) => void;
  fail: () => void;
}

const settled = () => new Promise(resolve => setTimeout(resolve));
const page = (ids: number[], total = 50): ProductPage => ({ total, products: ids.map(id => product(id)) });

/** Every request stays in progress until the test responds. */
function setUp(kept?: unknown) {
  localStorage.clear();
  const asked: Asked[] = [];
  const places = {
    getKept: () => kept,
    keepOnLeave: (_key: unknown, get: () => unknown) => (places.get = get),
    get: (): unknown => undefined,
  };
  TestBed.configureTestingModule({
    providers: [
      {
        provide: Bumpers,
        useValue: { handleProductsBumpers: () => undefined, withoutOtherLanguages: (all: unknown) => all },
      },
      { provide: Cart, useValue: { getProductsWithReplacements: (products: unknown[]) => products } },
      { provide: Places, useValue: places },
    ],
  });
  const pages = TestBed.runInInjectionContext(
    () => new ProductPages(from => new Promise((answer, fail) => asked.push({ from, answer, fail }))),
  );
  const answer = async (ids: number[], at = asked.length - 1, total?: number) => {
    asked[at].answer(page(ids, total));
    await settled();
  };
  return { pages, asked, answer, places, ids: () => pages.items.map(({ id }) => id) };
}

it('loads more products as the shopper scrolls, until a response contains none', async () => {
  const { pages, asked, answer, ids } = setUp();
  void pages.more();
  void pages.start();
  void pages.more();
  await answer([1, 2], 0);
  TestBed.inject(Events).emit('vertical-scroll-end');
  TestBed.inject(Events).emit('vertical-scroll-end');
  await answer([3], 1);
  void pages.more();
  await answer([], 2);
  void pages.more();
  expect(asked.map(({ from }) => from)).toEqual([0, 2, 3]);
  expect(ids()).toEqual([1, 2, 3]);
  expect(pages.isEmpty).toBe(false);
});

it('a product list counts as empty if the first response contains no products', async () => {
  const { pages, answer } = setUp();
  void pages.start();
  await answer([]);
  expect(pages.isEmpty).toBe(true);
});

it('after a change of the filters, ignores responses to earlier requests', async () => {
  const { pages, asked, answer, ids } = setUp();
  const listed = (pages.listed = vi.fn());
  void pages.start();
  await answer([1, 2]);
  void pages.more();
  void pages.reset();
  expect(ids()).toEqual([]);
  await answer([10], 2);
  await answer([3, 4], 1);
  expect(ids()).toEqual([10]);
  expect(listed).toHaveBeenCalledTimes(2);
  void pages.more();
  expect(asked.at(-1)!.from).toBe(1);
});

it('doesn’t send a request for each of several quick changes of the filters', async () => {
  const { pages, asked, answer, ids } = setUp();
  const done = Promise.all([pages.reset(), pages.reset(), pages.reset()]);
  expect(asked).toHaveLength(1);
  await answer([1]);
  expect(ids()).toEqual([]);
  expect(pages.loading).toBe(true);
  expect(asked).toHaveLength(2);
  await answer([2]);
  await done;
  expect(ids()).toEqual([2]);
  expect(pages.loading).toBe(false);
});

it('keeps the loaded products if loading more fails', async () => {
  const { pages, asked, answer, ids } = setUp();
  void pages.start();
  await answer([1]);
  void pages.more();
  asked[1].fail();
  await settled();
  expect(pages.failed).toBe(true);
  // The failure's message moves the content, which emits this event. It must not cause a request, because that could
  // fail in the same way, and so on without end.
  TestBed.inject(Events).emit('vertical-scroll-end');
  expect(asked).toHaveLength(2);
  void pages.more();
  expect(asked[2].from).toBe(1);
  await answer([2]);
  expect(ids()).toEqual([1, 2]);
  expect(pages.failed).toBe(false);
});

it('links each product to the previous and the next one in the list', async () => {
  const { pages, answer } = setUp();
  void pages.start();
  await answer([1, 2]);
  void pages.more();
  await answer([3, 4]);
  const [, second, third] = pages.items.filter(isProduct);
  expect(third.itemsData).toMatchObject({ index: 0, realIndex: 2 });
  expect(second.itemsData!.next!(1)).toBe(third);
  expect(third.itemsData!.previous!(0)).toBeUndefined();
});

it('shows the loaded products again when the shopper returns to the list', async () => {
  const first = setUp();
  void first.pages.start();
  await first.answer([1, 2]);
  const kept = first.places.get() as object;
  for (const filteredBy of ['', '7']) {
    TestBed.resetTestingModule();
    const { pages, asked, ids } = setUp({ ...kept, filteredBy });
    void pages.start();
    expect(ids()).toEqual(filteredBy ? [] : [1, 2]);
    expect(asked).toHaveLength(filteredBy ? 1 : 0);
  }
});
