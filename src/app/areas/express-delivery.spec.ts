import { TestBed } from '@angular/core/testing';
import { ChosenArea } from './chosen-area';
import type { SlotDay, TimeSlot } from './types';
import { Cart } from '../cart/cart';
import { EnLanguage } from '../translations/languages';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { setDisplay } from '../frame/filters/display';
import { ExpressDelivery, findOpenExpress } from './express-delivery';

const slot = { id: 5, type: 5, newFrom: '2026-03-02T10:00:00.000Z', newTo: '2026-03-02T12:00:00.000Z' } as TimeSlot;
const today = (times: TimeSlot[], more = {}) => ({ date: '', day: 1, isToday: true, times, ...more }) as SlotDay;

/**
 * Sets up a shopper in scheduled mode. Their cart has `lines` products, of which express delivery doesn't accept
 * `wrong`. Dialogs return `answer`.
 */
function create({ wrong = 0, lines = 1, answer }: { wrong?: number; lines?: number; answer?: object } = {}) {
  localStorage.setItem('zentaroModeToggle', '1');
  const setBranchArea = vi.fn();
  const dialog = vi.fn(() => Promise.resolve(answer));
  const settings = {
    mobileExpressDelivery: '{"isActive":true}',
    productLimitInCart: '{"isActive":true,"itemLimitExceededWarning":{"maxProduct":20}}',
  };
  setDisplay({ language: EnLanguage, retailerCulture: 'en', retailer: { settings } });
  TestBed.configureTestingModule({
    providers: [
      {
        provide: Cart,
        useValue: {
          getNonExpressDeliveryLines: () => Array(wrong),
          getOverQuantityLines: () => [],
          removeLines: async () => ({}),
          total: { lines },
        },
      },
      ...[ChosenArea, Config].map(provide => ({
        provide,
        useValue: {
          retailer: { settings },
          branch: { foundExpressDeliveryArea: { id: 9, name: 'Fast' } },
          setBranchArea,
          setLocalStorageItem: (key: string, value: unknown) => localStorage.setItem(key, String(value)),
        },
      })),
      { provide: MDesign, useValue: { dialog } },
    ],
  });
  return { dialog, express: TestBed.inject(ExpressDelivery), setBranchArea };
}

describe('express delivery in the slot picker', () => {
  const now = new Date(2026, 2, 2, 11).getTime();
  it.each([
    { name: 'open slot', day: today([slot]), found: slot },
    { name: 'slot that has ended: not offered', day: today([slot]), at: now + 3_600_001, found: undefined },
    { name: 'full slot: not offered', day: today([{ ...slot, isFull: true }]), found: undefined },
    { name: 'slot of another type: not offered', day: today([{ ...slot, type: 1 }]), found: undefined },
    { name: 'slot on another day: not offered', day: today([slot], { isToday: false }), found: undefined },
  ])('is offered only while an express slot is open ($name)', ({ day, at = now, found }) => {
    expect(findOpenExpress([day], at)?.slot).toBe(found);
    expect(day.times).toHaveLength(1);
  });

  it.each([
    { name: 'suitable cart', wrong: 0, lines: 3, asked: 0, chosen: true },
    {
      name: 'unsuitable product removed',
      wrong: 1,
      lines: 3,
      answer: { isConfirmed: true },
      asked: 1,
      chosen: true,
    },
    {
      name: 'unsuitable product kept: refused',
      wrong: 1,
      lines: 3,
      answer: { isConfirmed: false },
      asked: 1,
      chosen: false,
    },
    { name: 'too many products: refused', wrong: 0, lines: 30, answer: undefined, asked: 1, chosen: false },
    {
      name: 'too many products, some to be removed',
      wrong: 0,
      lines: 30,
      answer: { isChangeExpressDelivery: true },
      asked: 1,
      chosen: true,
    },
  ])('accepts only a suitable cart ($name)', async ({ wrong, lines, answer, asked, chosen }) => {
    const { dialog, express, setBranchArea } = create({ wrong, lines, answer });
    expect(await express.switchToExpress()).toBe(chosen);
    expect(dialog).toHaveBeenCalledTimes(asked);
    expect(localStorage.getItem('zentaroModeToggle')).toBe(chosen ? '2' : '1');
    expect(setBranchArea.mock.calls).toEqual(chosen ? [[9, 'Fast', true]] : []);
  });

  it('is offered, but not preselected, to a shopper in scheduled mode', () => {
    vi.useFakeTimers({ now, toFake: ['Date'] });
    localStorage.setItem('zentaroAreaSupportedExpressDelivery', 'false');
    const { express } = create();
    expect(express.findOffer([today([slot])], { id: 7, name: 'Here', deliveryTypeId: 1 })).toMatchObject({
      isWanted: false,
    });
    vi.useRealTimers();
  });

  it('is replaced by scheduled delivery when the shopper chooses a delivery day', async () => {
    vi.useFakeTimers({ now, toFake: ['Date'] });
    const { express, setBranchArea } = create();
    const offer = express.findOffer([today([slot])], { id: 7, name: 'Here', deliveryTypeId: 1 })!;
    await offer.choose();
    offer.leave();
    expect(setBranchArea.mock.calls).toEqual([
      [9, 'Fast', true],
      [7, 'Here', true],
    ]);
    expect(localStorage.getItem('zentaroModeToggle')).toBe('1');
    vi.useRealTimers();
  });
});
