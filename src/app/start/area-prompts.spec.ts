import { TestBed } from '@angular/core/testing';
import { ChooseAreaDialog } from '../areas/choose-area-dialog';
import { ChosenArea } from '../areas/chosen-area';
import { CHOOSE_AREA_EVENT } from '../areas/enums';
import { UpcomingDelivery } from '../areas/upcoming-delivery';
import { Cart } from '../cart/cart';
import { CART_LINE_TYPES } from '../cart/enums';
import type { CartLine } from '../cart/types';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { Destination } from '../frame/routing/destination';
import { OrderEdit } from '../orders/edit/order-edit';
import { AreaPrompts } from './area-prompts';

it('removes the first added product again if the shopper closes the area dialog without a choice', async () => {
  const cart = { lines: {} as Record<string, CartLine>, removeLines: vi.fn(async () => undefined) };
  const show = vi.fn(async () => undefined);
  const provide = (token: unknown, useValue: object) => ({ provide: token, useValue });
  TestBed.configureTestingModule({
    providers: [
      provide(Cart, cart),
      provide(ChooseAreaDialog, { show }),
      provide(ChosenArea, { branch: { id: 1 }, chooseAreaEvent: CHOOSE_AREA_EVENT.CART_ACTIVITY }),
      provide(Config, { multiRetailers: { is: false } }),
      ...[Destination, MDesign, OrderEdit, UpcomingDelivery].map(each => provide(each, {})),
    ],
  });
  const put = (id: string, type: CartLine['type']) => {
    const line = { id, type, quantity: 1 } as CartLine;
    cart.lines[id] = line;
    TestBed.inject(Events).emit('cart.lines.add', { lines: [line] });
    return line;
  };
  TestBed.inject(AreaPrompts).askWithFirstProductIfWanted(Promise.resolve(false));
  put('membership', CART_LINE_TYPES.REGISTER_LOYALTY);
  const milk = put('milk', CART_LINE_TYPES.PRODUCT);
  await vi.waitFor(() => expect(cart.removeLines).toHaveBeenCalledWith([milk], true));
  expect(show).toHaveBeenCalledTimes(1);
});
