import { Provider, runInInjectionContext, Injector } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Transition, TransitionService, UIRouterGlobals } from '@uirouter/angular';
import { product } from '../../../testing/cart';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { Cart } from '../../cart/cart';
import type { CartLine } from '../../cart/types';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { setDisplay } from '../../frame/filters/display';
import { PageMeta } from '../../frame/routing/page-meta';
import { EnLanguage } from '../../translations/languages';
import { TrackingTransparency } from '../tracking-transparency';
import { MIXPANEL } from './mix-panel';
import { GET_PAGE_TAG_LOCALS, QvAnalytics } from './page-tag';
import { startReceivers } from './receivers';

const settled = (ms = 5) => new Promise(resolve => setTimeout(resolve, ms));

interface Setup {
  isTrackingAllowed?: boolean;
  login?: object;
  provider?: object;
  retailer?: object;
  providers?: Provider[];
}

async function start({ isTrackingAllowed = true, login, provider = {}, retailer, providers = [] }: Setup = {}) {
  const config = {
    language: EnLanguage,
    retailerCulture: 'en',
    retailer: { languageId: EnLanguage.id, settings: { mixPanelProjectToken: 'project' }, ...retailer },
    waitForInit: async () => true,
  };
  setDisplay(config);
  const [init, track, reset] = [vi.fn(), vi.fn(), vi.fn()];
  const library = { init, track, reset, set_config: vi.fn(), register: vi.fn(), identify: vi.fn() };
  const request = vi.fn(async () => provider);
  let arrive = (_transition: Partial<Transition>): void => undefined;
  const total = { tax: 2, finalPriceForView: 30, deliveryCost: { tax: 1, finalPriceWithTax: 10 } };
  const cart = { total, getLines: () => [] };
  TestBed.configureTestingModule({
    providers: [
      { provide: Config, useValue: config },
      { provide: Api, useValue: { request } },
      { provide: Cart, useValue: cart },
      { provide: MIXPANEL, useValue: async () => library },
      { provide: PageMeta, useValue: { familyName: 'Dairy' } },
      { provide: TrackingTransparency, useValue: { isTrackingAllowed, waitForPermission: async () => true } },
      { provide: TransitionService, useValue: { onSuccess: (_: unknown, on: typeof arrive) => (arrive = on) } },
      { provide: UIRouterGlobals, useValue: { current: { name: 'app.home' } } },
      { provide: Session, useValue: { getUserLoginData: () => login } },
      { provide: User, useValue: { getUserSettings: async () => ({ id: 5 }) } },
      ...providers,
    ],
  });
  await runInInjectionContext(TestBed.inject(Injector), startReceivers);
  await settled();
  return { events: TestBed.inject(Events), cart, library, request, arrive: () => arrive({ dynamic: () => false }) };
}

const milk = product(1, { specials: [{ id: 1 }] } as never, { names: { 1: { short: 'חלב' } }, productTags: [3, 4] });
const line = (rest: Partial<CartLine> = {}) => ({ id: '10', type: 1, product: milk, quantity: 2, ...rest }) as CartLine;

it('starts no analytics service if the shopper refuses to be tracked', async () => {
  const { library, request } = await start({ isTrackingAllowed: false });
  expect(request).not.toHaveBeenCalled();
  expect(library.init).not.toHaveBeenCalled();
});

describe('Mixpanel', () => {
  it('forgets the shopper when they log out, and gets their id when they log in', async () => {
    const { events, library } = await start({ login: { uid: 5 } });
    expect(library.reset).not.toHaveBeenCalled();
    events.emit('logout');
    expect(library.reset).toHaveBeenCalledOnce();
    expect(library.identify).not.toHaveBeenCalled();
    events.emit('login');
    expect(library.identify).toHaveBeenCalledWith('5');
    expect(library.track).not.toHaveBeenCalled();
  });

  it.each<[string, Setup]>([
    ['if the retailer has no project', { retailer: { settings: {} } }],
    ['if the shopper hasn’t accepted analytics cookies', { retailer: { isCookieWallEnabled: true } }],
  ])('isn’t started %s', async (_name, setup) => {
    const { library } = await start(setup);
    expect(library.init).not.toHaveBeenCalled();
  });

  it('receives logins, opened products and changes of the cart', async () => {
    const { events, cart, library } = await start({ login: { uid: 5, email: 'a@b.c' } });
    expect(library.init).toHaveBeenCalledWith('project', { track_pageview: 'full-url' });
    const itemsData = { index: 0, source: 'Autocomplete Results', searchTerm: 'mi' };
    events.emit('loginForAnalyticServiceProvider');
    events.emit('productPage.open', { product: milk, itemsData });
    events.emit('cart.lines.add', { lines: [line()], index: 0 });
    events.emit('cart.lines.add', { lines: [line(), line()] });
    events.emit('cart.lines.add', { lines: [line({ type: 2, product: { id: -1 } })] });
    events.emit('cart.lines.add', { lines: [line({ type: 3, product: { ...milk, isCoupon: true } })], source: 'x' });
    events.emit('cart.lines.quantityChanged.click', { lines: [line()], direction: 'decrease', source: 'Cart' });
    events.emit('cart.lines.remove', { lines: [line()] });
    cart.total = { ...cart.total, finalPriceForView: 20 };
    await settled();
    const own = { 'Product Name': 'חלב', 'Product ID': 1 };
    const first = { ...own, 'Product Position': 1 };
    expect(library.track.mock.calls).toEqual([
      ['sign in', undefined],
      ['Product Details Page Viewed', { ...first, Source: 'Autocomplete Results' }],
      ['Autocomplete Search Result Clicked', { ...first, 'Search Term': 'mi', 'Search Results Count': 'Not Set Yet' }],
      [
        'Product Added to Cart',
        {
          ...first,
          Quantity: 2,
          'Product with Special indication': true,
          'Product Tags Ids': '3,4',
          Source: 'Not Set Yet',
        },
      ],
      ['Coupons Applied to Cart', { 'Coupon Name': 'חלב', 'Coupon ID': 1, Source: 'x' }],
      ['Quantity Decreased', { ...own, Quantity: 2, Source: 'Cart' }],
      ['Product Removed from Cart', { ...own, 'Cart Value After Removal': 20 }],
    ]);
    expect(library.identify).toHaveBeenCalledWith('5');
  });

  it('never receives URLs with login tokens', async () => {
    const { library } = await start();
    const [{ hooks }] = library.set_config.mock.calls[0];
    const sent = { $current_url: 'https://shop/a?token=1&memberToken=2&x=3', time: 4 };
    expect(hooks.on_track('page', sent)).toEqual(['page', { $current_url: 'https://shop/a?x=3', time: 4 }]);
    const shopper = { $set_once: { $initial_referrer: 'https://shop/a?token=1' }, time: null };
    expect(hooks.before_send_people(shopper)).toEqual({
      $set_once: { $initial_referrer: 'https://shop/a' },
      time: null,
    });
  });
});

describe('the personalisation widget', () => {
  const widget = { selectedProviderId: 2, fields: { storeId: { value: 'a&b' } } };
  beforeEach(() => (qv.personalisation = 'https://widget.example/w.js'));
  afterEach(() => {
    delete qv.personalisation;
    globalThis.predictlApi = undefined;
    document.head.querySelectorAll('script[src*="widget.example"]').forEach(script => script.remove());
  });

  it('isn’t loaded if the retailer uses another analytics provider', async () => {
    await start({ provider: { ...widget, selectedProviderId: 1 } });
    expect(globalThis.predictlApi).toBeUndefined();
  });

  it('receives the events that happened before its script had loaded', async () => {
    const { events } = await start({ provider: widget, login: { uid: 5, email: 'a@b.c' } });
    expect(document.head.querySelector('script[src="https://widget.example/w.js?c=a%26b"]')).toBeTruthy();
    events.emit('categoryPage', [{ id: 1, names: { 1: 'חלב', 2: 'Dairy' } }]);
    events.emit('firstCheckout');
    events.emit('finalCheckout', { orderId: 9, total: 12.3456789, items: [], sourceType: 'internal' });
    events.emit('cartCleared', undefined);
    events.emit('cart.lines.added.to.mylist', [7, 8]);
    const told: unknown[] = [];
    const note =
      (name: string) =>
      (...details: unknown[]) =>
        void told.push([name, ...details]);
    const { or: waiting = [] } = globalThis.predictlApi!;
    const names = ['setCustomerData', 'setProducts', 'setCategories'];
    globalThis.predictlApi = Object.assign((call: () => void) => call(), {
      ...Object.fromEntries(names.map(name => [name, note(name)])),
      events: { sendEvent: note('sendEvent'), conversion: note('conversion'), addToWishlist: note('addToWishlist') },
    });
    for (const call of waiting) call();
    expect(told).toEqual([
      ['setCategories', ['Dairy']],
      ['sendEvent', 'checkout', { type: 'cartPage' }],
      ['setCustomerData', { customerId: '5', email: 'a@b.c' }],
      ['sendEvent', 'conversion', expect.objectContaining({ orderId: 9, totalPrice: '12.34568' })],
      ['addToWishlist', 7],
      ['addToWishlist', 8],
    ]);
  });
});

it('describes each screen for analytics in the global variable `digitalData`', async () => {
  const record = {
    siteInfo: {},
    page: { category: {}, pageInfo: {} },
    user: [{ profile: [{ profileInfo: {} }] }],
    event: [],
  };
  globalThis.digitalData = record as never;
  history.replaceState(null, '', '/');
  const { arrive } = await start({ login: { uid: 5 } });
  await settled(520);
  expect(record).toMatchObject({ page: { pageInfo: { pageName: 'Main page' } } });
  history.replaceState(null, '', '/search/milk?token=secret&catalogProduct=7');
  arrive();
  await settled(520);
  expect(record).toMatchObject({
    siteInfo: { channel: 'Brand Site' },
    page: { pageInfo: { pageName: 'Product page', language: 'en' } },
    user: [{ profile: [{ profileInfo: { crmID: 5 } }] }],
    event: [{ category: { primaryCategory: 'Dairy' } }],
  });
  expect(JSON.stringify(record)).not.toContain('secret');
  history.replaceState(null, '', '/');
  globalThis.digitalData = undefined;
});

it('reports the products of a large order to Google Analytics in batches', async () => {
  const ga = (globalThis.ga = vi.fn());
  const getLocals = () => ({ currencySymbol: '₪', userId: 5 });
  const { events } = await start({ providers: [{ provide: GET_PAGE_TAG_LOCALS, useValue: getLocals }] });
  TestBed.inject(QvAnalytics).init('shop');
  const lines = Array.from({ length: 45 }, () => ({ product: milk, quantity: 2, totalPrice: 11.7, taxAmount: 0.17 }));
  events.emit('checkout', { id: 9, lines } as never);
  const steps = ga.mock.calls.map(([command, ...details]) => [command.replace('shop.', ''), ...details]);
  expect(steps).toContainEqual(['set', '&cu', 'ILS']);
  expect(steps.filter(([command]) => command === 'ec:addProduct')).toHaveLength(45);
  const actions = steps.filter(([command]) => command === 'ec:setAction');
  expect(actions.map(([, action]) => action)).toEqual(Array(4).fill('checkout'));
  expect(actions[3][2]).toMatchObject({ id: 9, tax: expect.closeTo(76.5), shipping: 0 });
  globalThis.ga = undefined;
});
