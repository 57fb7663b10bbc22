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
const situations: Record<string, Situation> = {
  'the shopper has begun nothing, even while a list is loading': { starts: true },
  'a dialog is open': { isAsking: true, starts: false },
  'the shopper is in the checkout': { screen: 'app.cart.checkout.process.payment', starts: false },
  'the shopper is in the checkout, but can’t place the order any more': {
    screen: 'app.cart.checkout.process.payment',
    isOver: true,
    starts: true,
  },
  'the shopper can’t place the order any more, but is paying for it in a wallet': {
    screen: 'app.cart.checkout.process.summary',
    isOver: true,
    change: () => onDevice.setItem(PENDING_PAYMENT, 'key'),
    starts: false,
  },
  'the result of a payment has yet to arrive, even for an order that can’t be placed any more': {
    screen: 'app.externalCheckoutFinish',
    isOver: true,
    starts: false,
  },
  'the shopper has just placed an order': { screen: 'app.cart.checkout.finish', starts: true },
  'a field has text that wasn’t sent': { change: page => (page.querySelector('input')!.value = 'Dear'), starts: false },
  'a tapped button is still working': {
    change: page => page.querySelector('button')!.setAttribute('aria-busy', 'true'),
    starts: false,
  },
};

for (const [name, { isAsking = false, screen = 'app.home', isOver, change, starts }] of Object.entries(situations)) {
  it(`reloads the app only if the shopper loses nothing (${name}: ${starts ? 'reloads' : 'doesn’t reload'})`, async () => {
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
}
