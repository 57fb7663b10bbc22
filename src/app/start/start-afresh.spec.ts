import { TestBed } from '@angular/core/testing';
import { mockLocks } from '../../testing/locks';
import { PLACING } from '../cart/paying';
import { MDesign } from '../frame/dialogs/m-design';
import { onDevice } from '../frame/kept';
import { runUnlessBusy } from '../frame/one-tab';
import { PENDING_PAYMENT, Reload } from '../frame/reload';
import { Destination } from '../frame/routing/destination';
import { StartAfresh } from './start-afresh';

// Simulates the browser's locks, by which a tab notices that another one is placing an order.
beforeEach(() => void vi.stubGlobal('navigator', { locks: mockLocks() }));
afterEach(() => {
  vi.unstubAllGlobals();
  onDevice.removeItem(PENDING_PAYMENT);
});

const PAGE = `<ul aria-busy="true"></ul><form><input class="ng-dirty" value=""><button type="button">Save</button></form>`;

interface Situation {
  isAsking?: boolean;
  screen?: string;
  isOver?: boolean;
  change?: (page: HTMLElement) => void;
  starts: boolean;
}
it.each<[string, Situation]>([
  ['reloads if the shopper has no unfinished work, even while a list is loading', { starts: true }],
  ['doesn’t reload while a dialog is open', { isAsking: true, starts: false }],
  ['doesn’t reload during the checkout', { screen: 'app.cart.checkout.process.payment', starts: false }],
  [
    'reloads during the checkout if the order can’t be placed any more',
    { screen: 'app.cart.checkout.process.payment', isOver: true, starts: true },
  ],
  [
    'doesn’t reload while the shopper is paying with a wallet, even if the order can’t be placed any more',
    {
      screen: 'app.cart.checkout.process.summary',
      isOver: true,
      change: () => onDevice.setItem(PENDING_PAYMENT, 'key'),
      starts: false,
    },
  ],
  [
    'doesn’t reload before the result of a payment has arrived, even if the order can’t be placed any more',
    { screen: 'app.externalCheckoutFinish', isOver: true, starts: false },
  ],
  ['reloads when the shopper has just placed an order', { screen: 'app.cart.checkout.finish', starts: true }],
  [
    'doesn’t reload while a form contains text that wasn’t sent',
    { change: page => (page.querySelector('input')!.value = 'Dear'), starts: false },
  ],
  [
    'doesn’t reload while the request of a tapped button is in progress',
    { change: page => page.querySelector('button')!.setAttribute('aria-busy', 'true'), starts: false },
  ],
])('an outdated page %s', async (_, { isAsking = false, screen = 'app.home', isOver, change, starts }) => {
  const reload = vi.fn();
  TestBed.configureTestingModule({
    providers: [
      { provide: MDesign, useValue: { wouldReloadLoseDialog: isAsking } },
      { provide: Destination, useValue: { isAtOrGoingTo: (outer: string) => `${screen}.`.startsWith(`${outer}.`) } },
      { provide: Reload, useValue: { reload } },
    ],
  });
  const page = document.body.appendChild(document.createElement('main'));
  page.innerHTML = PAGE;
  change?.(page);
  const afresh = TestBed.inject(StartAfresh);
  // While an order is being placed, the app never reloads.
  await runUnlessBusy(PLACING, () => afresh.reloadUnlessBusy({ isOver }));
  expect(reload).not.toHaveBeenCalled();
  expect(await afresh.reloadUnlessBusy({ isOver })).toBe(starts);
  expect(reload).toHaveBeenCalledTimes(starts ? 1 : 0);
  page.remove();
});
