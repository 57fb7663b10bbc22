import { NgZone } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { StateService, UIRouterGlobals } from '@uirouter/angular';
import { Session } from '../../account/session';
import { Api } from '../../frame/api/api';
import { MDesign } from '../../frame/dialogs/m-design';
import { OrderDraft } from '../order-draft';
import { ExternalCheckout } from './external-checkout';

it('asks for the result of a payment in Angular’s zone when the phone app comes back, so that the result is drawn', () => {
  localStorage.setItem('zentaroExternalCheckoutUser', '5');
  let isInZone: boolean | undefined;
  const getUserLoginData = () => void (isInZone = NgZone.isInAngularZone());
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
  payment.stopWatchingCheckoutData();
  localStorage.clear();
  expect(isInZone).toBe(true);
});
