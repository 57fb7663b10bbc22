import { TestBed } from '@angular/core/testing';
import { Cart } from '../../cart/cart';
import { MDesign } from '../../frame/dialogs/m-design';
import { OrderAttempt } from '../../payments/order-attempt';
import { OrderEnd } from './order-end';
import { OrderLookup } from './order-lookup';

it('another order can be placed while a dialog keeps the screen of the one that was found waiting', async () => {
  const attempt = {
    open: { cartId: 9 } as object | undefined,
    find: async () => {
      const id = attempt.open && 7;
      attempt.open = undefined;
      return id;
    },
    release: async () => undefined,
  };
  const show = vi.fn(() => new Promise(() => undefined));
  TestBed.configureTestingModule({
    providers: [
      { provide: OrderAttempt, useValue: attempt },
      { provide: OrderEnd, useValue: { show } },
      { provide: MDesign, useValue: {} },
      { provide: Cart, useValue: {} },
    ],
  });
  const lookup = TestBed.inject(OrderLookup);
  void lookup.look();
  await vi.waitFor(() => expect(show).toHaveBeenCalledTimes(1));
  expect(await lookup.isFree()).toBe(true);
});
