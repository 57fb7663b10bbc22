import { TestBed } from '@angular/core/testing';
import { TransitionService, UIRouterGlobals } from '@uirouter/angular';
import { Session } from '../account/session';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { getStoredDetails, storeDetails } from './address/given-details';
import { OrderDraft } from './order-draft';
import { setup } from './setup';
import { LatestOrder } from './submission/latest-order';

afterEach(() => vi.useRealTimers());

it('gives details without an owner to the shopper who logs in, and keeps those of another shopper', () => {
  vi.useFakeTimers();
  TestBed.configureTestingModule({
    providers: [
      setup,
      { provide: Config, useValue: {} },
      { provide: LatestOrder, useValue: {} },
      { provide: OrderDraft, useValue: {} },
      { provide: Session, useValue: { getUserLoginData: () => ({ uid: 501 }) } },
      { provide: TransitionService, useValue: { onSuccess: () => undefined } },
      { provide: UIRouterGlobals, useValue: {} },
    ],
  });
  const address = { typed: { city: 'Haifa' }, begun: {} };
  storeDetails({ address });
  TestBed.inject(Events).emit('login');
  vi.advanceTimersByTime(5 * 60 * 60 * 1000);
  expect([getStoredDetails(501), getStoredDetails(502)]).toEqual([{ address }, {}]);
  storeDetails({ address }, 502);
  TestBed.inject(Events).emit('login');
  expect(getStoredDetails(502)).toEqual({ address });
});
