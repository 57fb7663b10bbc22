import { TestBed } from '@angular/core/testing';
import { Session } from '../account/session';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import type { CartLine } from '../cart/types';
import { AppEvents, Events } from '../frame/events';
import { onDevice } from '../frame/kept';
import { ChosenArea } from './chosen-area';
import { setup } from './setup';
import { ShopperArea } from './shopper-area';

const rice = { id: '10', type: 1, quantity: 1, product: { id: 1 } } as CartLine;
const fee: CartLine = { ...rice, type: 2 };
const added = (lines: CartLine[], isNew = true) => ['cart.lines.add', { lines, isNew }] as const;
const changed = (quantity: number) =>
  ['cart.lines.quantityChanged.click', { lines: [{ ...rice, quantity, oldQuantity: 2 }] }] as const;

it.each([
  ['replaces', 'add a product', added([rice]), {}],
  ['replaces', 'increase a quantity', changed(3), {}],
  ['doesn’t replace', 'reduce a quantity', changed(1), {}],
  ['doesn’t replace', 'are charged a delivery fee', added([fee]), {}],
  ['doesn’t replace', 'get the cart of another device', added([rice], false), {}],
  ['doesn’t replace', 'add a product to an order', added([rice]), { editOrderId: 5 }],
  ['doesn’t replace', 'add a product in a branch that a link has opened', added([rice]), { isVisiting: true }],
])('after a login, a guest’s area %s the one in their account if they %s', (outcome, _, [name, payload], place) => {
  const storeInAccount = vi.fn();
  const here = { branch: { id: 2 }, getBranchArea: () => ({ id: 20 }), getLines: () => [rice], ...place };
  TestBed.configureTestingModule({
    providers: [
      setup,
      { provide: Cart, useValue: here },
      { provide: ChosenArea, useValue: here },
      { provide: Session, useValue: { isOrganizationBranch: () => true } },
      { provide: ShopperArea, useValue: { storeInAccount } },
      { provide: User, useValue: { settings: { id: 501 } } },
    ],
  });
  const events = TestBed.inject(Events);
  onDevice.setItem('guestsArea', 'chosen');
  events.emit(name, payload as AppEvents[typeof name] & AppEvents['cart.lines.add']);
  Object.assign(here, { editOrderId: undefined, isVisiting: false });
  events.emit('cart.checked');
  events.emit('cart.update.complete', {});
  expect(storeInAccount.mock.calls.length > 0).toBe(outcome === 'replaces');
});
