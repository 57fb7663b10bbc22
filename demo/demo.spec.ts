import assert from 'node:assert/strict';
import { after, before, describe, test } from 'node:test';
import { homeComponents } from './data/home.ts';
import { type Product, productNamed } from './data/products.ts';
import { tags } from './data/tags.ts';
import { createDemo } from './server.ts';

const branch = '/v2/retailers/1/branches/1';

/** Returns a URL with its query written as the app does it: records as JSON, and lists as a repeated key. */
function address(path: string, query: Record<string, unknown> = {}): string {
  const parameters = new URLSearchParams({ appId: '3' });
  for (const [key, value] of Object.entries(query)) {
    for (const each of [value].flat())
      parameters.append(key, typeof each === 'object' ? JSON.stringify(each) : `${each}`);
  }
  return `${path}?${parameters}`;
}

describe('the sample back end', () => {
  let demo: Awaited<ReturnType<typeof createDemo>>;
  before(async () => (demo = await createDemo()));
  after(() => demo.server.close());

  const get = async (path: string, query?: Record<string, unknown>) =>
    (await demo.server.inject(address(path, query))).json();
  const namesOf = (products: Product[]) => products.map(({ names }) => names[2].short);

  test('finds products by English words, Hebrew words or barcode, the best match first', async () => {
    for (const [query, first] of [
      ['cotage', undefined],
      ['cottage', 'Cottage cheese 5%'],
      ['milk', 'Fresh milk 3%'],
      ['tomatoes', 'Tomatoes'],
      ['spices', 'Sea salt'],
      ['vegan bread', 'Sliced white bread'],
      ['apple', 'Pink Lady apples'],
      ['olive oil', 'Extra virgin olive oil, cold pressed'],
      ["קוטג'", 'Cottage cheese 5%'],
      [demo.state.products[0].barcode, 'Pink Lady apples'],
    ]) {
      const { products } = await get(`${branch}/products`, { query, size: 1 });
      assert.equal(namesOf(products)[0], first, query);
    }
  });

  test('finds the area of an address, even if the city sounds like one of its streets', async () => {
    const query = { deliveryTypeId: 1, languageId: 2, address: { text1: 'Sokolov St 5', city: 'Herzliya' } };
    assert.equal((await get(`${branch}/areas`, query)).name, 'Herzliya');
  });

  test('gives each sample shopper a separate list of credit cards', () => {
    const cards = demo.state.shoppers.map(({ creditCards }) => creditCards);
    assert.equal(new Set(cards).size, cards.length);
  });

  test('returns only products that match the filters in the request', async () => {
    const tag = (id: number, excluded = 'viewFilterProductTags') => ({
      should: {
        term: { productTags: id, globalProductTags: id },
        filters: [{ mustNot: { term: { [excluded]: id } } }],
      },
    });
    const cases: [filters: unknown, holds: (product: Product) => boolean][] = [
      [
        { must: { term: { 'family.categoriesPaths.id': [110, 220] } } },
        ({ family }) => [11, 22].includes(Math.floor(family.id / 10)),
      ],
      [{ must: { exists: ['branch.specials'] } }, ({ branch }) => branch.specials!.length > 0],
      [{ must: { missing: ['branch.salePrice'] } }, ({ branch }) => !branch.salePrice],
      [{ mustNot: { term: { 'branch.isOutOfStock': true } } }, ({ branch }) => !branch.isOutOfStock],
      [
        { must: { filters: [tag(2), tag(3)] } },
        ({ productTags }) => productTags.includes(2) && productTags.includes(3),
      ],
      [{ must: { filters: [tag(2, 'productTags')] } }, () => false],
      [
        {
          bool: {
            should: [
              {
                bool: {
                  must: [{ term: { 'branch.isOutOfStock': true } }, { range: { 'branch.until': { gt: 'now' } } }],
                },
              },
              { bool: { must: { term: { 'branch.isOutOfStock': false } } } },
            ],
          },
        },
        ({ branch }) => !branch.isOutOfStock,
      ],
    ];
    for (const [filters, holds] of cases) {
      const { products } = await get(`${branch}/products`, { filters });
      const expected = demo.state.products.filter(holds);
      assert.deepEqual(namesOf(products).sort(), namesOf(expected).sort(), JSON.stringify(filters));
    }
  });

  test('sorts products by price, or puts those with a certain tag first', async () => {
    const path = `${branch}/categories/600/products`;
    const priced = await get(path, { size: 100, sort: [{ 'branch.regularPrice': 'desc' }] });
    const prices = priced.products.map((product: Product) => product.branch.regularPrice);
    assert.deepEqual(
      prices,
      prices.toSorted((a: number, b: number) => b - a),
    );

    const categorySort = [{ sortType: 9, topPriority: '[{"id":5}]' }];
    const { products } = await get(path, { size: 3, categorySort });
    assert.deepEqual(
      products.map((product: Product) => product.productTags.includes(5)),
      [true, true, false],
    );
    const next = await get(path, { from: 1, size: 1, categorySort });
    assert.equal(next.products[0].id, products[1].id);
  });

  test('says why it refuses a malformed request', async () => {
    const token = (
      await demo.server.inject({
        method: 'POST',
        url: address('/retailers/1/sessions'),
        payload: { username: 'dana@greenbasket.example', password: 'basket123' },
      })
    ).json().token;
    const lists = '/retailers/1/users/501/shopLists';
    const send = (url: string, payload?: object) =>
      demo.server.inject({
        method: 'POST',
        url,
        payload,
        headers: { authorization: `Bearer ${token}`, 'x-http-method-override': 'PUT' },
      });
    assert.equal((await send(address(`/${lists}/1`), { name: 'Weekly' })).statusCode, 200);
    assert.deepEqual(demo.problems, []);

    for (const [url, payload, error] of [
      [address(`${lists}/1`), { name: 7 }, 'body/name must be string'],
      [address(`${lists}/1`), { name: '', nam: '' }, 'body has an unknown field "nam"'],
      [address(`${lists}/1`), undefined, "body must have required property 'name'"],
      [address('/retailers/1/users/:uid/shopLists/1'), { name: '' }, 'the path holds a placeholder'],
      [`${lists}/1`, { name: '' }, 'query/appId must be 3'],
    ] as const) {
      const answer = await send(url, payload);
      assert.deepEqual([answer.statusCode, answer.json().error], [400, error]);
      assert.match(demo.problems.pop()!, /^refused: PUT/);
    }
  });

  test('gives the discount of a coupon only if the coupon is in the cart', async () => {
    const coffee = productNamed(demo.state.products, 'Instant coffee');
    const [coupon] = (
      await get(`${branch}/products`, { filters: { must: { term: { 'localBarcode.raw': 'COFFEE25' } } } })
    ).products;
    for (const [ids, gift] of [
      [[coffee.id], 0],
      [[coffee.id, coupon.id], 6.98],
    ] as const) {
      const payload = { lines: ids.map(retailerProductId => ({ retailerProductId, type: 1, quantity: 1 })) };
      const answer = await demo.server.inject({ method: 'POST', url: address(`${branch}/carts`), payload });
      assert.equal(answer.json().cart.lines[0].totalGifts, gift);
    }
  });

  test('lowers the price of a gift if the shopper has spent enough on other products', async () => {
    const named = (name: string) => productNamed(demo.state.products, name).id;
    const [nappies, bear] = ['Nappies, size 5, 11–18 kg', 'Teddy bear'].map(named);
    for (const [bought, bears, gift] of [
      [1, 1, 0],
      [2, 1, 50],
      [2, 2, 50],
    ]) {
      const lines = [
        { retailerProductId: bear, type: 1, quantity: bears },
        { retailerProductId: nappies, type: 1, quantity: bought },
      ];
      const answer = await demo.server.inject({ method: 'POST', url: address(`${branch}/carts`), payload: { lines } });
      assert.equal(answer.json().cart.lines[0].totalGifts, gift);
    }
  });

  test('lets a test make certain requests fail or wait', async () => {
    const ask = () => demo.server.inject(address('/v2/retailers/1/tree'));
    demo.fail('/tree', 503, { error: 'Closed' });
    assert.deepEqual([(await ask()).statusCode, (await ask()).json()], [503, { error: 'Closed' }]);
    demo.fail('/tree', 0);
    const url = await demo.server.listen({ port: 0 });
    await assert.rejects(fetch(address(`${url}/v2/retailers/1/tree`)));
    demo.fail('/tree', 200);
    demo.delay('/tree', 50);
    const start = performance.now();
    assert.equal((await ask()).statusCode, 200);
    assert.ok(performance.now() - start > 45);
  });

  test('returns a picture for every picture URL in its data', async () => {
    const { products, specials, recipes, tree, retailer } = demo.state;
    const named = JSON.stringify([
      products,
      specials.map(({ special }) => special),
      recipes,
      tree,
      retailer,
      tags,
      homeComponents,
    ]);
    const urls = new Set(named.match(/(?<=http:\/\/demo\.host)[^"]+/g));
    assert.ok(urls.size > products.length);
    for (const url of urls) {
      const answer = await demo.server.inject(url.replace(/\{\{size}}$/, 'large/5.jpg').replace('{{size}}', 'medium'));
      assert.match(String(answer.headers['content-type']), /^image\/(svg|jpeg|webp)/, url);
    }
  });
});
