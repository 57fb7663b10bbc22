import { NgZone } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { StateService, UIRouterGlobals } from '@uirouter/angular';
import { Session } from '../../account/session';
import { Api } from '../../frame/api/api';
import { MDesign } from '../../frame/dialogs/m-design';
import { OrderDraft } from '../order-draft';
import { ExternalCheckout } from './external-checkout';

// The result is only drawn if the app asks for it in Angular's zone.
it('asks for the result of a payment when the phone app comes back, and again while there is none', async () => {
  vi.useFakeTimers();
  localStorage.setItem('zentaroExternalCheckoutUser', '5');
  const inZone: boolean[] = [];
  const getUserLoginData = () => void inZone.push(NgZone.isInAngularZone());
  const unused = [Api, MDesign, OrderDraft, StateService, UIRouterGlobals];
  TestBed.configureTestingModule({
    providers: [
      ...unused.map(provide => ({ provide, useValue: {} })),
      { provide: Session, useValue: { getUserLoginData } },
    ],
  });
  const payment = TestBed.inject(ExternalCheckout);
  payment.watchCheckoutData();
  document.dispatchEvent(new Event('resume'));
  await vi.advanceTimersByTimeAsync(5000);
  payment.stopWatchingCheckoutData();
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  localStorage.clear();
  expect(inZone).toEqual([true, true]);
});
