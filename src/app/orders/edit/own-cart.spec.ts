import { TestBed } from '@angular/core/testing';
import { product } from '../../../testing/cart';
import {
  type Amounts,
  APPLES,
  BREAD,
  BackEnd,
  EGGS,
  MILK,
  RICE,
  openDevice,
  startWithCart,
} from '../../../testing/order-edit';
import { BranchChoice } from '../../areas/branch-choice';
import { ChosenArea } from '../../areas/chosen-area';
import { ShopperPlace } from '../../areas/shopper-place';
import { beginNextCart } from '../../cart/ordered-cart';
import { Config } from '../../frame/config/config';
import { MDesign, type Message } from '../../frame/dialogs/m-design';
import { onDevice } from '../../frame/kept';
import { Destination } from '../../frame/routing/destination';
import { wait } from '../../frame/wait';
import { Orders } from '../orders';
import { changeNote, editNote } from './edit-note';

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

it('after the edit of an order, the shopper’s own cart comes back unchanged, even if it is loaded twice', async () => {
  const backEnd = new BackEnd();
  backEnd.carts.set(7, { amounts: { [RICE]: 10 } });
  localStorage.setItem('serverCartId', '7');
  let [isSent, isFound] = [false, false];
  const device: ReturnType<typeof openDevice> = openDevice(backEnd, async request => {
    const answer = await backEnd.respond(request);
    if (isSent && !isFound && request.url.endsWith('/carts/7')) {
      isFound = true;
      await device.cart.init();
    }
    return answer;
  });
  await device.inStep();
  await device.edit.beginEdit(4);
  await device.inStep();
  backEnd.carts.delete(device.cart.serverCartId!);
  isSent = true;
  await device.edit.endEdit('saved');
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10 }, said: [] });
  expect([isFound, ...backEnd.carts.keys()]).toEqual([true, 7]);
});

it('the shopper’s own cart comes back after an edit, even if another device still edits the order', async () => {
  const device = await startWithCart();
  const { backEnd, cart, edit } = device;
  const { respond } = backEnd;
  await edit.beginEdit(4);
  await device.inStep();
  backEnd.carts.delete(cart.serverCartId!);
  const others = { amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 };
  backEnd.carts.set(99, others);
  let isFirst = true;
  backEnd.respond = async request => {
    if (isFirst && request.url.endsWith('/carts/7')) {
      isFirst = false;
      await cart.init();
    }
    return respond.call(backEnd, request);
  };
  await edit.endEdit('saved');
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10 }, said: [] });
  expect(backEnd.carts.get(99)).toEqual(others);
});

it('a shopper who updates an order twice stays in its branch in between', async () => {
  const { edit, settled } = await startWithCart();
  const place = TestBed.inject(ShopperPlace);
  Object.assign(place, { currentPlace: { branchId: 2 } });
  const goBack = vi.spyOn(place, 'restorePlace');
  Object.assign(TestBed.inject(ChosenArea), { branch: { id: 1 } });
  const nextArrival = vi.fn(() => new Promise<void>(resolve => (arrive = resolve)));
  let arrive!: () => void;
  Object.assign(TestBed.inject(Destination), { nextArrival });
  await edit.beginEdit(4);
  await settled();
  await edit.endEdit('saved');
  await vi.waitFor(() => expect(nextArrival).toHaveBeenCalled());
  await edit.beginEdit(4);
  arrive();
  await settled();
  expect(goBack).not.toHaveBeenCalled();
  await edit.endEdit('givenUp');
  await settled();
  expect(goBack).toHaveBeenCalledExactlyOnceWith({ branchId: 2 });
});

it('after shopping in a branch with Pick & Go, the shopper’s own cart comes back', async () => {
  const device = await startWithCart();
  const { cart, edit, state } = device;
  sessionStorage.setItem('zentaroScannedCart', '1007');
  state.includes.mockReturnValue(true);
  await edit.switchToPickAndGoCart();
  expect(await device.settled()).toEqual({ amounts: {}, said: [] });
  // The shopper leaves Pick & Go for another screen.
  state.includes.mockReturnValue(false);
  await cart.addLine({ product: product(APPLES), quantity: 1 });
  const amounts = { [RICE]: 10, [APPLES]: 1 };
  await vi.waitFor(async () => expect(await device.settled()).toEqual({ amounts, said: [] }));
  state.includes.mockReturnValue(true);
  await edit.switchToPickAndGoCart();
  expect(await device.settled()).toEqual({ amounts: {}, said: [] });
});

it('shopping in a branch with Pick & Go always begins with an empty cart', async () => {
  const device = openDevice(new BackEnd());
  const { cart, edit, state } = device;
  await device.inStep();
  sessionStorage.setItem('zentaroScannedCart', '1007');
  state.includes.mockReturnValue(true);
  await edit.switchToPickAndGoCart();
  state.includes.mockReturnValue(false);
  await device.settled();
  await cart.addLine({ product: product(APPLES), quantity: 1 });
  expect(await device.settled()).toEqual({ amounts: { [APPLES]: 1 }, said: [] });
  state.includes.mockReturnValue(true);
  await edit.switchToPickAndGoCart();
  expect(await device.settled()).toEqual({ amounts: {}, said: [] });
  state.includes.mockReturnValue(false);
  await vi.waitFor(async () => expect(await device.settled()).toEqual({ amounts: { [APPLES]: 1 }, said: [] }));
});

it('after shopping in a branch with Pick & Go, the shopper’s previous delivery area comes back', async () => {
  const { edit, events, settled, state } = await startWithCart();
  const place = TestBed.inject(ShopperPlace);
  const goBack = vi.spyOn(place, 'restorePlace');
  Object.assign(place, { currentPlace: { areaId: 1 } });
  sessionStorage.setItem('zentaroScannedCart', '1007');
  state.includes.mockReturnValue(true);
  await edit.switchToPickAndGoCart();
  Object.assign(place, { currentPlace: { areaId: 108 } });
  changeNote({ isInStore: undefined, ownCartId: undefined, ownPlace: undefined });
  dispatchEvent(new StorageEvent('storage'));
  // The next step of the checkout calls this again.
  await edit.switchToPickAndGoCart();
  state.includes.mockReturnValue(false);
  events.emit('cart.update.complete', {});
  await vi.waitFor(() => expect(goBack).toHaveBeenCalledWith({ areaId: 1 }));
  expect(await settled()).toEqual({ amounts: { [RICE]: 10 }, said: [] });
});

it('the app returns from the branch of an order only after the last edit, if the shopper edits another one next', async () => {
  const { edit, settled } = await startWithCart();
  await edit.beginEdit(4);
  await settled();
  const place = TestBed.inject(ShopperPlace);
  const goBack = vi.spyOn(place, 'restorePlace');
  changeNote({ ownPlace: { branchId: 2, areaId: 201 } });
  await edit.beginEdit(5);
  expect((await settled()).amounts).toEqual({ [EGGS]: 6 });
  expect(goBack).not.toHaveBeenCalled();
  await edit.endEdit('givenUp');
  expect(goBack).toHaveBeenCalledWith({ branchId: 2, areaId: 201 });
  expect((await settled()).amounts).toEqual({ [RICE]: 10 });
});

it('if the shopper cancels the order that they are editing, the app leaves its branch only after they have read the confirmation', async () => {
  const { edit, settled } = await startWithCart();
  await edit.beginEdit(4);
  await settled();
  const goBack = vi.spyOn(TestBed.inject(ShopperPlace), 'restorePlace');
  changeNote({ ownPlace: { branchId: 2, areaId: 201 } });
  let close!: () => void;
  TestBed.inject(Orders).cancelling = new Promise<void>(resolve => (close = resolve));
  const ended = edit.endEdit('tooLate');
  await settled();
  expect([edit.order, goBack.mock.calls]).toEqual([null, []]);
  close();
  await ended;
  expect(goBack).toHaveBeenCalledWith({ branchId: 2, areaId: 201 });
});

it('if the login expires while the shopper edits an order, their previous branch and area come back', async () => {
  const { backEnd, edit, settled } = await startWithCart();
  await edit.beginEdit(4);
  await settled();
  // An expired login clears the device like this. A guest has no cart.
  onDevice.clearPersonalExcept(onDevice.keysOf('place', 'returning'));
  backEnd.carts.clear();
  TestBed.resetTestingModule();
  openDevice(backEnd);
  const goBack = vi.spyOn(TestBed.inject(ShopperPlace), 'restorePlace');
  await vi.waitFor(() => expect(goBack).toHaveBeenCalled());
});

it('a product that another tab adds while an order opens for editing is still there after the edit', async () => {
  const device = await startWithCart();
  const { backEnd, edit } = device;
  const { respond } = backEnd;
  const early = { [`${APPLES}0`]: 1 };
  backEnd.respond = async request => {
    if (request.url.endsWith('/orders/4') && !editNote().early) {
      changeNote({ early });
      [...backEnd.carts.values()].at(-1)!.amounts[APPLES] = 1;
    }
    return respond.call(backEnd, request);
  };
  await edit.beginEdit(4);
  expect((await device.settled()).amounts).toEqual({ [MILK]: 2, [BREAD]: 1, [APPLES]: 1 });
  await edit.endEdit('givenUp');
  await vi.waitFor(async () => expect((await device.settled()).amounts).toEqual({ [RICE]: 10, [APPLES]: 1 }));
});

it('if the shopper adds milk while an order with milk opens for editing, they still have it after the edit', async () => {
  const device = await startWithCart();
  const { backEnd, cart, edit } = device;
  const { respond } = backEnd;
  backEnd.respond = async request => {
    if (request.url.includes('/reopen/')) await cart.addLine({ product: product(MILK), quantity: 1 });
    return respond.call(backEnd, request);
  };
  await edit.beginEdit(4);
  expect((await device.settled()).amounts).toEqual({ [MILK]: 3, [BREAD]: 1 });
  await edit.endEdit('givenUp');
  await vi.waitFor(async () => expect((await device.settled()).amounts).toEqual({ [RICE]: 10, [MILK]: 1 }));
});

it('if another tab begins to edit an order, this tab shows that order without a dialog', async () => {
  const device = await startWithCart({ amounts: {} });
  const amounts = { [MILK]: 2, [BREAD]: 1 };
  changeNote({ orderId: 4 });
  device.backEnd.carts.set(7, { amounts, editOrderId: 4 });
  expect(await device.settled()).toEqual({ amounts, editOrderId: 4, said: [] });
  expect(device.edit.order?.id).toBe(4);
});

it('a product added in this tab while another tab begins to edit an order stays out of the order', async () => {
  const { cart, edit } = await startWithCart({ amounts: {} });
  changeNote({ orderId: 4, isOnItsWay: true });
  await cart.addLine({ product: product(APPLES), quantity: 1 });
  expect([await edit.joinOrEndEdit(4, 7), editNote().early]).toEqual([true, { [`${APPLES}0`]: 1 }]);
});

it.each([
  ['an older order that another tab is editing', 11, { [MILK]: 2, [BREAD]: 1, [APPLES]: 1 }],
  ['a new cart, not into an older order that another device is editing', 99, { [APPLES]: 1 }],
])('after a cart was ordered, the next product goes into %s', async (_, id, amounts) => {
  const { backEnd, cart, settled } = await startWithCart();
  changeNote({ orderId: 4, cartId: 11, ownCartId: 7 });
  backEnd.carts.set(id, { amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  backEnd.carts.delete(7);
  beginNextCart(cart, { [`${RICE}0`]: 10 });
  await cart.addLine({ product: product(APPLES), quantity: 1 });
  expect((await settled()).amounts).toEqual(amounts);
});

it('products that another device adds while an order opens for editing are in the cart after the edit', async () => {
  const device = await startWithCart({ amounts: { [RICE]: 10, [APPLES]: 1 } });
  const { backEnd, edit } = device;
  const { respond } = backEnd;
  backEnd.respond = async request => {
    if (request.url.includes('/reopen/')) Object.assign(backEnd.carts.get(7)!.amounts, { [RICE]: 12, [EGGS]: 6 });
    return respond.call(backEnd, request);
  };
  await edit.askAndBeginEdit(backEnd.order);
  await device.settled();
  await edit.endEdit('givenUp');
  await vi.waitFor(async () => expect((await device.settled()).amounts).toEqual({ [RICE]: 2, [EGGS]: 6 }));
});

it('the shopper can begin to edit an order while another device is ordering the current cart', async () => {
  const device = await startWithCart();
  const { backEnd, edit } = device;
  const { respond } = backEnd;
  const asked: string[] = [];
  backEnd.respond = async request => {
    asked.push(request.url);
    const answered = await respond.call(backEnd, request);
    backEnd.carts.delete(7);
    return answered;
  };
  await edit.askAndBeginEdit(backEnd.order);
  expect((await device.settled()).amounts).toEqual({ [MILK]: 2, [BREAD]: 1 });
  expect(asked.filter(url => url.endsWith('undefined'))).toEqual([]);
});

it('the alert that an order is being edited closes when another device ends the edit', async () => {
  const { backEnd, cart, events } = await startWithCart({ amounts: {} });
  TestBed.inject(Config).preventDialogsOnLoad = false;
  const isClosed = vi.fn();
  Object.assign(TestBed.inject(MDesign), { alert: ({ until }: Message) => until!.then(isClosed) });
  const look = async (amounts: Amounts, editOrderId?: number) => {
    backEnd.carts.set(7, { amounts, editOrderId });
    void cart.init();
    await vi.waitFor(() => expect(cart.editOrderId).toBe(editOrderId ?? null));
  };
  // After a login, as after a start, the tab doesn't know yet whether an order is being edited.
  events.emit('login');
  await look({ [MILK]: 2, [BREAD]: 1 }, 4);
  expect(isClosed).not.toHaveBeenCalled();
  await look({});
  await vi.waitFor(() => expect(isClosed).toHaveBeenCalled());
});

it('after a reload, the app still knows with which version of an order the edit began', async () => {
  const { backEnd, edit, settled } = await startWithCart();
  backEnd.order.cartId = 3;
  await edit.beginEdit(4);
  await settled();
  backEnd.order.cartId = 9;
  TestBed.resetTestingModule();
  const again = openDevice(backEnd);
  await vi.waitFor(() => expect(again.edit.order?.cartId).toBe(3));
});

it('when an order is edited again, the device forgets what it has stored about the earlier edit', async () => {
  const backEnd = new BackEnd();
  backEnd.order.cartId = 9;
  backEnd.carts.set(12, { amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  changeNote({ orderId: 4, cartId: 11, madeFrom: 3, early: { [`${MILK}0`]: 1 } });
  const { edit } = openDevice(backEnd);
  await vi.waitFor(() => expect(edit.order?.cartId).toBe(9));
  expect(editNote().early).toBeUndefined();
});

it('when the shopper edits an order, their cart is emptied before the app switches to the order’s branch', async () => {
  const device = await startWithCart();
  const { backEnd, edit } = device;
  const { respond } = backEnd;
  backEnd.respond = async request => {
    if (request.url.endsWith('/carts/7')) await wait(50);
    return respond.call(backEnd, request);
  };
  const left = vi.fn();
  const changeBranch = async () => void left({ ...backEnd.carts.get(7)!.amounts });
  Object.assign(TestBed.inject(BranchChoice), { changeBranch });
  await edit.askAndBeginEdit(backEnd.order);
  expect(left).toHaveBeenCalledWith({});
});

it('the shopper can edit an order again while its last edit is still being cancelled', async () => {
  const { backEnd, ...first } = await startWithCart();
  await first.edit.beginEdit(4);
  await first.settled();
  TestBed.resetTestingModule();
  let opened: Promise<void> | undefined;
  const device = openDevice(backEnd, async request => {
    if (editNote().isEndedHere && !opened) {
      opened = device.edit.beginEdit(4);
      for (const cart of backEnd.carts.values()) cart.editOrderId = undefined;
    }
    await new Promise(resolve => setTimeout(resolve, 30));
    return backEnd.respond(request);
  });
  await device.edit.endOnceCartIsRead(4);
  await opened;
  expect(await device.settled()).toMatchObject({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
});

it('right after a reload, products that are added while an edit is being cancelled stay in the cart', async () => {
  const { backEnd, ...first } = await startWithCart();
  await first.edit.beginEdit(4);
  await first.settled();
  TestBed.resetTestingModule();
  const device = openDevice(backEnd, async request => {
    await new Promise(resolve => setTimeout(resolve, 300));
    return backEnd.respond(request);
  });
  const left = device.edit.endOnceCartIsRead(4);
  await device.cart.addLine({ product: product(APPLES), quantity: 1 });
  await device.events.next('cart.editOrderId.change');
  await device.cart.addLine({ product: product(EGGS), quantity: 1 });
  await left;
  expect(await device.settled()).toMatchObject({ amounts: { [RICE]: 10, [APPLES]: 1, [EGGS]: 1 } });
});
