import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../../testing/cart';
import { Promotions } from '../../analytics/promotions';
import type { ServerCartAnswer } from '../../cart/types';
import { trackAdConversions } from './ad-conversions';

it('credits an advertisement for an added product, but not for one that was already in the cart', async () => {
  localStorage.setItem('serverCartId', '7');
  const firePromotionEvent = vi.fn();
  const held = [{ retailerProductId: 1, quantity: 1, product: product(1) }];
  const made = createCart({
    providers: [{ provide: Promotions, useValue: { firePromotionEvent } }],
    answer: async ({ data }): Promise<ServerCartAnswer> => {
      const sent = (data?.lines ?? []) as typeof held;
      held.push(...sent.map(line => ({ ...line, product: product(line.retailerProductId) })));
      return { cart: { id: 7, lines: held } };
    },
  });
  Object.assign(made.state, { params: { events: '{"800":"12","2":"34"}' } });
  TestBed.runInInjectionContext(() => trackAdConversions());
  // Loads the cart, which contains a product from before the advertisement.
  await made.cart.init();
  expect(Object.keys(made.cart.lines)).toEqual(['10']);
  expect(firePromotionEvent).not.toHaveBeenCalled();

  made.cart.addProduct(product(2));
  await made.events.next('cart.update.complete');
  expect(firePromotionEvent.mock.calls).toEqual([['12']]);
  const sent = made.requests.flatMap(({ data }) => data?.lines ?? []);
  expect(sent).toMatchObject([{ retailerProductId: 2, adConversionUrl: '34' }, { retailerProductId: -1 }]);
  expect(sent[1]).not.toHaveProperty('adConversionUrl');
  localStorage.clear();
});
