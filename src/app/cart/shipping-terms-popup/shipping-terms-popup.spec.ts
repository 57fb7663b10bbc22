import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { ShippingTermsPopup, selectTerms } from './shipping-terms-popup';

const [TITLE, DESCRIPTION, CONDITION] = [1, 2, 3];
let id = 0;
const term = (typeId: number, languageId: number, title: string) => ({ id: ++id, typeId, languageId, title });
const text = (entries: unknown, own?: number) => {
  const { title, description, conditions } = selectTerms(entries, 2, own);
  return [title?.title, description?.title, ...conditions.map(each => each.title)];
};

describe('the shipping terms', () => {
  it.each<[string, unknown, number | undefined, (string | undefined)[]]>([
    ['are in the shopper’s language', [term(TITLE, 1, 'א'), term(TITLE, 2, 'A')], 1, ['A', undefined]],
    [
      'are in the retailer’s language where the shopper’s language is missing',
      [term(TITLE, 2, 'A'), term(CONDITION, 1, 'ב')],
      1,
      ['A', undefined, 'ב'],
    ],
    [
      'are in a third language if the shopper’s and the retailer’s are missing',
      [term(CONDITION, 1, 'ב'), term(CONDITION, 3, 'B')],
      4,
      [undefined, undefined, 'B'],
    ],
    [
      'contain only the last of several titles, but all conditions',
      [
        ...['A', 'B'].map(title => term(TITLE, 2, title)),
        term(DESCRIPTION, 2, 'C'),
        ...['D', 'E'].map(title => term(CONDITION, 2, title)),
      ],
      1,
      ['B', 'C', 'D', 'E'],
    ],
    ['exclude entries without an id', [{ typeId: CONDITION, languageId: 2, title: 'A' }], 1, [undefined, undefined]],
    ['are empty if the retailer’s settings contain no list of terms', 'nonsense', 1, [undefined, undefined]],
  ])('%s', (_, entries, own, expected) => {
    expect(text(entries, own)).toEqual(expected);
  });
});

describe('the dialog for the shipping terms', () => {
  const START = 1_000_000;
  const dialog = vi.fn(async (): Promise<boolean | undefined> => true);

  function popup(shippingTermsPopupEnable = true) {
    const retailer = { settings: { shippingTermsPopupEnable }, shippingTermsAndConditions: [term(CONDITION, 2, 'A')] };
    const go = vi.fn();
    TestBed.configureTestingModule({
      providers: [
        { provide: Config, useValue: { language: { id: 2 }, retailer } },
        { provide: MDesign, useValue: { dialog } },
        { provide: StateService, useValue: { go } },
      ],
    });
    return { popup: TestBed.inject(ShippingTermsPopup), go };
  }

  beforeEach(() => {
    dialog.mockClear();
    vi.useFakeTimers({ now: START, toFake: ['Date'] });
  });
  afterEach(() => vi.useRealTimers());

  it('isn’t shown again for five minutes after the shopper has accepted', async () => {
    const { popup: terms } = popup();
    expect(await terms.showPopup()).toBe(true);
    vi.setSystemTime(START + 299_999);
    expect([await terms.showPopup(), dialog.mock.calls.length]).toEqual([true, 1]);
    vi.setSystemTime(START + 300_000);
    expect([await terms.showPopup(), dialog.mock.calls.length]).toEqual([true, 2]);
  });

  it('leads back to the cart if the shopper declines the terms', async () => {
    const { popup: terms, go } = popup();
    dialog.mockResolvedValueOnce(false);
    await terms.showWithRedirect('app.cart');
    expect([go.mock.calls, terms.isShowPopup()]).toEqual([[['app.cart']], true]);
  });

  it('isn’t shown if the retailer has disabled it', async () => {
    expect([await popup(false).popup.showPopup(), dialog.mock.calls.length]).toEqual([true, 0]);
  });
});
