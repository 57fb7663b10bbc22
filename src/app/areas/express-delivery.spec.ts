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

interface Start {
  wrong?: number;
  lines?: number;
  answer?: object;
  areas?: object[];
}

/**
 * Sets up a shopper in scheduled mode. Their cart has `lines` products, of which express delivery doesn't accept
 * `wrong`. Dialogs return `answer`.
 */
function create({ wrong = 0, lines = 1, answer, areas }: Start = {}) {
  localStorage.setItem('zentaroModeToggle', '1');
  const [setAreaOfOrder, setBranchArea] = [vi.fn(), vi.fn()];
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
          branch: { areas, foundExpressDeliveryArea: { id: 9, name: 'Fast' } },
          setAreaOfOrder,
          setBranchArea,
          setLocalStorageItem: (key: string, value: unknown) => localStorage.setItem(key, String(value)),
        },
      })),
      { provide: MDesign, useValue: { dialog } },
    ],
  });
  return { dialog, express: TestBed.inject(ExpressDelivery), setAreaOfOrder, setBranchArea };
}

describe('express delivery in the slot picker', () => {
  const now = new Date(2026, 2, 2, 11).getTime();
  it.each<[string, { day: SlotDay; at?: number; found?: TimeSlot }]>([
    ['is offered during its slot', { day: today([slot]), found: slot }],
    ['isn’t offered after its slot has ended', { day: today([slot]), at: now + 3_600_001, found: undefined }],
    ['isn’t offered if its slot is full', { day: today([{ ...slot, isFull: true }]), found: undefined }],
    ['isn’t offered if there are only scheduled slots', { day: today([{ ...slot, type: 1 }]), found: undefined }],
    ['isn’t offered if its slot is on another day', { day: today([slot], { isToday: false }), found: undefined }],
  ])('%s', (_, { day, at = now, found }) => {
    expect(findOpenExpress([day], at)?.slot).toBe(found);
    expect(day.times).toHaveLength(1);
  });

  it.each<[string, { wrong: number; lines: number; answer?: object; asked: number; chosen: boolean }]>([
    ['can be chosen if it accepts all products in the cart', { wrong: 0, lines: 3, asked: 0, chosen: true }],
    [
      'can be chosen if the shopper removes a product that it doesn’t accept',
      { wrong: 1, lines: 3, answer: { isConfirmed: true }, asked: 1, chosen: true },
    ],
    [
      'can’t be chosen if the shopper keeps a product that it doesn’t accept',
      { wrong: 1, lines: 3, answer: { isConfirmed: false }, asked: 1, chosen: false },
    ],
    [
      'can’t be chosen with too many products in the cart',
      { wrong: 0, lines: 30, answer: undefined, asked: 1, chosen: false },
    ],
    [
      'can be chosen with too many products if the shopper agrees to adjust the cart',
      { wrong: 0, lines: 30, answer: { isChangeExpressDelivery: true }, asked: 1, chosen: true },
    ],
  ])('%s', async (_, { wrong, lines, answer, asked, chosen }) => {
    const { dialog, express, setBranchArea } = create({ wrong, lines, answer });
    expect(await express.switchToExpress()).toBe(chosen);
    expect(dialog).toHaveBeenCalledTimes(asked);
    expect(localStorage.getItem('zentaroModeToggle')).toBe(chosen ? '2' : '1');
    expect(setBranchArea.mock.calls).toEqual(chosen ? [[9, 'Fast', true]] : []);
  });

  it('isn’t preselected if the shopper has chosen scheduled delivery', () => {
    vi.useFakeTimers({ now, toFake: ['Date'] });
    localStorage.setItem('zentaroAreaSupportedExpressDelivery', 'false');
    const { express } = create();
    expect(express.findOffer([today([slot])], { id: 7, name: 'Here', deliveryTypeId: 1 })).toMatchObject({
      isWanted: false,
    });
    vi.useRealTimers();
  });

  it.each([
    ['the area of the order', 7],
    ['the area from before express delivery, if the retailer has just added that of the order', 10],
  ])('is replaced by scheduled delivery in %s when the shopper chooses a delivery day', async (_, knownId) => {
    vi.useFakeTimers({ now, toFake: ['Date'] });
    const [before, area] = [6, 7].map(id => ({ id, name: 'Here', deliveryTypeId: 1 }) as const);
    const { express, setAreaOfOrder, setBranchArea } = create({ areas: [before, { id: knownId }] });
    const offer = express.findOffer([today([slot])], area)!;
    await offer.choose();
    expect(setBranchArea.mock.calls).toEqual([[9, 'Fast', true]]);
    Object.assign(localStorage, { zentaroBranchAreaId: 9, zentaroAreaLeftForExpress: '9 6' });
    offer.leave();
    expect(setAreaOfOrder.mock.calls).toEqual([[knownId === area.id ? area : before]]);
    expect(localStorage.getItem('zentaroModeToggle')).toBe('1');
    vi.useRealTimers();
  });
});
