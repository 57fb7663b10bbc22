import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { User } from '../../account/user';
import { BranchChoice } from '../../areas/branch-choice';
import { ActiveLines } from '../../cart/active-lines';
import { Cart } from '../../cart/cart';
import { Tree } from '../../catalog/categories/tree';
import { OrderLookup } from '../../checkout/submission/order-lookup';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Destination } from '../../frame/routing/destination';
import { OrderAttempt } from '../../payments/order-attempt';
import { OrderEditing } from './order-editing';
import { Orders } from '../orders';
import { SlotChange } from './slot-change';
import type { Order } from '../types';

const USED = [
  ...[ActiveLines, Api, BranchChoice, Cart, Config, Destination, MDesign],
  ...[OrderAttempt, Orders, SlotChange, StateService, Tree, User],
];

/** With these parts of the app; the others are there, and do nothing. */
function editingWith(given: [unknown, object][]): OrderEditing {
  const provided = new Map([...USED.map((each): [unknown, object] => [each, {}]), ...given]);
  TestBed.configureTestingModule({
    providers: [...provided].map(([provide, useValue]) => ({ provide, useValue })),
  });
  return TestBed.inject(OrderEditing);
}

/** The app starts with a cart that edits order 4, which is asked for with these outcomes. */
async function resume(statuses: number[], { isAtCart = false, isRefused = false } = {}) {
  vi.useFakeTimers();
  const done: string[] = [];
  const note = (name: string) => async () => void done.push(name);
  const getOrderDetails = async () => {
    const status = statuses.shift();
    if (status !== 200) throw { statusCode: status };
    done.push('read');
    return { id: 4, statusId: 1 };
  };
  const cancelEdit = async () => {
    done.push('lets go');
    if (isRefused) throw { statusCode: 404 };
  };
  const cart = {
    editOrderId: 4,
    init: note('asks for the cart'),
    clear: () => undefined,
    bringFee: () => undefined,
    checkHeavyLimitBeforeAddLines: () => false,
    addLines: note('puts its lines into the cart'),
  };
  const editing = editingWith([
    [ActiveLines, { getActiveLines: () => [] }],
    [Cart, cart],
    [BranchChoice, { changeBranch: async () => false }],
    [Config, { preventDialogsOnLoad: true }],
    [Destination, { isFor: () => isAtCart }],
    [Orders, { getOrderDetails, cancelEdit, leaveCart: note('takes the own cart') }],
    [SlotChange, { giveUp: async () => undefined }],
    [StateService, { go: note('opens the cart') }],
  ]);
  const resumed = editing.resume(4);
  resumed.catch(() => undefined);
  await vi.advanceTimersByTimeAsync(20_000);
  vi.useRealTimers();
  return done;
}

it('an order on its way into the cart arrives there, though its dialog is closed meanwhile', async () => {
  const done: string[] = [];
  const cart = { isInStep: true, serverCartId: 1, getLines: () => [], createCart: async () => undefined };
  const dialog = ({ inputs }: { inputs: { edit: () => Promise<unknown> } }) => {
    void inputs.edit();
    return Promise.reject(undefined);
  };
  const editing = editingWith([
    [Api, { request: async () => done.push('reopened') }],
    [MDesign, { dialog }],
    [Cart, cart],
    [BranchChoice, { changeBranch: async () => true }],
    [Orders, { getOrderDetails: async () => ({ id: 4, statusId: 1 }) }],
    [StateService, { go: (screen: string) => done.push(screen) }],
  ]);
  await editing.ask({ id: 4 });
  expect([...done, localStorage.getItem('zentaroAddEditOrderLines')]).toEqual(['reopened', 'app.cart', '1']);
  localStorage.clear();
});

it.each([
  ['is there', [200], {}, ['read', 'opens the cart']],
  ['is there, for who comes back to a later step', [200], { isAtCart: true }, ['read']],
  ['can’t be read for a while', [503, 0, 200], {}, ['read', 'opens the cart']],
  ['can’t be had any more', [404, 200], {}, ['lets go', 'takes the own cart']],
  ['can’t be had any more, nor let go', [404, 200], { isRefused: true }, ['lets go', 'takes the own cart']],
])('an order in edit that %s', async (_name, statuses, setup, expected) => {
  expect(await resume(statuses, setup)).toEqual(expected);
});

it('an order that never got into the cart takes nothing out of it when it can’t be had any more', async () => {
  localStorage.setItem('zentaroAddEditOrderLines', '1');
  expect(await resume([404, 200])).toEqual(['lets go', 'asks for the cart']);
  localStorage.clear();
});

it.each<[string, object, Order | null, string[]]>([
  ['was lost', { statusCode: 0 }, null, ['ends 4', 'asks for the cart']],
  ['is a refusal', { statusCode: 409 }, null, ['asks for the cart']],
  // What that one has in the cart isn't ordered a second time.
  ['was lost, as is another one in edit,', { statusCode: 0 }, { id: 3 }, ['ends 3', 'ends 4', 'takes the own cart']],
])('an order is let go when the answer to its edit %s', async (_name, answer, orderInEdit, expected) => {
  const done: string[] = [];
  const note = (name: string) => async () => void done.push(name);
  const init = note('asks for the cart');
  const cart = { isInStep: true, getLines: () => [], createCart: async () => undefined, init };
  const cancelEdit = async (id = orderInEdit?.id) => void done.push(`ends ${id}`);
  const dialog = ({ inputs }: { inputs: { edit: () => Promise<unknown> } }) => inputs.edit();
  const editing = editingWith([
    [Api, { request: () => Promise.reject(answer) }],
    [MDesign, { dialog }],
    [Cart, cart],
    [Orders, { orderInEdit, cancelEdit, leaveCart: note('takes the own cart') }],
  ]);
  await expect(editing.ask({ id: 4 })).rejects.toBe(answer);
  expect(done).toEqual(expected);
});

it.each([
  ['a reload kept them from the cart', undefined],
  ['its edit had no answer and couldn’t be ended', { statusCode: 0 }],
])('an order gets its lines at the next start when %s', async (_name, failure) => {
  const editing = editingWith([
    [Api, { request: () => (failure ? Promise.reject(failure) : Promise.resolve()) }],
    [Cart, { isInStep: true, getLines: () => [], createCart: async () => undefined, init: () => undefined }],
    [Orders, { getOrderDetails: () => new Promise(() => undefined), cancelEdit: () => Promise.reject(failure) }],
  ]);
  editing.enable(4).catch(() => undefined);
  await new Promise(resolve => setTimeout(resolve));
  TestBed.resetTestingModule();
  expect(await resume([200], { isAtCart: true })).toEqual([
    'read',
    'puts its lines into the cart',
    'asks for the cart',
  ]);
  TestBed.resetTestingModule();
  expect(await resume([200], { isAtCart: true })).toEqual(['read']);
});

it('the cart isn’t touched as long as nobody knows whether it has become an order', async () => {
  const editing = editingWith([
    [OrderAttempt, { open: { cartId: 9 } }],
    [OrderLookup, { isFree: async () => false }],
  ]);
  await expect(editing.enable(4)).rejects.toBeUndefined();
  await expect(editing.ask({ id: 4 })).rejects.toBeUndefined();
});
