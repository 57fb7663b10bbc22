import { TestBed } from '@angular/core/testing';
import { ChosenArea } from './chosen-area';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { QvDeliveryTimesService } from './delivery-times';
import { DELIVERY_TYPES } from './enums';
import type { NextDelivery } from './next-slot';

const { DELIVERY, PICKUP, EXPRESS_DELIVERY } = DELIVERY_TYPES;

const request = vi.fn();
let config: {
  timeZoneOffset: number;
  branch: Record<string, unknown>;
  retailer: { settings: Record<string, unknown> };
  setLocalStorageItem: (key: string, value: unknown) => void;
};
let cart: { lines: Record<string, unknown>; total: { crossProductTagTypes?: Record<string, unknown> } };
let times: QvDeliveryTimesService;

beforeEach(() => {
  request.mockReset();
  localStorage.clear();
  // Monday, 02:00 UTC. In the retailer's time zone it is still Sunday.
  vi.useFakeTimers({ now: new Date('2026-03-02T02:00:00Z') });
  const setLocalStorageItem = (key: string, value: unknown) => localStorage.setItem(key, String(value));
  config = { timeZoneOffset: 240, branch: { id: 1 }, retailer: { settings: {} }, setLocalStorageItem };
  cart = { lines: {}, total: {} };
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      ...[ChosenArea, Config].map(provide => ({ provide, useValue: config })),
      { provide: Cart, useValue: cart },
    ],
  });
  times = TestBed.inject(QvDeliveryTimesService);
});

afterEach(() => void vi.useRealTimers());

const slot = (id: number, newFrom?: string, more = {}) => ({ id, type: 1, newFrom, ...more });
const day = (date: string, ...slots: unknown[]) => ({ date, isToday: false, day: 1, times: slots });
const area = (id: number, deliveryTypeId: number, localDelivery?: unknown) => ({
  id,
  name: `area ${id}`,
  deliveryTypeId,
  times: { localDelivery },
  timesObject: { times: { localDelivery } },
});

describe('loading the delivery slots', () => {
  const answer = area(10, DELIVERY, { 1: [day('2026-03-02', slot(1), slot(2))] });

  it('sends the first and the last day as text', async () => {
    request.mockResolvedValue(answer);
    await times.getTimes(DELIVERY, { startDate: new Date('2026-03-05'), maxDisplayDays: '2026-03-09' });
    const days = { startDate: '2026-03-05T00:00:00.000Z', maxDisplayDays: '2026-03-09' };
    expect(request.mock.calls[0][0].params).toMatchObject(days);
  });

  it('sends no second request within 5 seconds', async () => {
    request.mockResolvedValue(answer);
    const [first, second] = await Promise.all([times.getTimes(DELIVERY), times.getTimes(DELIVERY)]);
    first.times!.localDelivery![1]![0].times.pop();
    const third = await times.getTimes(DELIVERY);
    for (const each of [second, third]) expect(each.times!.localDelivery![1]![0].times).toHaveLength(2);
    expect(request).toHaveBeenCalledTimes(1);
    vi.advanceTimersByTime(5000);
    await times.getTimes(DELIVERY);
    expect(request).toHaveBeenCalledTimes(2);
  });

  it('sends a new request if the last one has failed', async () => {
    const failure = { statusCode: 404 };
    request.mockRejectedValueOnce(failure).mockResolvedValueOnce(answer);
    const both = await Promise.allSettled([times.getTimes(DELIVERY), times.getTimes(DELIVERY)]);
    expect(both.map(each => each.status === 'rejected' && each.reason)).toEqual([failure, failure]);
    await expect(times.getTimes(DELIVERY)).resolves.toBeTruthy();
  });

  const address = { city: 'Haifa' };
  it.each([
    [
      'scheduled and express slots for a delivery',
      DELIVERY,
      { address },
      { deliveryTypeId: [1, 5], address, languageId: 2 },
    ],
    ['only pickup slots for a pickup', PICKUP, { address }, { deliveryTypeId: 2, address: null }],
    [
      'only slots “within days” if the products in the cart take days',
      DELIVERY,
      { isDeliveryWithinDaysByTag: true },
      { deliveryTimeTypeId: 3 },
    ],
  ])('requests %s', async (_, type, query, sent) => {
    cart.total = { crossProductTagTypes: { 4: 4 } };
    request.mockResolvedValue(answer);
    await times.getTimes(type, query);
    expect(request.mock.calls[0][0].params).toMatchObject(sent);
    expect(request.mock.calls[0][0].params).not.toHaveProperty('isMobileExpress');
  });
});

describe('searching for the next slot', () => {
  const holder: NextDelivery = {};
  const answers = (delivery: unknown, pickup: unknown) =>
    request.mockImplementation(({ params }) => {
      const answer = params.deliveryTypeId === PICKUP ? pickup : delivery;
      return answer ? Promise.resolve(answer) : Promise.reject({ statusCode: 404 });
    });
  const late = slot(1, '2026-03-03T08:00:00Z');
  const early = slot(2, '2026-03-02T08:00:00Z');
  const withinHours = slot(3, '2026-03-02T06:00:00Z', { type: 2 });
  const withinDays = slot(4, undefined, { type: 3 });

  it.each([
    ['the earliest slot of several days', { 1: [day('a', late), day('b', early)] }, undefined, 2],
    [
      'a delivery “within hours” that comes before the scheduled ones',
      { 2: withinHours, 1: [day('a', early)] },
      undefined,
      3,
    ],
    ['a delivery “within days” if there is no other slot', { 1: [day('a')], 3: withinDays }, undefined, 4],
    ['a pickup that comes before the first delivery', { 1: [day('a', late)] }, { 1: [day('b', early)] }, 2],
  ])('finds %s', async (_, delivery, pickup, id) => {
    answers(area(10, DELIVERY, delivery), pickup && area(20, PICKUP, pickup));
    const next = await times.getNextDeliveryTimes(holder);
    expect(next?.nextTime?.id).toBe(id);
    expect(holder.times?.[0].id).toBe(id);
  });

  it('finds the next delivery, not an earlier pickup, if the shopper has chosen a delivery area', async () => {
    answers(area(10, DELIVERY, { 1: [day('a', late)] }), area(20, PICKUP, { 1: [day('b', early)] }));
    const next = await times.getNextDeliveryTimes(holder, { id: 10, deliveryTypeId: DELIVERY });
    expect(next).toMatchObject({ nextTime: { id: 1, date: 'a' }, area: { id: 10 } });
    expect(holder.currentNextDeliveryTypeId).toBe(DELIVERY);
    expect(holder.moreSlotsTypes).toEqual(['1', '2']);
  });

  it.each([
    ['returns a result without an area if the slots can’t be loaded', { statusCode: 503 }, DELIVERY, undefined, 'true'],
    ['finds a pickup point if the area has no deliveries', { statusCode: 404 }, DELIVERY, 20, 'false'],
    [
      'finds the chosen pickup point even if the delivery slots can’t be loaded',
      { statusCode: 503 },
      PICKUP,
      20,
      'true',
    ],
  ])('%s', async (_, failure, deliveryTypeId, id, isExpressSupported) => {
    localStorage.setItem('zentaroAreaSupportedExpressDelivery', 'true');
    const pickup = area(20, PICKUP, { 1: [day('a', late)] });
    request.mockImplementation(async ({ params }) => {
      if (params.deliveryTypeId === PICKUP) return pickup;
      throw failure;
    });
    const next = await times.getNextDeliveryTimes(holder, { id: deliveryTypeId * 10, deliveryTypeId });
    expect(next?.area?.id).toBe(id);
    expect(localStorage.getItem('zentaroAreaSupportedExpressDelivery')).toBe(isExpressSupported);
  });

  it.each([
    ['reports that nothing is delivered if no slot is free', undefined, true],
    ['doesn’t report that if a carrier delivers, which has no slots', [{ carrierCode: 'post' }], false],
  ])('%s', async (_, shipping, noAvailableDeliverySlots) => {
    const timesObject = { times: { shipping } };
    answers({ ...area(10, DELIVERY), timesObject, areas: [], haveAvailableDeliverySlots: false }, undefined);
    const next = await times.getNextDeliveryTimes(holder);
    expect(next).toMatchObject({ nextTime: undefined, noAvailableDeliverySlots });
    expect(holder.times).toEqual([]);
  });
});

describe('express delivery', () => {
  const express = (from: string, to: string, more = {}) =>
    area(11, EXPRESS_DELIVERY, { 5: { id: 5, isActive: true, isFull: false, newFrom: from, newTo: to, ...more } });
  const scheduled = area(10, DELIVERY, {});

  it.each([
    ['is available during its slot', express('2026-03-02T10:00:00Z', '2026-03-02T11:00:00Z'), 11, 'true'],
    ['isn’t available after its slot', express('2026-03-02T09:00:00Z', '2026-03-02T10:00:00Z'), undefined, 'false'],
    [
      'isn’t available if its slot is full',
      express('2026-03-02T10:00:00Z', '2026-03-02T11:00:00Z', { isFull: true }),
      undefined,
      'false',
    ],
    [
      'leaves an area for scheduled delivery if it has no slot any more',
      area(11, EXPRESS_DELIVERY, {}),
      undefined,
      null,
    ],
  ])('%s', async (_, found, id, stored) => {
    localStorage.setItem('zentaroBranchAreaId', '11');
    vi.setSystemTime(new Date('2026-03-02T10:30:00'));
    request.mockResolvedValue({ ...scheduled, areas: [found, scheduled] });
    await times.getNextDeliveryTimes({});
    expect(config.branch['foundScheduledDeliveryOrPickupArea']).toMatchObject({ id: 10 });
    expect((config.branch['foundExpressDeliveryArea'] as { id: number } | null)?.id).toBe(id);
    expect(localStorage.getItem('zentaroAreaSupportedExpressDelivery')).toBe(stored);
  });

  it.each([
    [
      'accepts a cart with exactly the highest quantity that it allows',
      10,
      undefined,
      { isUnderQuantityLimit: true, isEnabled: true },
    ],
    [
      'refuses a cart with a higher quantity than it allows',
      9.5,
      { 3: 3 },
      { isUnderQuantityLimit: false, isEnabled: true },
    ],
    [
      'refuses a cart with products that can’t be delivered by express',
      null,
      { none: true },
      { isUnderQuantityLimit: true, isEnabled: false },
    ],
  ])('%s', (_, limit, crossProductTagTypes, suits) => {
    cart.lines = [4, 3.5, 2.5].map(quantity => ({ type: 1, quantity, product: {} })) as never;
    cart.total = { crossProductTagTypes };
    expect(times.getExpressTimeProductTagLimits(true, limit)).toEqual(suits);
  });
});

it('the list of delivery days starts with today in the retailer’s time zone', () => {
  const week = times.timesObject({ 0: [{ id: 1, type: 1 }] })[1]!;
  expect(week.map(({ day, isToday, times }) => [day, isToday, times.length])).toEqual([
    [0, true, 1],
    ...[1, 2, 3, 4, 5, 6].map(each => [each, false, 0]),
  ]);
  expect(week[0].date).toEqual(new Date('2026-03-01T00:00:00Z'));
});
