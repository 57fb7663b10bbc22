import { TestBed } from '@angular/core/testing';
import { AreaFinder } from '../../../areas/area-finder';
import { QvDeliveryTimesService } from '../../../areas/delivery-times';
import { DeliveryMode } from '../../../areas/delivery-mode';
import { Cart } from '../../../cart/cart';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { display, setDisplay } from '../../../frame/filters/display';
import { Root } from '../../../frame/root';
import { Orders } from '../../../orders/orders';
import { SlotChange } from '../../../orders/edit/slot-change';
import { UpdateOrderV2Ctrl } from '../update-order-v2';
import { EditOrderTimeslotCtrl } from './edit-time-slot';

const at = (day: number, hour: number) => `2026-03-0${day}T${String(hour).padStart(2, '0')}:00:00.000Z`;
const slot = (id: number, day: number, from: number, to = from + 2) => {
  return { id, from: at(day, from), newFrom: at(day, from), newTo: at(day, to) };
};

/**
 * Opens the dialog for an order with the slot on the 2nd from 10 to 12. The order may be moved until three days after
 * it was placed.
 */
async function open(
  times: ReturnType<typeof slot>[],
  { timePlaced = at(1, 9), timeZoneOffset = 0, listed = [2, 3, 4, 5] } = {},
) {
  setDisplay({ ...display, retailer: { settings: { changeTimeSlot: { maxPostponeDays: 3 } } } });
  const order = {
    ...{ id: 4, branchDeliveryTypeId: 1, branchAreaId: 1, timePlaced },
    ...{ shippingTimeFrom: at(2, 10), shippingTimeTo: at(2, 12) },
  };
  const days = listed.map(day => ({
    date: at(day, 0),
    times: times.filter(({ newFrom }) => newFrom.startsWith(at(day, 0).slice(0, 10))),
  }));
  const area = { id: 1, timesObject: { times: { localDelivery: { 1: days } } } };
  const delivery: { slot?: { id: number } } = {};
  const provided = new Map<unknown, object>([
    [Cart, {}],
    [Config, { language: { id: 2, culture: 'en' }, retailer: {}, timeZoneOffset }],
    [DeliveryMode, {}],
    [MDesign, {}],
    [OpenDialog, { options: {}, restoreAndKeep: () => undefined }],
    [Orders, { orderInEdit: order, findOrderInEdit: async () => order }],
    [AreaFinder, { getAreas: async () => [] }],
    [QvDeliveryTimesService, { getTimes: async () => ({ area }), now: () => new Date(at(1, 9)) }],
    [Root, {}],
    [SlotChange, {}],
    [UpdateOrderV2Ctrl, { delivery, orderId: () => 4 }],
  ]);
  TestBed.configureTestingModule({ providers: [...provided].map(([provide, useValue]) => ({ provide, useValue })) });
  const fixture = TestBed.createComponent(EditOrderTimeslotCtrl);
  fixture.detectChanges();
  await fixture.whenStable();
  const { timesSlots, isAbleUpdate } = fixture.componentInstance as unknown as {
    timesSlots: { date: string }[];
    isAbleUpdate: boolean;
  };
  return { chosen: delivery.slot?.id, isAbleUpdate, days: timesSlots.length, fixture };
}

it.each([
  ['the order’s current slot', [slot(1, 2, 8), slot(2, 2, 10)], 2, false],
  ['the first slot if the order’s current one is no longer available', [slot(1, 3, 12), slot(2, 3, 8)], 2, true],
  ['a slot that begins at the same time as the order’s current one', [slot(1, 2, 10, 14)], 1, false],
  ['nothing if there are no slots', [], undefined, false],
])('the dialog for moving an order to another slot preselects %s', async (_name, times, chosen, isAbleUpdate) => {
  // Of the four days, the 5th is too late.
  expect(await open(times)).toMatchObject({ chosen, isAbleUpdate, days: 3 });
});

it('says that no slots are available if the back end returns none', async () => {
  const { fixture } = await open([], { listed: [] });
  fixture.detectChanges();
  expect((fixture.nativeElement as HTMLElement).textContent).toContain('No available slots');
});

it.each([
  ['in the evening by American time', at(2, 1), 300],
  ['after midnight by Israeli time', '2026-02-28T23:00:00.000Z', -120],
])('an order placed %s can be moved to one of the next three days', async (_when, timePlaced, offset) => {
  expect((await open([], { timePlaced, timeZoneOffset: offset })).days).toBe(3);
});
