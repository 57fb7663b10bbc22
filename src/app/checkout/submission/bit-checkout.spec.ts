import { TestBed } from '@angular/core/testing';
import { Session } from '../../account/session';
import { ChosenArea } from '../../areas/chosen-area';
import { Api } from '../../frame/api/api';
import { MDesign } from '../../frame/dialogs/m-design';
import { WaitingWindow } from '../../payments/waiting-window';
import { ExternalCheckout } from '../external-checkout/external-checkout';
import { CheckoutDelivery } from '../process/delivery';
import { BitCheckout } from './bit-checkout';
import type { OrderRequest } from './types';

it('doesn’t open the wallet if the shopper has logged out before the response arrives', async () => {
  const popup = { location: { href: '' } };
  const setStorage = vi.fn();
  let uid: number | undefined = 501;
  const request = async () => {
    uid = undefined;
    return { externalPaymentKey: 'key', androidRedirect: '/wallet' };
  };
  TestBed.configureTestingModule({
    providers: [
      BitCheckout,
      { provide: Api, useValue: { request } },
      { provide: ChosenArea, useValue: {} },
      { provide: CheckoutDelivery, useValue: { setChosenAreaFromOrder: async () => undefined } },
      { provide: ExternalCheckout, useValue: { setStorage, watchCheckoutData: () => undefined } },
      { provide: MDesign, useValue: {} },
      { provide: Session, useValue: { getUserLoginData: () => uid && { uid } } },
      { provide: WaitingWindow, useValue: { takeWindow: () => popup } },
    ],
  });
  await TestBed.inject(BitCheckout)
    .openWallet({} as OrderRequest)
    .catch(() => undefined);
  expect([popup.location.href, setStorage.mock.calls]).toEqual(['', []]);
});
