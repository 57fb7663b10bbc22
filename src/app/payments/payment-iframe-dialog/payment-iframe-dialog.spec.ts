import { TestBed } from '@angular/core/testing';
import { Config } from '../../frame/config/config';
import { Retailer } from '../../frame/config/retailer';
import { MDesign } from '../../frame/dialogs/m-design';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { Events } from '../../frame/events';
import { setDisplay } from '../../frame/filters/display';
import { Loading } from '../../frame/api/loading';
import { HeLanguage } from '../../translations/languages';
import { PAYMENT_METHODS } from '../methods';
import { IFrameOptions, PaymentIFrameDialogCtrl } from './payment-iframe-dialog';

const { CREDIT_CARD, EBT, MAX_GIFT_CARD } = PAYMENT_METHODS.IDS;

/** Opens the dialog. Its page loads when the test calls `load`. */
function open(options: Partial<IFrameOptions> = {}, settings: object = {}, domain = '/') {
  vi.useFakeTimers();
  const driver = { clientConfig: { text: { loyaltyFormText: 'The club’s card', registerClubText: 'Not in it?' } } };
  // Without translations, because another test may have loaded them.
  const language = { ...HeLanguage, translations: {} };
  const config = { language, retailerCulture: 'he', retailer: { settings, loyaltyClubDriver: driver } };
  setDisplay(config as never);
  const [hide, alert] = [vi.fn(), vi.fn(async () => undefined)];
  const lower = vi.fn();
  TestBed.configureTestingModule({
    providers: [
      { provide: Config, useValue: config },
      { provide: Loading, useValue: { showLoading: () => lower } },
      { provide: MDesign, useValue: { alert } },
      { provide: OpenDialog, useValue: { options: {}, hide, restoreAndKeep: () => undefined } },
      { provide: Retailer, useValue: { getRetailerMainDomain: async () => domain } },
    ],
  });
  const fixture = TestBed.createComponent(PaymentIFrameDialogCtrl);
  const all = { url: 'about:blank', paymentMethodId: CREDIT_CARD, isAddCard: true, ...options };
  fixture.componentRef.setInput('options', all);
  fixture.componentRef.setInput('finished', new Promise(() => undefined));
  fixture.detectChanges();
  const element: HTMLElement = fixture.nativeElement;
  const frame = element.querySelector('iframe')!;
  const load = async (origin: string, body = '') => {
    const contentDocument = new DOMParser().parseFromString(body, 'text/html');
    Object.defineProperty(frame, 'contentWindow', { value: { location: { origin } }, configurable: true });
    Object.defineProperty(frame, 'contentDocument', { value: contentDocument, configurable: true });
    frame.dispatchEvent(new Event('load'));
    await vi.advanceTimersByTimeAsync(0);
  };
  const isShown = () => {
    fixture.detectChanges();
    return !element.querySelector('.waiting');
  };
  return { fixture, element, hide, alert, lower, load, isShown, text: () => element.textContent };
}

afterEach(() => vi.useRealTimers());

it('hides the payment page for at most a minute while it redirects to the payment provider', async () => {
  const { load, isShown, lower, fixture } = open();
  await load(location.origin);
  expect(isShown()).toBe(false);
  await vi.advanceTimersByTimeAsync(59_000);
  expect(isShown()).toBe(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(isShown()).toBe(true);
  TestBed.inject(Events).emit('init_cart_iframe_redirect.loaded', {});
  fixture.destroy();
  expect(lower).toHaveBeenCalledTimes(1);
  expect(vi.getTimerCount()).toBe(0);
});

it.each([
  [
    'the payment provider’s page has loaded there',
    { act: ({ load }: ReturnType<typeof open>) => load('https://bank.example') },
  ],
  [
    'the page there reports that it has loaded',
    { act: async () => TestBed.inject(Events).emit('init_cart_iframe_redirect.loaded', {}) },
  ],
])('the payment dialog makes its frame visible as soon as %s', async (_, { act }) => {
  const dialog = open();
  await act(dialog);
  expect(dialog.isShown()).toBe(true);
  expect(dialog.lower).toHaveBeenCalledTimes(1);
});

it('hides the dialog’s “Close” button when a page with its own cancel button has loaded', async () => {
  const { element, load, isShown } = open({ paymentMethodId: EBT, isHideCancelIconBtn: true });
  const close = () => element.querySelector('[aria-label="Close"]');
  expect(close()).not.toBeNull();
  // This could also be an error page of the browser, which has no cancel button.
  await load('https://bank.example');
  expect(isShown()).toBe(true);
  expect(close()).not.toBeNull();
  TestBed.inject(Events).emit('init_cart_iframe_redirect.loaded', {});
  expect(isShown()).toBe(true);
  expect(close()).toBeNull();
});

it.each([
  [
    'closes if the page for EBT cards reports an internal error',
    { paymentMethodId: EBT, failure: '{"status":500}', closes: 1 },
  ],
  [
    'closes if the page for EBT cards reports a blocked card',
    { paymentMethodId: EBT, failure: '{"error":"This card is blocked"}', closes: 1 },
  ],
  [
    'stays open if the page for credit cards reports an error',
    { paymentMethodId: CREDIT_CARD, failure: '{"status":500}', closes: 0 },
  ],
])('the payment dialog %s', async (_, { paymentMethodId, failure, closes }) => {
  const { load, hide, alert } = open({ paymentMethodId });
  await load(location.origin, `<pre>no "status" here</pre><pre>${failure}</pre>`);
  expect(hide).toHaveBeenCalledTimes(closes);
  expect(alert).toHaveBeenCalledTimes(closes);
});

it.each<[string, Partial<IFrameOptions>, object, string[], string[]]>([
  ['the title “Add your credit card” if the shopper adds a card', {}, {}, ['Add your credit card'], ['club']],
  [
    'the club’s texts if the shopper adds the card of a loyalty club',
    { isLoyalty: true },
    {},
    ['The club’s card', 'Not in it?'],
    [],
  ],
  [
    'the retailer’s text, but no title, if the shopper pays by credit card',
    { isAddCard: false },
    { creditCardDisplay: '{"he":{"externalCardTitle":"Own title","externalCardSubtitle":"Own line"}}' },
    ['Own line'],
    ['Own title'],
  ],
  [
    'the gift card’s name in its title if the shopper adds a gift card',
    { paymentMethodId: MAX_GIFT_CARD },
    {
      giftCardDisplay: '{"he":{"externalCardTitle":"{Gift card name}, your {Gift card name}"}}',
      giftCardNamesSettings: { 18: { 1: 'Gift $&' } },
    },
    ['Gift $&, your Gift $&'],
    [],
  ],
  ['no title for a gift card if the settings contain none', { paymentMethodId: MAX_GIFT_CARD }, {}, [], ['Gift']],
])('the payment dialog has %s', (_what, options, settings, shown, hidden) => {
  const { text } = open(options, settings);
  for (const part of shown) expect(text()).toContain(part);
  for (const part of hidden) expect(text()).not.toContain(part);
});
