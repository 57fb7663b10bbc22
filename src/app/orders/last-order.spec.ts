import { TestBed } from '@angular/core/testing';
import { Session } from '../account/session';
import { DeliveryMode } from '../areas/delivery-mode';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { display, setDisplay } from '../frame/filters/display';
import { Root } from '../frame/root';
import { LastOrder } from './last-order';
import { Orders } from './orders';
import type { Order } from './types';

const PERIOD = 240_000;
const open: Order = { id: 4, statusId: 1, shippingTimeTo: '2026-03-03T10:00:00Z' };
const settle = () => vi.advanceTimersByTimeAsync(0);

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-02T12:00:00Z') });
  setDisplay({ ...display, retailer: { settings: {} } });
});
afterEach(() => void vi.useRealTimers());

function start({ last = open as Order | null, cached = null as Order | null, isBlocked = false } = {}) {
  const orders = {
    lastOrder: cached,
    getLastOrder: vi.fn(async () => last),
    getOrderStatus: vi.fn(async (): Promise<Partial<Order>> => ({ ...open, statusId: 3 })),
    checkIfUserCanUpdateOrder: vi.fn(async () => ({ isCustomerEditBlocked: isBlocked })),
    editOrderDialog: vi.fn(async () => Promise.reject()),
  };
  const alert = vi.fn(async (_: unknown) => undefined);
  TestBed.configureTestingModule({
    providers: [
      LastOrder,
      { provide: Config, useValue: { timeZoneOffset: 300 } },
      { provide: DeliveryMode, useValue: { isOffered: true } },
      { provide: MDesign, useValue: { alert } },
      { provide: Orders, useValue: orders },
      { provide: Root, useValue: {} },
      { provide: Session, useValue: { getUserLoginData: () => ({}) } },
    ],
  });
  return { widget: TestBed.inject(LastOrder), orders, alert };
}

it('shows the cached last order at once, without a request', async () => {
  const { widget, orders } = start({ cached: { id: 3 } });
  expect([widget.order?.id, orders.getLastOrder.mock.calls.length]).toEqual([3, 0]);
  widget.loadLastOrder();
  widget.loadLastOrder();
  await settle();
  expect([widget.order?.id, orders.getLastOrder.mock.calls.length]).toEqual([4, 1]);
  expect(orders.lastOrder).toBe(open);
});

it('requests the status of the last order every few minutes until the order is delivered', async () => {
  const { widget, orders } = start();
  const told = vi.fn();
  TestBed.inject(Events).on('editOrder.polling', told);
  await vi.advanceTimersByTimeAsync(PERIOD + 1);
  expect([widget.order, orders.lastOrder].map(order => order?.statusId)).toEqual([3, 3]);
  await vi.advanceTimersByTimeAsync(3 * PERIOD);
  expect([orders.getOrderStatus, told].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});

it.each([
  ['there is no order', null],
  ['the order is cancelled', { ...open, statusId: 4 as const }],
  ['the order’s slot is over', { ...open, shippingTimeTo: '2026-03-01T10:00:00Z' }],
])('doesn’t request the status of the last order if %s', async (_, last) => {
  const { orders } = start({ last });
  await vi.advanceTimersByTimeAsync(2 * PERIOD);
  expect(orders.getOrderStatus).not.toHaveBeenCalled();
});

it.each([
  ['is being packed', { statusId: 6 as const }, 'We have started collecting your original order.\n'],
  ['has been packed', { statusId: 2 as const }, 'We have finished collecting your original order.\n'],
  ['is cancelled', { statusId: 4 as const }, 'This is a cancelled order.\n'],
  ['was bought in a branch with Pick & Go', { branchDeliveryTypeId: 3 as const }, 'This is a pick and go order\n'],
  ['is new, but its slot is over', { shippingTimeTo: '2026-03-01T10:00:00Z' }, ''],
])('says that the last order can no longer be changed if it %s', async (_name, more, reason) => {
  const { widget, orders, alert } = start({ last: { ...open, ...more } });
  await settle();
  await widget.editOrder(new Event('click'));
  expect(alert).toHaveBeenCalledWith(`${reason}Your order can no longer be changed.`);
  expect(orders.editOrderDialog).not.toHaveBeenCalled();
});

it.each([
  ['can change a new order', {}, true],
  [
    'can’t change an order for express delivery',
    { branchDeliveryTypeId: 1 as const, deliveryTimeTypeId: 5 as const },
    false,
  ],
  ['can’t change an order that is being packed', { statusId: 6 as const }, false],
  ['can’t change any order but the last', { id: 5 }, false],
])('the shopper %s', async (_, more, isOffered) => {
  const { widget } = start({ last: { ...open, ...more } });
  await settle();
  expect(widget.isChangeable(open.id)).toBe(isOffered);
});

it.each([
  ['tomorrow if it is still Sunday in the shop’s time zone', '2026-03-02T03:00:00Z', [false, true]],
  ['today if it is Monday in the shop’s time zone', '2026-03-02T12:00:00Z', [true, false]],
  ['today until it is midnight in the shop’s time zone', '2026-03-03T04:30:00Z', [true, false]],
])('a delivery on Monday is due %s', async (_, now, isDue) => {
  vi.setSystemTime(now);
  const slot = { shippingTimeFrom: '2026-03-02T22:00:00Z', shippingTimeTo: '2026-03-03T00:00:00Z' };
  const { widget } = start({ cached: { ...open, ...slot } });
  expect([widget.isDeliveryToday(), widget.isDeliveryToday(1)]).toEqual(isDue);
});

it('reloads the last order from the back end after the shopper has declined to edit it', async () => {
  const { widget, orders } = start();
  // The shopper taps “Edit order” before the order is loaded.
  const tapped = widget.editOrder(new Event('click'));
  await tapped;
  expect(orders.editOrderDialog).toHaveBeenCalledWith(open);
  expect(orders.getLastOrder).toHaveBeenCalledTimes(2);
});
