import { DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../../areas/enums';
import { display, useDisplay } from '../../frame/filters/display';
import {
  calculateLastUpdateOrderDateTime,
  checkCanUpdateTimeSlot,
  isOrderEditable,
  isOrderInStatuses,
} from './edit-policy';
import { ORDER_STATUSES, ORDER_STATUS_STAGES, OrderStatus } from '../enums';
import type { Order } from '../types';

const { NEW, PROCESSING, COLLECTED, REGISTERED, CHARGED, DELIVERED, CANCELLED } = ORDER_STATUSES;
type Stage = keyof typeof ORDER_STATUS_STAGES;

const before = display;
const retailer = (own: object, premiumFeaturesEnabled: number[] = []) =>
  useDisplay({ ...before, retailer: { settings: own, premiumFeaturesEnabled } });

/** A device two hours ahead of Greenwich, on a Monday at 14:00 there. */
beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-02T12:00:00Z') });
  vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(-120);
  vi.spyOn(Date.prototype, 'getHours').mockImplementation(function (this: Date) {
    return (this.getUTCHours() + 2) % 24;
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  useDisplay(before);
});

it.each<[name: string, status: number, aisles: OrderStatus[], stage: Stage | undefined]>([
  ['a new order', NEW, [], 'RECEIVED'],
  ['a new order of which an aisle is being collected', NEW, [NEW, PROCESSING], 'IN_PROCESS'],
  ['a new order with a charged aisle', NEW, [CHARGED, PROCESSING], 'READY'],
  ['a collected order with an aisle left behind', COLLECTED, [NEW], 'IN_PROCESS'],
  ['a delivered order', DELIVERED, [COLLECTED], 'FINISH'],
  ['an order whose aisle says something unknown', PROCESSING, [99 as OrderStatus], 'IN_PROCESS'],
  ['an order that says something unknown', 99, [PROCESSING], undefined],
])('%s is at its furthest status', (_name, statusId, aisles, expected) => {
  const order = { id: 1, statusId: statusId as OrderStatus, aisleStatuses: aisles.map(status => ({ status })) };
  const stages = Object.entries(ORDER_STATUS_STAGES).filter(([, stage]) => isOrderInStatuses(order, stage));
  expect(stages.map(([name]) => name)).toEqual(expected ? [expected] : []);
});

const byStatus = { allowUpdateOrder: true };
const byHours = { updateOrderType: '2', maxHourForOrderUpdate: '14', minutesBeforeTimeSlot: '240' };
const at = (time: string) => `2026-03-02T${time}:00.000Z`;

it.each<[name: string, settings: object, order: Partial<Order>, editable: boolean]>([
  ['new', {}, {}, true],
  ['new, blocked by the store', {}, { isCustomerEditBlocked: true }, false],
  // 14:00 on the shop's clock, written as UTC, is now.
  ['new, its slot over for a minute', {}, { shippingTimeTo: at('13:59') }, false],
  ['new, its slot over in a minute', {}, { shippingTimeTo: at('14:01') }, true],
  ['new, delivered within days', {}, { shippingTimeTo: undefined }, true],
  ['new, to pick and go', {}, { branchDeliveryTypeId: DELIVERY_TYPES.PICK_AND_GO }, false],
  ['being collected', byStatus, { statusId: PROCESSING }, true],
  ['being collected, of a strict shop', {}, { statusId: PROCESSING }, false],
  ['collected', byStatus, { statusId: COLLECTED }, false],
  ['registered', byStatus, { statusId: REGISTERED }, false],
  ['new, though an aisle is charged', byStatus, { aisleStatuses: [{ status: CHARGED }] }, false],
  ['early in the day', { ...byHours, maxHourForOrderUpdate: '15' }, { shippingTimeFrom: at('13:00') }, true],
  // Four hours before 18:00 on the shop's clock, written as UTC, is now.
  ['just before the last moment', byHours, { shippingTimeFrom: at('18:01') }, true],
  ['past the last moment', byHours, { shippingTimeFrom: at('18:00') }, false],
  ['charged, past the last moment', byHours, { statusId: CHARGED, shippingTimeFrom: at('13:00') }, false],
  [
    'charged, where that may be edited',
    { ...byHours, allowUpdateAfterOrderClosed: true },
    { statusId: CHARGED, shippingTimeFrom: at('13:00') },
    true,
  ],
  ['delivered, early in the day', { ...byHours, maxHourForOrderUpdate: '24' }, { statusId: DELIVERED }, false],
  ['cancelled, before its slot', byHours, { statusId: CANCELLED, shippingTimeFrom: at('23:00') }, false],
])('an order that is %s', (_name, own, order, editable) => {
  retailer(own);
  expect(isOrderEditable({ id: 1, statusId: NEW, shippingTimeTo: at('20:00'), ...order })).toBe(editable);
});

it.each<[name: string, order: Partial<Order>, slots: object, can: boolean]>([
  ['in time', {}, {}, true],
  ['for an express order', { deliveryTimeTypeId: DELIVERY_TIMES_TYPES.EXPRESS_DELIVERY }, {}, false],
  ['for an order being collected', { statusId: PROCESSING }, {}, false],
  ['four hours before the slot', { shippingTimeFrom: at('18:00') }, {}, false],
  ['a minute before that', { shippingTimeFrom: at('18:01') }, {}, true],
  ['two days after the order', { timePlaced: '2026-02-28T12:00:00Z' }, {}, false],
  [
    'two days after the order, where three will do',
    { timePlaced: '2026-02-28T12:00:00Z' },
    { maxPostponeDays: 3 },
    true,
  ],
  ['without a number of hours', {}, { canUpdateBeforeHours: undefined }, false],
  ['where it is off', {}, { isActive: false }, false],
])('another slot may be chosen %s', (_name, order, slots, can) => {
  retailer({ changeTimeSlot: { isActive: true, canUpdateBeforeHours: 4, ...slots } }, [25]);
  const usual = {
    statusId: NEW,
    deliveryTimeTypeId: 1 as const,
    timePlaced: at('09:00'),
    shippingTimeFrom: at('20:00'),
  };
  expect(checkCanUpdateTimeSlot({ id: 1, ...usual, ...order })).toBe(can);
});

it('knows no last moment without the premium feature', () => {
  retailer({ changeTimeSlot: { isActive: true, canUpdateBeforeHours: 4 } });
  expect(calculateLastUpdateOrderDateTime(at('20:00'))).toBeNull();
});
