import { Location } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { TransitionService } from '@uirouter/angular';
import { Session } from '../account/session';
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
import { wait } from '../frame/wait';
import { OrderEdit } from '../orders/edit/order-edit';
import { AreaPrompts } from './area-prompts';

const provide = (token: unknown, useValue: object) => ({ provide: token, useValue });

it.each([
  ['is removed again if the shopper closes the area dialog without a choice', true],
  ['stays in the cart without an area dialog if all branches are closed', false],
])('the first added product %s', async (_, isOnline) => {
  const cart = { lines: {} as Record<string, CartLine>, removeLines: vi.fn(async () => undefined) };
  const show = vi.fn(async () => undefined);
  TestBed.configureTestingModule({
    providers: [
      provide(Cart, cart),
      provide(ChooseAreaDialog, { show }),
      provide(ChosenArea, { branch: { id: 1 }, chooseAreaEvent: CHOOSE_AREA_EVENT.CART_ACTIVITY }),
      provide(Config, { multiRetailers: { is: false }, retailer: { branches: [{ id: 1, isOnline }] } }),
      provide(Session, { getUserLoginData: () => undefined }),
      ...[Destination, MDesign, OrderEdit, UpcomingDelivery].map(each => provide(each, {})),
    ],
  });
  const put = (id: string, type: CartLine['type']) => {
    const line = { id, type, quantity: 1 } as CartLine;
    cart.lines[id] = line;
    TestBed.inject(Events).emit('cart.lines.add', { lines: [line], isNew: true });
    return line;
  };
  TestBed.inject(AreaPrompts).askWithFirstProductIfWanted(Promise.resolve(false));
  put('membership', CART_LINE_TYPES.REGISTER_LOYALTY);
  const milk = put('milk', CART_LINE_TYPES.PRODUCT);
  await wait(50);
  await vi.waitFor(() => expect(cart.removeLines.mock.calls).toEqual(isOnline ? [[[milk], true]] : []));
  expect(show).toHaveBeenCalledTimes(isOnline ? 1 : 0);
});

it.each<[string, string, object, unknown[]]>([
  ['opens the area dialog on the home screen', '/en', {}, [undefined]],
  ['chooses the first area on a page on which the area dialog mustn’t open', '/en/specials', {}, [5]],
  ['asks no guest for an area if all branches are for organisations', '/en', { isInstitutional: true }, []],
  ['asks nobody for an area if all branches are closed', '/en', { isOnline: false }, []],
])('at the start, %s', async (_, url, ofBranch, asked) => {
  const show = vi.fn(async (_: { area?: { id: number } }) => undefined);
  const branches = [{ id: 1, isOnline: true, areas: [{ id: 5 }], ...ofBranch }];
  const settings = { chooseAreaPopupDisabledUrls: '/en/specials, /he/specials' };
  const chosen = {
    branch: branches[0],
    chooseAreaEvent: CHOOSE_AREA_EVENT.ENTER_SITE,
    setBranch: () => 0,
    setLocalStorageItem: () => 0,
  };
  TestBed.configureTestingModule({
    providers: [
      provide(ChooseAreaDialog, { show }),
      provide(ChosenArea, chosen),
      provide(Config, { multiRetailers: { is: false }, retailer: { branches, settings } }),
      provide(Destination, { isAtOrGoingTo: () => false }),
      provide(Location, { path: () => url }),
      provide(Session, { getUserLoginData: () => undefined }),
      provide(TransitionService, { onStart: () => undefined }),
      ...[Cart, MDesign, OrderEdit, UpcomingDelivery].map(each => provide(each, {})),
    ],
  });
  await TestBed.inject(AreaPrompts).askAtStart();
  expect(show.mock.calls.map(([{ area }]) => area?.id)).toEqual(asked);
  // The side menu shows the area as soon as it has a name, but the back end may still refuse it.
  expect(chosen).not.toHaveProperty('branchAreaName');
});
