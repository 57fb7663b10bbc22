import { TestBed } from '@angular/core/testing';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { Orders } from './orders';
import type { Order } from './types';

it.each([
  ['shows no error if the order is cancelled all the same', 4, false],
  ['shows an error if the order isn’t cancelled', 1, true],
])('if the request to cancel an order fails, %s', async (_name, statusId, isTold) => {
  const request = async ({ url }: { url: string }) => (url.endsWith('/_cancel') ? Promise.reject({}) : { statusId });
  const dialog = ({ inputs }: { inputs: { cancel: () => Promise<void> } }) => inputs.cancel();
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: Config, useValue: {} },
      { provide: MDesign, useValue: { dialog } },
    ],
  });
  const [events, orders] = [TestBed.inject(Events), TestBed.inject(Orders)];
  const [told, cancelled] = [vi.fn(), vi.fn()];
  events.on('qvApi.error', told);
  events.on('orderCanceled', cancelled);
  await orders.cancelOrder({ id: 4 } as Order).catch(() => undefined);
  expect([told.mock.calls.length, cancelled.mock.calls.length]).toEqual(isTold ? [1, 0] : [0, 1]);
});

it('remembers that the shopper has an order on its way as soon as they have placed it', () => {
  localStorage.setItem('hadOpenOrder', 'false');
  TestBed.configureTestingModule({
    providers: [Api, Config, MDesign].map(provide => ({ provide, useValue: {} })),
  });
  const [events, orders] = [TestBed.inject(Events), TestBed.inject(Orders)];
  expect(orders.hadOpenOrder).toBe(false);
  events.emit('checkout', { id: 1 });
  expect(orders.hadOpenOrder).toBe(true);
});

it.each([[null], [''], [{}], [[]]])('knows no last order if the response is %j', async answer => {
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request: async () => answer } },
      { provide: Config, useValue: {} },
      { provide: MDesign, useValue: {} },
    ],
  });
  expect(await TestBed.inject(Orders).getLastOrder()).toBeNull();
});
