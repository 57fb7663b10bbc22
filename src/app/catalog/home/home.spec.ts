import { TestBed } from '@angular/core/testing';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { PermanentFilters } from '../../product/permanent-filters';
import { Products } from '../lists/products';
import type { SearchFilters } from '../lists/search-params';
import { Offers } from '../specials/offers';
import { HomeItems } from './home-items';
import { generateHtml } from './html-components-renderer';
import { QvHomePageComponents } from './qv-home-page-components';
import { activeBannersOrFirst } from './banners';

describe('the banners of the home screen', () => {
  const now = new Date('2026-03-02');
  const [past, future] = ['2026-03-01', '2026-03-03'];
  it.each([
    [
      'are shown between their start date and end date',
      { banner: { activeStartDate: past, activeEndDate: future }, shown: true },
    ],
    [
      'are hidden after their end date',
      { banner: { activeStartDate: past, activeEndDate: past, isActive: true }, shown: false },
    ],
    ['are hidden if only the end date is missing', { banner: { activeStartDate: past, isActive: true }, shown: false }],
    ['are shown without dates if the retailer has switched them on', { banner: { isActive: true }, shown: true }],
    ['are hidden without dates if the retailer has switched them off', { banner: { isActive: false }, shown: false }],
  ])('%s', (_, { banner, shown }) => {
    const first = { url: 'first', sort: 1, isActive: true };
    const all = [{ url: 'other', sort: 2, ...banner }, first];
    expect(activeBannersOrFirst(all, now).map(({ url }) => url)).toEqual(shown ? ['first', 'other'] : ['first']);
  });

  it('include the first one even if all are switched off', () => {
    const all = [3, 1, 2].map(sort => ({ url: `${sort}`, sort, isActive: false }));
    expect(activeBannersOrFirst(all, now).map(({ url }) => url)).toEqual(['1']);
  });
});

describe('the home screen', () => {
  function start(answer: (params: Record<string, never>) => unknown) {
    const request = vi.fn(async ({ params }: { params: Record<string, never> }) => answer(params));
    TestBed.configureTestingModule({ providers: [{ provide: Api, useValue: { request } }] });
    return { request, service: TestBed.inject(QvHomePageComponents) };
  }

  it('loads its sections four at a time', async () => {
    const all = [1, 2, 3, 4, 4, 5].map(id => ({ id, typeId: 2 }));
    const { request, service } = start(({ from }) => ({ total: 6, components: all.slice(from, from + 4) }));
    for (let visit = 0; visit < 2; visit++) {
      const cursor = service.scroll();
      const pages = [await cursor.next(), await cursor.next(), await cursor.next()];
      expect(pages.map(page => page.map(({ id }) => id))).toEqual([[1, 2, 3, 4], [5], []]);
    }
    expect(request).toHaveBeenCalledTimes(2);
  });

  it('requests no more sections after an empty response', async () => {
    const cursor = start(() => ({ components: [] })).service.scroll();
    await cursor.next();
    expect(cursor.ended).toBe(true);
  });

  it('requests its sections again after a failed request', async () => {
    let fails = true;
    const { service } = start(() => {
      if (fails) throw new Error();
      return { total: 1, components: [{ id: 1, typeId: 2 }] };
    });
    const cursor = service.scroll();
    await expect(cursor.next()).rejects.toThrow();
    fails = false;
    expect(await cursor.next()).toHaveLength(1);
  });

  it('shows the products that the retailer has chosen, without those that no longer exist', async () => {
    const gone = [2, 3, 4];
    const { request, service } = start(({ filters }) => {
      const { id } = (filters as { must: { term: { id: number[] } } }).must.term;
      return {
        products: id
          .filter(each => !gone.includes(each))
          .reverse()
          .map(each => ({ id: each })),
      };
    });
    const productIds = Array.from({ length: 25 }, (_, at) => at + 1);
    const getter = service.componentProductsGetter({ id: 1, typeId: 2, productIds, productsFilters: '{' });
    const { products, total } = await getter.get(0, 10, {});
    expect(products.map(({ id }) => id)).toEqual([1, 5, 6, 7, 8, 9, 10, 11, 12, 13]);
    expect(total).toBe(22);
    expect(request).toHaveBeenCalledTimes(2);
  });

  it('keeps a strip’s own conditions if the shopper filters the whole shop', async () => {
    const { request, service } = start(() => ({ products: [], total: 0 }));
    const [vegan, glutenFree] = [2, 3].map(productTags => ({ should: { term: { productTags } } }));
    const own = { must: { exists: ['branch.specials'], term: { id: 1, 'brand.id': 5 }, filters: [vegan] } };
    const component = { id: 1, typeId: 2, productsFilters: JSON.stringify({ filters: own }) };
    const given = { must: { exists: ['family.id'], term: { id: 4 }, filters: [glutenFree] } };
    await service.componentProductsGetter(component).get(0, 10, given);
    expect(request.mock.calls[0][0].params['filters']).toEqual({
      must: {
        exists: ['branch.specials', 'family.id'],
        term: { id: 4, 'brand.id': 5 },
        filters: [vegan, glutenFree],
      },
    });
  });

  it('finds the products of a strip by a search text alone', async () => {
    const { request, service } = start(() => ({ products: [], total: 0 }));
    await service.componentProductsGetter({ typeId: 2, productsFilters: '{"query":"milk"}' }).get(0, 10, {});
    expect(request.mock.calls[0][0].params).toMatchObject({ query: 'milk' });
  });
});

it('the URL of a picture can’t add scripts to a retailer’s page', () => {
  const html = generateHtml([
    { type: 1, value: '<b>Hi</b>', backgroundColor: 'red', spacing: 4 },
    { type: 2, value: '"><script>alert(1)</script>', backgroundColor: '"' },
  ]);
  const page = new DOMParser().parseFromString(html, 'text/html').body;
  expect(page.children).toHaveLength(2);
  expect(page.children[0].outerHTML).toBe('<div style="background-color: red;margin: 4px;"><b>Hi</b></div>');
  expect(page.querySelector('script')).toBeNull();
  expect(() => generateHtml([{ type: 9, value: '' }])).toThrow('Unknown component type 9.');
});

describe('a carousel on the home screen', () => {
  it.each<[string, { tags: number[]; fails?: boolean; asked: string[] }]>([
    ['shows the products that were requested before it was drawn', { tags: [], asked: [''] }],
    ['requests its products again if the filters have changed since', { tags: [5], asked: ['', '5'] }],
    ['requests its products again if the first request has failed', { tags: [], fails: true, asked: ['', ''] }],
  ])('%s', async (_, { tags, fails, asked }) => {
    const productTags: number[] = [];
    const request = vi.fn(async (_: { params: { filters: SearchFilters } }) => ({ total: 1, products: [{ id: 1 }] }));
    if (fails) request.mockRejectedValueOnce(new Error());
    const prepareSearchParams = async () => ({ filters: { must: { term: { productTags: String(productTags) } } } });
    TestBed.configureTestingModule({
      providers: [
        { provide: Api, useValue: { request } },
        { provide: Config, useValue: { waitForInit: async () => true } },
        { provide: Offers, useValue: {} },
        { provide: PermanentFilters, useValue: { productTags } },
        { provide: Products, useValue: { prepareSearchParams } },
      ],
    });
    const finder = TestBed.inject(HomeItems);
    const component = { typeId: 2, productIds: [1] };
    finder.preloadFirstItems(component);
    await vi.waitFor(() => expect(request).toHaveBeenCalled());
    await new Promise(resolve => setTimeout(resolve));
    productTags.push(...tags);
    expect((await finder.takeOrCreatePages(component).get(0)).items).toHaveLength(1);
    expect(request.mock.calls.map(([{ params }]) => params.filters.must?.term?.['productTags'])).toEqual(asked);
  });
});
