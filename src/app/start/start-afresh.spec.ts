import { TestBed } from '@angular/core/testing';
import { createLocks } from '../../testing/locks';
import { PLACING } from '../cart/paying';
import { MDesign } from '../frame/dialogs/m-design';
import { onDevice } from '../frame/kept';
import { ifFree } from '../frame/one-tab';
import { PENDING_PAYMENT, Reload } from '../frame/reload';
import { Destination } from '../frame/routing/destination';
import { StartAfresh } from './start-afresh';

// Simulates the browser's locks, by which a tab notices that another one is placing an order.
beforeEach(() => void vi.stubGlobal('navigator', { locks: createLocks() }));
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
  'nothing is half done, though a list is being read': { starts: true },
  'something is asked': { isAsking: true, starts: false },
  'an order is being checked out': { screen: 'app.cart.checkout.process.payment', starts: false },
  'an order is being checked out that can’t be placed any more': {
    screen: 'app.cart.checkout.process.payment',
    isOver: true,
    starts: true,
  },
  'it is being paid in a wallet all the same': {
    screen: 'app.cart.checkout.process.summary',
    isOver: true,
    change: () => onDevice.setItem(PENDING_PAYMENT, 'key'),
    starts: false,
  },
  'a payment is being looked for, whatever is over': {
    screen: 'app.externalCheckoutFinish',
    isOver: true,
    starts: false,
  },
  'an order has been placed': { screen: 'app.cart.checkout.finish', starts: true },
  'something was typed': { change: page => (page.querySelector('input')!.value = 'Dear'), starts: false },
  'something is being sent': {
    change: page => page.querySelector('button')!.setAttribute('aria-busy', 'true'),
    starts: false,
  },
};

for (const [name, { isAsking = false, screen = 'app.home', isOver, change, starts }] of Object.entries(situations)) {
  it(`${starts ? 'reloads' : 'doesn’t reload'} the app if ${name}`, async () => {
    const reload = vi.fn();
    TestBed.configureTestingModule({
      providers: [
        { provide: MDesign, useValue: { isAsking } },
        { provide: Destination, useValue: { isFor: (outer: string) => `${screen}.`.startsWith(`${outer}.`) } },
        { provide: Reload, useValue: { reload } },
      ],
    });
    const page = document.body.appendChild(document.createElement('main'));
    page.innerHTML = PAGE;
    change?.(page);
    const afresh = TestBed.inject(StartAfresh);
    // While an order is being placed, the app never reloads.
    await ifFree(PLACING, () => afresh.start({ isOver }));
    expect(reload).not.toHaveBeenCalled();
    expect(await afresh.start({ isOver })).toBe(starts);
    expect(reload).toHaveBeenCalledTimes(starts ? 1 : 0);
    page.remove();
  });
}
