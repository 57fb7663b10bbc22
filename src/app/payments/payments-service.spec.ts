/*
 * Tests the payments service from the outside: each test starts a call and then plays the part of
 * the payment page, by sending a message, closing the dialog or window, or firing events of the
 * phone app's browser. `setUp` puts fakes around the service and must run before a test injects
 * anything, because it configures the providers. The clock is fake as well, so calls move on only
 * when a test awaits `soon`. `watch` records how a call ends, which lets a test also check that it
 * is still pending. The cleanup after each test undoes the changes to global objects.
 */
import { TestBed } from '@angular/core/testing';
import { ChosenArea } from '../areas/chosen-area';
import { Session } from '../account/session';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { Retailer } from '../frame/config/retailer';
import { LocationChange, MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import type { InAppWindow, NativeShell } from '../frame/shell/native-shell';
import { PAYMENT_METHODS } from './methods';
import { PaymentsService } from './payments-service';
import type { PayOptions } from './types';
import { WaitingWindow } from './waiting-window';

const { CREDIT_CARD, EBT, PAYPAL } = PAYMENT_METHODS.IDS;
const DOMAIN = 'https://pay.example/';
/**
 * With this setting, card payments open in a new window. Tests that leave it out get the page in a
 * frame.
 */
const WINDOW = { creditCardWindowType: 2 };
const EXTERNAL = { ...WINDOW, creditCardSupportsExternalPaymentFlow: true };

interface Setup {
  domain?: string;
  retailer?: object;
  cartId?: number;
  mode?: string;
  request?: () => Promise<unknown>;
}

/**
 * Creates the service for a shopper who is logged in. `frames` are the open dialogs with a page, which the test can
 * close.
 */
function setUp({ domain = DOMAIN, retailer = {}, cartId = 7, mode, request = async () => ({}) }: Setup = {}) {
  // The clock has to be replaced before the service starts a timer, or that timer would run in
  // real time, out of reach of `soon`.
  vi.useFakeTimers();
  const frames: { url: string; hide: () => void; cancel: (reason?: unknown) => void }[] = [];
  // Stands in for the dialog's promise. It settles once, so whichever comes first decides: the
  // page's result or a close by the test.
  const dialog = ({ inputs }: { inputs: { options: { url: string }; finished: Promise<void> } }) =>
    new Promise<void>((hide, cancel) => {
      frames.push({ url: inputs.options.url, hide, cancel });
      void inputs.finished.then(hide);
    });
  // The same object is provided as both the config and the chosen area, so it holds the branch
  // next to the retailer's settings.
  const config = {
    retailerId: 1,
    branch: { id: 3 },
    language: { id: 2 },
    retailer,
    waitForInit: async () => true,
    getBranchSettings: () => ({ creditCardMode: mode }),
  };
  const confirm = vi.fn(async () => true);
  // Each API call runs `request` anew, so a test can pass a mock that answers the first call
  // differently from the second.
  const [api, alert] = [vi.fn((_http: object) => request()), vi.fn()];
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request: api } },
      { provide: Cart, useValue: { serverCartId: cartId } },
      ...[ChosenArea, Config].map(provide => ({ provide, useValue: config })),
      { provide: MDesign, useValue: { alert, confirm, dialog } },
      { provide: Retailer, useValue: { getRetailerMainDomain: async () => domain } },
      { provide: Session, useValue: { getUserLoginData: () => ({ uid: 5, token: 'a&b' }) } },
    ],
  });
  return { payments: TestBed.inject(PaymentsService), confirm, frames, api, alert };
}

/**
 * The default origin is `DOMAIN` without its final slash, because the origin of a message has no
 * path.
 */
const say = (data: object, origin = 'https://pay.example') =>
  window.dispatchEvent(new MessageEvent('message', { data, origin }));
/**
 * Even with 0 ms, the async version lets pending promise callbacks run, which is enough for steps
 * that only await something.
 */
const soon = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
/** Returns an object that gets the result or the error of the call as soon as there is one. */
function watch(call: Promise<unknown>) {
  const end: { value?: unknown; error?: unknown; isDone?: boolean } = {};
  // Both handlers are attached at once, so a rejection that comes before the test looks at it
  // isn't reported as unhandled.
  call.then(
    value => Object.assign(end, { value, isDone: true }),
    error => Object.assign(end, { error, isDone: true }),
  );
  return end;
}

afterEach(() => {
  // The shell is a global, so without this reset, later tests would also open their pages in the
  // phone app's browser.
  globalThis.nativeShell = undefined;
  vi.restoreAllMocks();
  vi.useRealTimers();
});

// Each row ends with the expected URL. The token `a&b` from `setUp` has to appear as `a%26b`,
// `isPickup: true` as `1`, and a cart id of 0 not at all. An id in the options wins over the
// current cart: the first row expects 8, not 7.
it.each<[string, number, PayOptions, Setup, string]>([
  [
    'all details of the payment in a fixed order',
    CREDIT_CARD,
    {
      cartId: 8,
      orderId: 9,
      creditCardId: 31,
      cvv: '123',
      address: { addressText: 'A & B 1', city: 'Haifa', zipCode: '' },
      isPickup: true,
      deliveryDate: '2026-01-02',
    },
    {},
    `${DOMAIN}retailers/1/users/5/initpayment?token=a%26b&cartId=8&orderId=9&creditCardId=31&cvv=123&languageId=2` +
      '&addressText=A%20%26%20B%201&city=Haifa&isPickup=1&deliveryDate=2026-01-02',
  ],
  [
    'no parameters for missing details',
    EBT,
    {},
    { cartId: 0, domain: '' },
    '/retailers/1/users/5/_init-ebt-payment?token=a%26b&languageId=2',
  ],
  [
    'the id of the current cart by default',
    PAYPAL,
    {},
    { retailer: EXTERNAL },
    `${DOMAIN}retailers/1/users/5/initpaypal?token=a%26b&cartId=7&languageId=2`,
  ],
])('the URL of a payment page contains %s', async (_what, methodId, options, setup, url) => {
  expect(await setUp(setup).payments.getPaymentUrl(methodId as typeof EBT, options)).toBe(url);
});

it('the URL of the page for a new card contains the shopper’s billing address', async () => {
  const { payments, frames } = setUp();
  // Nobody answers this page, so the call stays pending. The test needs only the URL that the
  // dialog got.
  void payments.addCreditCard({ sendUserAddress: true, address: 'A 1', city: 'Haifa', country: '', countryCode: 'IL' });
  await soon();
  expect(frames[0].url).toBe(
    `${DOMAIN}retailers/1/users/5/initcardinfo?token=a%26b&cartId=7&branchId=3&languageId=2` +
      '&addUserAddress=true&address=A%201&city=Haifa&countryCode=IL',
  );
});

describe('a payment page in a frame', () => {
  it('closes when it sends a result, but not if another website does', async () => {
    // The setting for windows is on, yet the page for an EBT card still has to report through a
    // frame's message.
    const { payments, alert } = setUp({ retailer: WINDOW });
    const end = watch(payments.addEBTCard());
    await soon();
    // None of these three messages may end the call: the first two have a foreign origin, and the
    // third has the right origin but the name that belongs to a payment, not to a new card.
    say({ name: 'add_card_iframe.finished' }, 'https://evil.example');
    say({ name: 'add_card_iframe.finished' }, 'null');
    say({ name: 'payment_iframe.finished' });
    await soon();
    expect(end.isDone).toBeUndefined();
    const answer = { name: 'add_card_iframe.finished', err: { error: 'Expired' } };
    say(answer);
    // A repeated result must change nothing. The check with `toBe` below proves that the first
    // object was kept.
    say({ name: 'add_card_iframe.finished' });
    await soon();
    expect(end.value).toBe(answer);
    expect(JSON.stringify(alert.mock.calls)).toContain('Expired');
  });

  // With `isPaid`, the call resolves with the whole message, including its name. Otherwise it
  // rejects with `error`, whether the page sent that as a text or inside an object.
  it.each<[string, { answer: object; isPaid?: boolean; error?: unknown }]>([
    ['completes the payment if it sends a payment token', { answer: { paymentToken: 't' }, isPaid: true }],
    ['completes the payment if it says that no token is needed', { answer: { skip3DS: true }, isPaid: true }],
    ['completes the payment if it has also placed the order', { answer: { actionResponse: { id: 1 } }, isPaid: true }],
    ['cancels the payment if it sends an empty result', { answer: {}, error: new Error('canceled') }],
    ['shows an alert if it sends an error as a text', { answer: { error: 'No funds' }, error: 'No funds' }],
    [
      'shows an alert if it sends an error as an object',
      { answer: { error: { error: 'No funds' } }, error: 'No funds' },
    ],
  ])('%s', async (_, { answer, isPaid, error }) => {
    const { payments, alert } = setUp();
    const end = watch(payments.payWithCreditCard({}));
    await soon();
    say({ name: 'payment_iframe.finished', ...answer });
    await soon();
    expect([end.value, end.error]).toEqual(
      isPaid ? [{ name: 'payment_iframe.finished', ...answer }, undefined] : [undefined, error],
    );
    // Only an error from the page is worth an alert. An empty result counts as a cancellation and
    // stays silent.
    expect(alert).toHaveBeenCalledTimes(error === 'No funds' ? 1 : 0);
  });

  it.each([
    ['closes it', undefined],
    ['opens another screen', new LocationChange()],
  ])('ends without a result if the shopper %s', async (_, reason) => {
    const { payments, frames } = setUp();
    // Both calls run at once, so `frames` holds two dialogs, and the loop cancels both. Adding a
    // card then resolves without a value, while the payment rejects, so that its caller can't go
    // on as if it were paid.
    const [added, paid] = [watch(payments.addCreditCard()), watch(payments.initEBTPayment({}))];
    await soon();
    for (const { cancel } of frames) cancel(reason);
    await soon();
    expect([added, paid]).toEqual([
      { value: undefined, isDone: true },
      { error: new Error('canceled'), isDone: true },
    ]);
  });
});

describe('a payment page in a new window', () => {
  const popup = () => ({
    closed: false,
    close: vi.fn(),
    focus: vi.fn(),
    location: { href: '' },
    document: { body: {} },
  });

  it('cancels the payment when the shopper closes it', async () => {
    const opened = popup();
    // The plain fake stays open when `close` is called. Here it has to report itself as closed, as
    // a real window would.
    opened.close.mockImplementation(() => (opened.closed = true));
    vi.spyOn(window, 'open').mockReturnValue(opened as unknown as Window);
    const { payments, confirm } = setUp({ retailer: WINDOW });
    const end = watch(payments.payWithCreditCard({}));
    await soon(200);
    // Two taps without a pause between them must bring the window to the front once, not twice.
    dispatchEvent(new Event('pointerdown'));
    dispatchEvent(new Event('pointerdown'));
    await soon(200);
    expect(opened.focus, 'a tap on the shop brings the window back to the front').toHaveBeenCalledTimes(1);
    // The shopper can also close the window from the web shop, because its page may never load.
    confirm.mockResolvedValue(false);
    dispatchEvent(new Event('pointerdown'));
    await soon(500);
    // One tap isn't enough to end the payment here: it is still pending 500 ms later, and ends
    // only after the next tap.
    expect(end.isDone).toBeUndefined();
    dispatchEvent(new Event('pointerdown'));
    await soon(500);
    expect(end.error).toEqual(new Error('canceled'));
    dispatchEvent(new Event('pointerdown'));
    expect(confirm, 'taps after the window was closed open no dialog').toHaveBeenCalledTimes(2);
    // By now, timers that run only once have ended, such as Angular's own.
    await soon(1000);
    // A timer that repeats would still be counted, so zero shows that nothing keeps watching the
    // window after the payment has ended.
    expect(vi.getTimerCount()).toBe(0);
  });

  it.each([
    ['opens when the shopper agrees', true],
    ['cancels the payment when the shopper refuses to open it', false],
  ])('if the browser has blocked it, %s', async (_, isWanted) => {
    // A blocked window shows up as null. The second call succeeds, as it would after the shopper's
    // tap in the confirmation.
    vi.spyOn(window, 'open')
      .mockReturnValueOnce(null)
      .mockReturnValue(popup() as unknown as Window);
    const { payments, confirm } = setUp({ retailer: WINDOW });
    confirm.mockResolvedValue(isWanted);
    const end = watch(payments.payWithCreditCard({}));
    await soon();
    expect(window.open).toHaveBeenCalledTimes(isWanted ? 2 : 1);
    // Sent in both cases. After a refusal, it must not turn the canceled payment into a paid one.
    say({ name: 'payment_window.finished', paymentToken: 't' });
    await soon();
    expect(end).toMatchObject(isWanted ? { value: { paymentToken: 't' } } : { error: new Error('canceled') });
  });

  it('doesn’t replace the shop in a browser that has only one window, and an alert says so', async () => {
    // Returning the shop's own window imitates a browser that can't open a second one.
    vi.spyOn(window, 'open').mockReturnValue(window);
    const { payments, alert } = setUp({ retailer: WINDOW });
    // This text marks the shop's page. It would be lost if the waiting page were written into the
    // same window.
    document.body.textContent = 'Shop';
    const end = watch(TestBed.inject(WaitingWindow).openDuring(() => payments.payWithCreditCard({})));
    await soon();
    expect(document.body.textContent).toBe('Shop');
    expect(new Set(vi.mocked(window.open).mock.calls.map(([url]) => url))).toEqual(new Set(['']));
    expect(alert).toHaveBeenCalledWith(expect.stringContaining('another browser'));
    expect(end.error).toEqual(new Error('canceled'));
  });

  it('can still send its result just after it has closed', async () => {
    const opened = popup();
    vi.spyOn(window, 'open').mockReturnValue(opened as unknown as Window);
    const { payments } = setUp({ retailer: WINDOW });
    const end = watch(payments.payWithCreditCard({}));
    // The window closes after 400 ms, and its message follows 200 ms later. The payment therefore
    // has to stay pending for a while after it notices the closing, or it would be canceled
    // although it succeeded.
    await soon(400);
    opened.closed = true;
    await soon(200);
    say({ name: 'payment_window.finished', paymentToken: 't' });
    await soon();
    expect(end.value).toMatchObject({ paymentToken: 't' });
    await soon(1000);
    expect(vi.getTimerCount()).toBe(0);
  });

  it('opens right after the tap, before its URL is known', async () => {
    const opened = popup();
    vi.spyOn(window, 'open').mockReturnValue(opened as unknown as Window);
    let answer!: (url: string) => void;
    // The first request stays open until the test calls `answer`, and the second one fails. This
    // separates opening the window from learning its URL.
    const request = vi
      .fn()
      .mockReturnValueOnce(new Promise(resolve => (answer = url => resolve({ url }))))
      .mockRejectedValueOnce({ statusCode: 503 });
    const { payments, api } = setUp({ retailer: EXTERNAL, request });
    const waiting = TestBed.inject(WaitingWindow);
    const pay = () => payments.payWithCreditCard({ cvv: '123', action: 'checkout', actionData: { cartId: 12 } });
    const end = watch(waiting.openDuring(pay));
    // Nothing has been awaited yet, so this proves that the window opens within the tap itself.
    expect(window.open).toHaveBeenCalledTimes(1);
    await soon();
    // The fields of `actionData` are sent at the top level, and its cart id 12 replaces the
    // current cart's 7.
    expect(api.mock.calls[0][0]).toMatchObject({ data: { cvv: '123', action: 'checkout', cartId: 12, branchId: 3 } });
    answer('https://bank.example/pay');
    await soon();
    expect(opened.location.href).toBe('https://bank.example/pay');
    // The result has to come from the origin of the URL that the API returned, which here differs
    // from `DOMAIN`.
    say({ name: 'external_payment_window.finished', actionResponse: { id: 4 } }, 'https://bank.example');
    await soon();
    expect(end.value).toMatchObject({ actionResponse: { id: 4 } });
    expect(window.open).toHaveBeenCalledTimes(1);
    expect(opened.close).not.toHaveBeenCalled();

    // Now the request fails, so there is no page to show: the waiting window has to close, and the
    // caller gets the original error.
    const late = watch(waiting.openDuring(pay));
    await soon();
    expect(opened.close).toHaveBeenCalledTimes(1);
    expect(late.error).toEqual({ statusCode: 503 });
  });

  it('closes if the web shop shows a dialog before the page has loaded', () => {
    const opened = popup();
    vi.spyOn(window, 'open').mockReturnValue(opened as unknown as Window);
    setUp();
    // This work never ends, so only the event can be what closes the window. The test awaits
    // nothing, so the listener must be in place as soon as `openDuring` returns.
    void TestBed.inject(WaitingWindow).openDuring(() => new Promise(() => undefined));
    TestBed.inject(Events).emit('mDesign.shown');
    expect(opened.close).toHaveBeenCalledTimes(1);
  });

  it('can send a result to the phone app only if it is a page of the back end', async () => {
    const handlers: Record<string, (event: { url?: string }) => void> = {};
    let message: object | undefined;
    const browser: InAppWindow = {
      addEventListener: (event, handler) => (handlers[event] = handler),
      // Reads `message` at the moment of the call, so its value at each `loadstop` decides what
      // the page seems to have sent.
      executeScript: async () => [message],
      close: vi.fn(),
    };
    globalThis.nativeShell = { inAppBrowser: { open: () => browser } } as unknown as NativeShell;
    const { payments } = setUp({ retailer: WINDOW });
    const end = watch(payments.payWithCreditCard({}));
    await soon();
    handlers['loadstop']({ url: `${DOMAIN}form` });
    // Set after the event for the form and before the one for the foreign page, so it is there to
    // be picked up if the service reads from that page.
    message = { paymentToken: 'forged' };
    await soon();
    handlers['loadstop']({ url: 'https://evil.example/' });
    await soon();
    expect(end.isDone).toBeUndefined();
    message = { paymentToken: 'real' };
    handlers['loadstop']({ url: `${DOMAIN}done` });
    await soon();
    expect(end.value).toBe(message);
    expect(browser.close).toHaveBeenCalled();
    // The fake keeps one handler per event, so this second page replaces those of the first, and
    // `exit` below ends the right call.
    const closed = watch(payments.addCreditCard());
    await soon();
    handlers['exit']({});
    await soon(500);
    expect(closed).toEqual({ value: undefined, isDone: true });
  });
});
