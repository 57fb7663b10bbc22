import { TestBed } from '@angular/core/testing';
import { ChosenArea } from '../chosen-area';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { QvDeliveryAreasService } from '../delivery-areas';
import { DeliveryNoSlots } from '../delivery-no-slots-popup/delivery-no-slots';
import { QvDeliveryTimesService } from '../delivery-times';
import type { NextDelivery } from '../next-slot';
import { NextDeliveryWidget } from './next-delivery';

/**
 * Creates the widget with the given configuration and a mocked service for the slots. `event` is when the shop asks for
 * an area.
 */
function create(config: object, getNextDeliveryTimes: (holder: NextDelivery) => Promise<unknown>, event = 3) {
  const design = { alert: vi.fn() };
  TestBed.configureTestingModule({
    providers: [
      ...[ChosenArea, Config].map(provide => ({
        provide,
        useValue: { waitForInit: async () => true, branch: {}, getBranchArea: () => null, ...config },
      })),
      {
        provide: QvDeliveryTimesService,
        useValue: { getNextDeliveryTimes, now: () => new Date('2026-03-06T12:00:00Z') },
      },
      { provide: QvDeliveryAreasService, useValue: { getChooseAreaEvent: async () => event } },
      { provide: MDesign, useValue: design },
      { provide: Session, useValue: { getUserLoginData: () => undefined } },
      ...[Cart, DeliveryNoSlots, User].map(provide => ({ provide, useValue: {} })),
    ],
  }).overrideComponent(NextDeliveryWidget, { set: { template: '{{ next?.id }}', imports: [], host: {} } });
  return { fixture: TestBed.createComponent(NextDeliveryWidget), design };
}

it('if the area changes while its slots are loading, shows only those of the new area', async () => {
  const answers: ((id: number) => void)[] = [];
  const getNextDeliveryTimes = (holder: NextDelivery) =>
    new Promise(resolve =>
      answers.push(id => {
        const nextTime = { id, type: 1, isToday: true } as const;
        holder.times = [nextTime];
        resolve({ nextTime });
      }),
    );
  const { fixture } = create({ retailer: { settings: {} } }, getNextDeliveryTimes);
  TestBed.inject(Events).emit('config.branchAreaId.set');
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  for (const index of [1, 0]) {
    answers[index](index);
    await fixture.whenStable();
  }
  fixture.detectChanges();
  expect(fixture.nativeElement.textContent).toBe('1');
});

it.each([
  ['shows no alert if the slots can’t be loaded', undefined, 0],
  ['shows an alert if there are no deliveries today', { id: 7, name: 'Haifa' }, 1],
])('%s', async (_, area, calls) => {
  const setBranchArea = vi.fn();
  const retailer = { status: 2, settings: { noDeliveriesTodayText: 'Back tomorrow' } };
  const { design } = create({ retailer, setBranchArea }, async () => ({ area, noAvailableDeliverySlots: false }), 1);
  await TestBed.inject(Events).next('nextDelivery.toggle');
  await Promise.resolve();
  expect(design.alert).toHaveBeenCalledTimes(calls);
  expect(setBranchArea.mock.calls).toEqual(area ? [[7, 'Haifa']] : []);
});

it('loads the slots again if the shopper returns to the app after an hour', async () => {
  const area = { id: 7, name: 'Haifa' };
  const getNextDeliveryTimes = vi.fn(async () => ({ area, nextTime: { isToday: true } }));
  const { fixture } = create({ retailer: { settings: {} } }, getNextDeliveryTimes);
  await TestBed.inject(Events).next('nextDelivery.toggle');
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
  const comeBack = async () => {
    document.dispatchEvent(new Event('visibilitychange'));
    await fixture.whenStable();
    return getNextDeliveryTimes.mock.calls.length;
  };
  expect(await comeBack()).toBe(1);
  clock.mockReturnValue(Date.now() + 3_600_000);
  expect([await comeBack(), await comeBack()]).toEqual([2, 2]);
  clock.mockRestore();
});

it('still shows the last known slot while the phone is offline', async () => {
  const area = { id: 7, name: 'Haifa' };
  const slots = [1, undefined, 2];
  const getNextDeliveryTimes = async (holder: NextDelivery) => {
    const id = slots.shift();
    holder.times = id ? [{ id, type: 1, isToday: true }] : [];
    return { area: id ? area : undefined, nextTime: holder.times[0] };
  };
  const { fixture } = create({ retailer: { settings: {} } }, getNextDeliveryTimes);
  const { nativeElement } = fixture;
  const events = TestBed.inject(Events);
  await events.next('nextDelivery.toggle');
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000);
  const shown = [];
  for (const [target, name] of [
    [document, 'visibilitychange'],
    [window, 'online'],
  ] as const) {
    const loaded = events.next('nextDelivery.toggle');
    target.dispatchEvent(new Event(name));
    await loaded;
    fixture.detectChanges();
    shown.push(nativeElement.textContent);
  }
  clock.mockRestore();
  expect(shown).toEqual(['1', '2']);
});

it('loads the slots again at midnight, unless the shopper has left the screen', async () => {
  for (const [isLeft, times] of [
    [false, 2],
    [true, 1],
  ] as const) {
    TestBed.resetTestingModule();
    vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'requestIdleCallback'] });
    const getNextDeliveryTimes = vi.fn(async () => {
      if (isLeft) fixture.destroy();
      return { area: { id: 7, name: 'Haifa' }, nextTime: { isToday: true } };
    });
    const { fixture } = create({ retailer: { settings: {} } }, getNextDeliveryTimes);
    await vi.advanceTimersByTimeAsync(13 * 3_600_000);
    expect(getNextDeliveryTimes).toHaveBeenCalledTimes(times);
    vi.useRealTimers();
  }
});
