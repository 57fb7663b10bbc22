import { TestBed } from '@angular/core/testing';
import { Transition, UIRouter } from '@uirouter/angular';
import { product } from '../../testing/cart';
import { Session } from '../account/session';
import { User } from '../account/user';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { setDisplay } from '../frame/filters/display';
import { NativeShellService } from '../frame/shell/native-shell-service';
import { EnLanguage } from '../translations/languages';
import { Consent } from './consent';
import { DataLayer } from './data-layer';
import { EVENTS } from './enums';

const { LOGIN, CHECKOUT, PURCHASE, SEARCH, VIEW_CONTACT_US } = EVENTS;
const settled = (ms = 20) => new Promise(resolve => setTimeout(resolve, ms));

interface Setup {
  settings?: Record<string, string | boolean>;
  retailer?: object;
  approvedCookies?: object | null;
  user?: Promise<object>;
  shell?: object;
  /** The screen that was open before the retailer's settings were loaded. */
  screen?: string;
}

async function start({ settings, retailer, approvedCookies = null, user, shell, screen }: Setup = {}) {
  const record = {
    settings: { isDataLayerEventActive: true, dataLayerEventMode: 'ga4', ...settings },
    googleTagManagerId: 'GTM-1',
    googleAnalyticsId: 'G-123',
    currencyCode: 'ILS',
    ...retailer,
  };
  const config = { language: EnLanguage, retailerCulture: 'en', retailer: record };
  localStorage.setItem('approvedCookies', JSON.stringify(approvedCookies));
  setDisplay(config);
  const request = vi.fn((_options: { data?: unknown }) => Promise.resolve());
  let arrive: (transition: Partial<Transition>) => void;
  const router = {
    globals: { current: { name: screen } },
    urlService: { path: () => '/list' },
    transitionService: { onSuccess: (_: unknown, listener: typeof arrive) => (arrive = listener) },
  };
  const session = { getUserLoginData: () => user && {} };
  TestBed.configureTestingModule({
    providers: [
      { provide: Config, useValue: { ...config, waitForInit: async () => true } },
      { provide: Api, useValue: { request } },
      { provide: UIRouter, useValue: router },
      { provide: Session, useValue: session },
      { provide: User, useValue: { getUserSettings: () => user } },
      { provide: NativeShellService, useValue: { shell } },
    ],
  });
  const layer = TestBed.inject(DataLayer);
  await settled(0);
  const goTo = (name: string) => arrive({ dynamic: () => false, to: () => ({ name }) });
  return { layer, events: TestBed.inject(Events), request, session, consent: TestBed.inject(Consent), goTo };
}

type Entry = Record<string, unknown>;
const queue = () => globalThis.dataLayer as Entry[];
const names = () => queue().flatMap(({ event, qv_message: message }) => message ?? event ?? []);

beforeAll(() => import('./pipeline/pipeline'));
beforeEach(() => {
  localStorage.clear();
  globalThis.dataLayer = [];
  globalThis.gtag = vi.fn();
});
afterEach(() => vi.useRealTimers());

it('sends events to analytics in the order in which they happened', async () => {
  let answer: (settings: object) => void;
  const { layer, session } = await start({ user: new Promise(resolve => (answer = resolve)) });
  const products = [product(1, {}, { names: { 2: { short: 'Milk' } } })];
  layer.push(CHECKOUT, { products, data: { option: 'user address' } });
  await settled();
  session.getUserLoginData = () => undefined;
  layer.push(SEARCH, { data: { query: 'milk' } });
  await settled();
  expect(names()).toEqual([]);
  answer!({ id: 5, email: 'a@b.c' });
  await settled();
  expect(names()).toEqual(['begin_checkout', 'add_shipping_info', 'search']);
  expect(queue().length).toBe(8);
  for (const index of [0, 2, 4, 6]) expect(queue()[index]).toMatchObject({ ecommerce: null, search_term: null });
  expect(queue()[5]).toMatchObject({ ecommerce: { currency: 'ILS' }, user_id: '5', user_email: 'a@b.c' });
});

it('reports the first screen, even if it opened before the retailer’s settings were loaded', async () => {
  await start({ screen: 'app.home' });
  await settled();
  expect(names()).toEqual(['virtual_page_view']);
});

it('removes the shopper’s id from analytics after the back end has logged them out', async () => {
  const { layer, session } = await start({ user: Promise.resolve({ id: 5 }) });
  await settled();
  expect(queue().at(-1)).toEqual({ user_id: '5' });
  session.getUserLoginData = () => undefined;
  layer.push(VIEW_CONTACT_US);
  layer.push(LOGIN);
  await settled();
  expect(queue().filter(entry => typeof entry === 'function')).toHaveLength(1);
  expect(queue().filter(entry => 'user_id' in entry)).toContainEqual({ user_id: null });
  expect(names()).toEqual(['contact_us_view', 'login']);
});

describe('consent to analytics', () => {
  const wall = { retailer: { isCookieWallEnabled: true } };
  it.each<[string, Setup, boolean]>([
    ['sends events if the shop doesn’t ask for consent', {}, true],
    ['sends nothing if the shopper has refused', wall, false],
    [
      'sends nothing if the shopper has only accepted other cookies',
      { ...wall, approvedCookies: { marketing: true } },
      false,
    ],
    ['sends events if the shopper has accepted', { ...wall, approvedCookies: { googleAnalytics: true } }, true],
    [
      'sends nothing if all cookies were allowed before the shop asked for consent',
      { ...wall, approvedCookies: { googleAnalytics: true, _usedStrategy: 'allowAll' } },
      false,
    ],
    ['sends nothing on an iPhone if the shopper hasn’t been asked', { shell: { platform: 'ios' } }, false],
  ])('%s', async (_name, setup, isSent) => {
    globalThis.nativeShell = setup.shell as never;
    const { layer, events } = await start(setup);
    layer.push(LOGIN);
    events.emit('logout');
    await settled();
    expect(names()).toEqual(isSent ? ['login'] : []);
    const storage = isSent ? 'granted' : 'denied';
    expect(globalThis.gtag).toHaveBeenCalledWith('consent', 'update', {
      ad_storage: storage,
      analytics_storage: storage,
    });
    expect(await layer.getGaParams()).toMatchObject({ ga_gc: isSent, ga_gci: undefined });
    globalThis.nativeShell = undefined;
  });

  it('doesn’t send events that happened before the shopper gave consent', async () => {
    const { layer, events, consent } = await start(wall);
    layer.push(LOGIN);
    consent.approvedCookies = { googleAnalytics: true };
    events.emit('tracking.permissions.updated');
    layer.push(VIEW_CONTACT_US);
    await settled();
    expect(names()).toEqual(['contact_us_view']);
  });
});

it('sends only purchases and page views for ten seconds after an order was placed', async () => {
  const { layer, events, goTo } = await start();
  await settled();
  vi.useFakeTimers();
  events.emit('checkout', {} as never);
  layer.push(LOGIN);
  layer.push(PURCHASE, { purchase: { id: 1 }, products: [product(1, {}, { names: { 2: { short: 'Milk' } } })] });
  goTo('app.cart.checkout.finish');
  await vi.advanceTimersByTimeAsync(9_000);
  layer.push(LOGIN);
  await vi.advanceTimersByTimeAsync(1_000);
  layer.push(VIEW_CONTACT_US);
  await vi.advanceTimersByTimeAsync(0);
  expect(names()).toEqual(['purchase', 'virtual_page_view', 'contact_us_view']);
  expect(queue()).toContainEqual(expect.objectContaining({ page_location: '/cart/checkout/finish' }));
});

it('sends log entries to the back end even if analytics is off', async () => {
  const { layer, request } = await start({ settings: { isDataLayerEventActive: false } });
  layer.pushDebug('order placed', true);
  layer.push(PURCHASE, {}, true);
  layer.push(LOGIN);
  await settled();
  const metadata = 'platform:undefined;mode:undefined;consent:undefined';
  expect(request.mock.calls.map(([{ data }]) => data)).toEqual([
    { message: 'order placed', metadata, userId: undefined },
    { message: 'analytics info on skipping event purchase', metadata, userId: undefined },
  ]);
  expect(queue()).toEqual([]);
  expect(await layer.getGaParams()).toBeUndefined();
});

it('sends events to the phone app’s analytics without the shopper’s e-mail address', async () => {
  const analytics = {
    logEvent: vi.fn(async () => undefined),
    setUserId: vi.fn(async () => undefined),
    setEnabled: vi.fn(async () => undefined),
    getAppInstanceId: async () => 'phone-1',
  };
  const user = Promise.resolve({ id: 5, email: 'a@b.c' });
  const { layer } = await start({ shell: { platform: 'android', analytics }, user });
  layer.push(EVENTS.VIEW_PROMOTION, { promotion: { id: 7, name: 'Fresh' } });
  await settled();
  const parameters = expect.objectContaining({
    promotion_id: '7',
    currency: 'ILS',
    user_id: '5',
    user_email: undefined,
  });
  expect(analytics.logEvent.mock.calls).toEqual([['view_promotion', parameters]]);
  expect(analytics.setUserId).toHaveBeenLastCalledWith('5');
  expect(await layer.getGaParams()).toMatchObject({ ga_gp: 'android', ga_gm: 2, ga_gci: 'phone-1' });
});

it('loads the retailer’s tag manager only after the shopper has given consent', async () => {
  qv.tagManager = 'https://tags.example/t.js';
  const scripts = () => [...document.head.querySelectorAll('script[src*="tags.example"]')];
  const { events, consent } = await start({ retailer: { isCookieWallEnabled: true } });
  await settled();
  expect(scripts()).toEqual([]);
  consent.approvedCookies = { googleAnalytics: true };
  events.emit('tracking.permissions.updated');
  events.emit('tracking.permissions.updated');
  await settled();
  expect(scripts().map(script => script.getAttribute('src'))).toEqual(['https://tags.example/t.js?id=GTM-1']);
  scripts()[0].remove();
  delete qv.tagManager;
});

describe('the analytics data of an order', () => {
  afterEach(() => {
    for (const name of ['_ga', '_ga_123']) document.cookie = `${name}=; max-age=0`;
  });

  it('contains the visitor and session ids from the analytics cookies', async () => {
    document.cookie = '_ga=GA1.1.11.22';
    document.cookie = '_ga_123=GS1.1.s33$o1';
    const { layer } = await start();
    const found = await layer.getGaParams();
    expect(found).toMatchObject({ d: 1, ga_gp: 'mobile', ga_gm: 1, ga_gc: true, ga_gci: '11.22', ga_gsi: 's33' });
    expect(found).toMatchObject({ ga_err: undefined, ga_warn: undefined });
  });

  it('contains a warning if analytics doesn’t return the visitor’s id in time', async () => {
    const { layer } = await start();
    await settled();
    vi.useFakeTimers();
    const asked = layer.getGaParams();
    await vi.advanceTimersByTimeAsync(500);
    vi.useRealTimers();
    const warnings = 'clientid-cookie;sessionid-cookie;gtag-clientid-gtm;gtag-sessionid-gtm';
    expect(await Promise.race([asked, 'nothing yet'])).toMatchObject({ ga_gci: undefined, ga_warn: warnings });
  });
});

it('still sends later analytics events if one event causes an error', async () => {
  const { layer, goTo } = await start();
  const broken = {
    get item() {
      throw new Error('broken');
    },
  };
  layer.push(EVENTS.VIEW_ITEM_LIST, { products: [broken] });
  layer.push(EVENTS.VIEW_ITEM_LIST, { products: [] });
  goTo('app.home');
  await settled();
  expect(names()).toEqual([
    'analytics error on preparing event productImpressions',
    'analytics warning on building event productImpressions',
    'virtual_page_view',
  ]);
});
