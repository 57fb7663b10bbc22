/*
 * Checks when an order counts as being at a stage, may be edited, or may be moved to another slot.
 * Before each test the clock is frozen and the device's time zone is simulated, so results don't
 * depend on the machine that runs them. A case lists only what differs from an order and settings
 * defined in the test body, which puts the settings in the shared `display` before it calls the
 * policy. Afterwards the clock, the `Date` methods and `display` are put back.
 */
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
/**
 * Replaces the whole retailer, so a setting that a case doesn't name is undefined and the policy
 * falls back to its default. Without a second argument no premium feature is on.
 */
const retailer = (own: object, premiumFeaturesEnabled: number[] = []) =>
  setDisplay({ ...before, retailer: { settings: own, premiumFeaturesEnabled } });

/** The device's clock is two hours ahead of UTC, and shows 14:00 on a Monday. */
beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-02T12:00:00Z') });
  // The offset is negative east of UTC. A slot end of 14:01 written as UTC thus becomes 12:01 UTC,
  // one minute after the frozen time.
  vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(-120);
  // Must be a `function`, because an arrow function wouldn't get the date as `this`. The remainder
  // wraps late hours: 23 UTC gives 1.
  vi.spyOn(Date.prototype, 'getHours').mockImplementation(function (this: Date) {
    return (this.getUTCHours() + 2) % 24;
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  setDisplay(before);
});

// With aisles CHARGED and PROCESSING, a NEW order ends up at CHARGED, whichever aisle comes first.
// An unknown aisle status ranks at -1, so it can't win.
it.each<[name: string, status: number, aisles: OrderStatus[], stage: Stage | undefined]>([
  ['a new order is RECEIVED', NEW, [], 'RECEIVED'],
  ['a new order is IN_PROCESS if the products of one aisle are being packed', NEW, [NEW, PROCESSING], 'IN_PROCESS'],
  ['a new order is READY if the products of one aisle are already charged', NEW, [CHARGED, PROCESSING], 'READY'],
  ['a packed order is IN_PROCESS even if the products of one aisle aren’t packed yet', COLLECTED, [NEW], 'IN_PROCESS'],
  ['a delivered order is at FINISH even if one aisle is only marked as packed', DELIVERED, [COLLECTED], 'FINISH'],
  [
    'an order being packed is IN_PROCESS even if one aisle has an unknown status',
    PROCESSING,
    [99 as OrderStatus],
    'IN_PROCESS',
  ],
  ['an order of unknown status has no stage', 99, [PROCESSING], undefined],
])('the stage of an order: %s', (_name, statusId, aisles, expected) => {
  const order = { id: 1, statusId: statusId as OrderStatus, aisleStatuses: aisles.map(status => ({ status })) };
  // Tries all stages instead of just the expected one, so an order that matches two stages fails
  // the test.
  const stages = Object.entries(ORDER_STATUS_STAGES).filter(([, stage]) => isOrderInStatuses(order, stage));
  expect(stages.map(([name]) => name)).toEqual(expected ? [expected] : []);
});

const byStatus = { allowUpdateOrder: true };
/**
 * The hour is 14, and 14 < 14 is false, so the hour rule doesn't apply and the 240 minutes decide.
 * A case that needs the hour rule raises `maxHourForOrderUpdate`.
 */
const byHours = { updateOrderType: '2', maxHourForOrderUpdate: '14', minutesBeforeTimeSlot: '240' };
const at = (time: string) => `2026-03-02T${time}:00.000Z`;

it.each<[name: string, settings: object, order: Partial<Order>, editable: boolean]>([
  ['can be edited if it is new', {}, {}, true],
  ['can’t be edited if the store has blocked it', {}, { isCustomerEditBlocked: true }, false],
  // It is 14:00 in the shop. Slots write the shop's local time as if it were UTC.
  ['can’t be edited if its slot ended a minute ago', {}, { shippingTimeTo: at('13:59') }, false],
  ['can be edited if its slot ends in a minute', {}, { shippingTimeTo: at('14:01') }, true],
  ['can be edited if it is delivered within days instead of in a slot', {}, { shippingTimeTo: undefined }, true],
  [
    'can’t be edited if the shopper bought it in a branch with Pick & Go',
    {},
    { branchDeliveryTypeId: DELIVERY_TYPES.PICK_AND_GO },
    false,
  ],
  ['can be edited while it is being packed if the retailer allows that', byStatus, { statusId: PROCESSING }, true],
  ['can’t be edited while it is being packed if the retailer doesn’t allow that', {}, { statusId: PROCESSING }, false],
  ['can’t be edited once it is packed', byStatus, { statusId: COLLECTED }, false],
  ['can’t be edited once the store has registered it', byStatus, { statusId: REGISTERED }, false],
  ['can’t be edited once some of its products are charged', byStatus, { aisleStatuses: [{ status: CHARGED }] }, false],
  [
    'can be edited even in its slot until the hour that the retailer has set',
    { ...byHours, maxHourForOrderUpdate: '15' },
    { shippingTimeFrom: at('13:00') },
    true,
  ],
  // It is 14:00 in the shop, which is four hours (`minutesBeforeTimeSlot`) before 18:00.
  ['can be edited a minute before the retailer’s deadline', byHours, { shippingTimeFrom: at('18:01') }, true],
  ['can’t be edited from the retailer’s deadline on', byHours, { shippingTimeFrom: at('18:00') }, false],
  [
    'can’t be edited in its slot if it is already charged',
    byHours,
    { statusId: CHARGED, shippingTimeFrom: at('13:00') },
    false,
  ],
  [
    'can be edited in its slot, although it is charged, if the retailer allows that',
    { ...byHours, allowUpdateAfterOrderClosed: true },
    { statusId: CHARGED, shippingTimeFrom: at('13:00') },
    true,
  ],
  ['can’t be edited after the delivery', { ...byHours, maxHourForOrderUpdate: '24' }, { statusId: DELIVERED }, false],
  ['can’t be edited if it is cancelled', byHours, { statusId: CANCELLED, shippingTimeFrom: at('23:00') }, false],
])('an order %s', (_name, own, order, editable) => {
  retailer(own);
  // The case is spread last, so an explicit `shippingTimeTo: undefined` removes the default slot
  // end. The policy then compares NaN with the current time, which is false, and the slot doesn't
  // count as ended.
  expect(isOrderEditable({ id: 1, statusId: NEW, shippingTimeTo: at('20:00'), ...order })).toBe(editable);
});

// An order placed on 28 February at 12:00 UTC can be moved until 1 March at 12:00 by default,
// which has passed. With three days the limit is 3 March.
it.each<[name: string, order: Partial<Order>, slots: object, can: boolean]>([
  ['can be moved to another slot if it is new, and enough time is left', {}, {}, true],
  [
    'can’t be moved to another slot if it is for express delivery',
    { deliveryTimeTypeId: DELIVERY_TIMES_TYPES.EXPRESS_DELIVERY },
    {},
    false,
  ],
  ['can’t be moved to another slot while it is being packed', { statusId: PROCESSING }, {}, false],
  ['can’t be moved to another slot from the retailer’s deadline on', { shippingTimeFrom: at('18:00') }, {}, false],
  ['can be moved to another slot a minute before the retailer’s deadline', { shippingTimeFrom: at('18:01') }, {}, true],
  ['can’t be moved to another slot two days after it was placed', { timePlaced: '2026-02-28T12:00:00Z' }, {}, false],
  [
    'can be moved to another slot two days after it was placed if the retailer allows three',
    { timePlaced: '2026-02-28T12:00:00Z' },
    { maxPostponeDays: 3 },
    true,
  ],
  [
    'can’t be moved to another slot if the retailer has set no deadline',
    {},
    { canUpdateBeforeHours: undefined },
    false,
  ],
  ['can’t be moved to another slot if the retailer doesn’t allow that', {}, { isActive: false }, false],
])('an order %s', (_name, order, slots, can) => {
  // 25 is the feature number that the policy looks for. Without it there is no deadline, and the
  // cases that expect true would fail.
  retailer({ changeTimeSlot: { isActive: true, canUpdateBeforeHours: 4, ...slots } }, [25]);
  // Meets every condition: the deadline is 16:00 in the shop, two hours ahead. Unlike the slot,
  // `timePlaced` is real UTC and isn't shifted.
  const usual = {
    statusId: NEW,
    deliveryTimeTypeId: 1 as const,
    timePlaced: at('09:00'),
    shippingTimeFrom: at('20:00'),
  };
  expect(checkCanUpdateTimeSlot({ id: 1, ...usual, ...order })).toBe(can);
});

it('an order can’t be moved to another slot if the retailer lacks the premium feature for that', () => {
  // The other settings would allow the move, so only the absent feature can lead to null.
  retailer({ changeTimeSlot: { isActive: true, canUpdateBeforeHours: 4 } });
  expect(calculateLastUpdateOrderDateTime(at('20:00'))).toBeNull();
});
