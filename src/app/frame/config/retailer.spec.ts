import { TestBed } from '@angular/core/testing';
import { Api } from '../api/api';
import { API_BASE_URL } from '../enums';
import { Retailer } from './retailer';
import type { RetailerSettings } from './types';

const picture = (serviceId: number | string, url: string) => ({ serviceId, url });
const configuration = (settings: object = {}): unknown => ({
  id: 1,
  branches: [],
  settings,
  homePageImages: [picture(1, 'web'), picture(3, 'a'), picture('3', 'b'), picture(3, 'c')],
});

function setUp(answer: (url: string) => unknown) {
  const request = vi.fn(async ({ url }: { url: string }) => answer(url));
  TestBed.resetTestingModule().configureTestingModule({ providers: [{ provide: Api, useValue: { request } }] });
  return { retailer: TestBed.inject(Retailer), request };
}

const settled = () => new Promise<void>(resolve => setTimeout(resolve));

beforeEach(() => {
  localStorage.clear();
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('loads the retailer’s settings again when they are 30 minutes old', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { retailer, request } = setUp(() => configuration());
  const pictures = [];
  for (const minutes of [0, 29, 2, 31]) {
    vi.setSystemTime(Date.now() + minutes * 60_000);
    await Promise.all([retailer.getRetailerSettings(), retailer.getRetailerSettings()]);
    await settled();
    pictures.push(retailer.backgroundImage);
  }
  expect(pictures).toEqual(['b', 'b', 'c', 'a']);
  expect(request).toHaveBeenCalledTimes(3);
});

it('keeps the home page’s video and the phone number when the settings are loaded again', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const homePageVideos = [picture(1, 'web'), picture(3, 'app')];
  const { retailer } = setUp(() => ({ ...(configuration() as object), homePageVideos }));
  const first = await retailer.getRetailerSettings();
  first.contactPhone ||= '03-5550000';
  vi.setSystemTime(Date.now() + 31 * 60_000);
  expect(await retailer.getRetailerSettings()).toBe(first);
  await settled();
  const later = await retailer.getRetailerSettings();
  expect(later).not.toBe(first);
  expect(later).toMatchObject({ homePageActiveVideo: { url: 'app' }, contactPhone: '03-5550000' });
});

it('tries again at growing intervals if the settings can’t be loaded at the start', async () => {
  vi.useFakeTimers();
  const answers = [
    () => Promise.reject({ status: 503 }),
    () => Promise.reject({ status: 0 }),
    () => Promise.reject({ status: 0 }),
    configuration,
  ];
  const { retailer, request } = setUp(() => answers.shift()!());
  const settings = retailer.getRetailerSettings();
  const asked = [];
  for (const seconds of [1, 1, 3, 1, 7]) {
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    asked.push(request.mock.calls.length);
  }
  expect(asked).toEqual([1, 2, 2, 3, 3]);
  retailer.failure!.retry!();
  expect(await settings).toMatchObject({ id: 1 });
  // The test environment's storage also uses a timer after each change. This lets it end.
  await vi.advanceTimersByTimeAsync(0);
  expect([retailer.failure, vi.getTimerCount()]).toEqual([undefined, 0]);
});

it('lets the shopper try again if the settings can’t be loaded at the start', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const answers = [
    () => Promise.reject({ status: 503 }),
    () => '<html>Accept the terms of this network',
    configuration,
    () => Promise.reject('gone'),
    configuration,
  ];
  const { retailer } = setUp(() => answers.shift()!());
  const settings = retailer.getRetailerSettings();
  for (const status of [503, 0]) {
    await vi.waitFor(() => expect(retailer.failure).toMatchObject({ status, retry: expect.any(Function) }));
    retailer.failure!.retry!();
  }
  expect(await settings).toMatchObject({ id: 1 });
  expect(retailer.failure).toBeUndefined();
  vi.setSystemTime(Date.now() + 31 * 60_000);
  for (let i = 0; i < 3; i++) {
    expect(await retailer.getRetailerSettings()).toBe(await settings);
    await settled();
  }
  expect(answers).toHaveLength(1);
  vi.setSystemTime(Date.now() + 60_000);
  await retailer.getRetailerSettings().then(settled);
  expect(await retailer.getRetailerSettings()).not.toBe(await settings);
});

it('converts settings that the back end sends as texts to booleans or objects', async () => {
  const { retailer } = setUp(() =>
    configuration({
      specialNameReplacement: '{"2":"deal"}',
      specificAddressDetails: '{"2":',
      changeTimeSlot: '{"isActive":true}',
      activeLanguages: '[1]',
      showCouponsSpecials: 'false',
      enableDefaultCountry: 'true',
      isReceiptOption: 'False',
      showPointBalance: 0,
      isUseContactPage: '1',
    }),
  );
  const { settings }: RetailerSettings = await retailer.getRetailerSettings();
  expect(settings).toMatchObject({
    specialNameReplacement: { 2: 'deal' },
    changeTimeSlot: { isActive: true },
    activeLanguages: '[1]',
    showCouponsSpecials: false,
    enableDefaultCountry: true,
    isReceiptOption: false,
    showPointBalance: false,
    isUseContactPage: true,
  });
  expect(settings.specificAddressDetails).toBeUndefined();
});

it('converts numbers in settings to texts, and removes empty settings', async () => {
  const settings = {
    specialsCalculationTime: 3,
    deliveryMethodDefault: 1,
    setCartNameToBasket: 'true',
    creditCard3DSModes: 2,
    disclaimer: '',
    noDeliveriesTodayText: '<p dir="ltr">&nbsp;<br/></p>',
  };
  const branches = [
    {
      id: 1,
      settings: { appName: '', siteColor: null, shopTitle: 'null', minimumOrderPrice: 20, creditCard3DSModes: '1,3' },
    },
  ];
  const { retailer } = setUp(() => ({ ...(configuration(settings) as object), branches }));
  const found = await retailer.getRetailerSettings();
  expect([found.settings, found.branches[0].settings]).toEqual([
    { specialsCalculationTime: '3', deliveryMethodDefault: 1, setCartNameToBasket: 'true', creditCard3DSModes: ['2'] },
    { minimumOrderPrice: '20', creditCard3DSModes: ['1', '3'] },
  ]);
});

it('parses the settings embedded in the page only once', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const other = configuration({ minimumOrderPrice: 20 }) as RetailerSettings & { itself?: object };
  const { multiRetailers } = qv.mobileData;
  multiRetailers.retailers = [other];
  const { retailer } = setUp(() => configuration());
  const before = await retailer.getRetailerSettings();
  expect(other.settings.minimumOrderPrice).toBe('20');
  other.itself = other;
  vi.setSystemTime(Date.now() + 31 * 60_000);
  await retailer.getRetailerSettings().then(settled);
  expect(await retailer.getRetailerSettings()).not.toBe(before);
  delete multiRetailers.retailers;
});

describe('the domain for requests', () => {
  const lookup = `${API_BASE_URL}v2/retailers/:rid/domains/main`;
  const ping = 'https://shop.example/ping';

  it.each<[string, { answers: Record<string, unknown>; domain?: string }]>([
    [
      'is the retailer’s own if it responds to a ping',
      { answers: { [lookup]: { url: 'shop.example' }, [ping]: 'pong' }, domain: 'https://shop.example/' },
    ],
    [
      'is the default if the retailer’s own responds to a ping with a web page',
      { answers: { [lookup]: { url: 'shop.example/' }, [ping]: '<html>' } },
    ],
    ['is the default if the retailer has none of its own', { answers: { [lookup]: {} } }],
    ['is the default if the request for the retailer’s own fails', { answers: {} }],
  ])('%s', async (_, { answers, domain = API_BASE_URL }) => {
    const { retailer, request } = setUp(url => answers[url] ?? Promise.reject({ status: 500 }));
    expect(await retailer.getRetailerMainDomain()).toBe(domain);
    await retailer.getRetailerMainDomain();
    expect(request).toHaveBeenCalledTimes(Math.max(1, Object.keys(answers).length));
    expect(retailer.isBackEndUrl('https://shop.example/x')).toBe(domain !== API_BASE_URL);
    expect(retailer.isBackEndUrl(`${API_BASE_URL}x`)).toBe(true);
  });
});
