import { DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../../areas/enums';
import { display, setDisplay } from '../../frame/filters/display';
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
  setDisplay({ ...before, retailer: { settings: own, premiumFeaturesEnabled } });

/** The device's clock is two hours ahead of UTC, and shows 14:00 on a Monday. */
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
  setDisplay(before);
});

it.each<[name: string, status: number, aisles: OrderStatus[], stage: Stage | undefined]>([
  ['a new order is RECEIVED', NEW, [], 'RECEIVED'],
  ['a new order with an aisle that is being packed is IN_PROCESS', NEW, [NEW, PROCESSING], 'IN_PROCESS'],
  ['a new order with a charged aisle is READY', NEW, [CHARGED, PROCESSING], 'READY'],
  ['a packed order with a new aisle is IN_PROCESS', COLLECTED, [NEW], 'IN_PROCESS'],
  ['a delivered order with a packed aisle is at FINISH', DELIVERED, [COLLECTED], 'FINISH'],
  ['a processed order with an aisle of unknown status is IN_PROCESS', PROCESSING, [99 as OrderStatus], 'IN_PROCESS'],
  ['an order of unknown status is at no stage', 99, [PROCESSING], undefined],
])('isOrderInStatuses finds the stage of an order: %s', (_name, statusId, aisles, expected) => {
  const order = { id: 1, statusId: statusId as OrderStatus, aisleStatuses: aisles.map(status => ({ status })) };
  const stages = Object.entries(ORDER_STATUS_STAGES).filter(([, stage]) => isOrderInStatuses(order, stage));
  expect(stages.map(([name]) => name)).toEqual(expected ? [expected] : []);
});

const byStatus = { allowUpdateOrder: true };
const byHours = { updateOrderType: '2', maxHourForOrderUpdate: '14', minutesBeforeTimeSlot: '240' };
const at = (time: string) => `2026-03-02T${time}:00.000Z`;

it.each<[name: string, settings: object, order: Partial<Order>, editable: boolean]>([
  ['new', {}, {}, true],
  ['new, but blocked by the store', {}, { isCustomerEditBlocked: true }, false],
  // It is 14:00 in the shop. Slots write the shop's local time as if it were UTC.
  ['new, but whose slot ended a minute ago', {}, { shippingTimeTo: at('13:59') }, false],
  ['new, and whose slot ends in a minute', {}, { shippingTimeTo: at('14:01') }, true],
  ['new, and delivered within days instead of in a slot', {}, { shippingTimeTo: undefined }, true],
  ['new, but for Pick & Go', {}, { branchDeliveryTypeId: DELIVERY_TYPES.PICK_AND_GO }, false],
  ['being packed, with allowUpdateOrder', byStatus, { statusId: PROCESSING }, true],
  ['being packed, without allowUpdateOrder', {}, { statusId: PROCESSING }, false],
  ['packed, with allowUpdateOrder', byStatus, { statusId: COLLECTED }, false],
  ['registered, with allowUpdateOrder', byStatus, { statusId: REGISTERED }, false],
  ['new, but has a charged aisle', byStatus, { aisleStatuses: [{ status: CHARGED }] }, false],
  [
    'in its slot, but before the hour in maxHourForOrderUpdate',
    { ...byHours, maxHourForOrderUpdate: '15' },
    { shippingTimeFrom: at('13:00') },
    true,
  ],
  // It is 14:00 in the shop, which is four hours (`minutesBeforeTimeSlot`) before 18:00.
  ['a minute before the deadline of minutesBeforeTimeSlot', byHours, { shippingTimeFrom: at('18:01') }, true],
  ['exactly at the deadline of minutesBeforeTimeSlot', byHours, { shippingTimeFrom: at('18:00') }, false],
  ['charged, and in its slot', byHours, { statusId: CHARGED, shippingTimeFrom: at('13:00') }, false],
  [
    'charged, and in its slot, with allowUpdateAfterOrderClosed',
    { ...byHours, allowUpdateAfterOrderClosed: true },
    { statusId: CHARGED, shippingTimeFrom: at('13:00') },
    true,
  ],
  [
    'delivered, before maxHourForOrderUpdate',
    { ...byHours, maxHourForOrderUpdate: '24' },
    { statusId: DELIVERED },
    false,
  ],
  ['cancelled, hours before its slot', byHours, { statusId: CANCELLED, shippingTimeFrom: at('23:00') }, false],
])('decides whether an order can be edited (%s)', (_name, own, order, editable) => {
  retailer(own);
  expect(isOrderEditable({ id: 1, statusId: NEW, shippingTimeTo: at('20:00'), ...order })).toBe(editable);
});

it.each<[name: string, order: Partial<Order>, slots: object, can: boolean]>([
  ['for a new order with enough time left', {}, {}, true],
  ['for an express order', { deliveryTimeTypeId: DELIVERY_TIMES_TYPES.EXPRESS_DELIVERY }, {}, false],
  ['for an order being packed', { statusId: PROCESSING }, {}, false],
  ['exactly at the deadline of canUpdateBeforeHours', { shippingTimeFrom: at('18:00') }, {}, false],
  ['a minute before the deadline of canUpdateBeforeHours', { shippingTimeFrom: at('18:01') }, {}, true],
  ['two days after the order was placed', { timePlaced: '2026-02-28T12:00:00Z' }, {}, false],
  [
    'two days after the order was placed, if maxPostponeDays is 3',
    { timePlaced: '2026-02-28T12:00:00Z' },
    { maxPostponeDays: 3 },
    true,
  ],
  ['if canUpdateBeforeHours isn’t set', {}, { canUpdateBeforeHours: undefined }, false],
  ['if the retailer doesn’t let shoppers change slots', {}, { isActive: false }, false],
])('decides whether an order can be moved to another slot (%s)', (_name, order, slots, can) => {
  retailer({ changeTimeSlot: { isActive: true, canUpdateBeforeHours: 4, ...slots } }, [25]);
  const usual = {
    statusId: NEW,
    deliveryTimeTypeId: 1 as const,
    timePlaced: at('09:00'),
    shippingTimeFrom: at('20:00'),
  };
  expect(checkCanUpdateTimeSlot({ id: 1, ...usual, ...order })).toBe(can);
});

it('an order can’t be moved to another slot if the retailer lacks the premium feature for that', () => {
  retailer({ changeTimeSlot: { isActive: true, canUpdateBeforeHours: 4 } });
  expect(calculateLastUpdateOrderDateTime(at('20:00'))).toBeNull();
});
