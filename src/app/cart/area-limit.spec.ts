import { TestBed } from '@angular/core/testing';
import { ChosenArea } from '../areas/chosen-area';
import { createCart, product } from '../../testing/cart';
import type { CartLocals } from './types';

const ids = [1, 2, 3, 4];
const line = (id: number) => ({ retailerProductId: id, quantity: 2, product: product(id) });
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  localStorage.setItem('serverCartId', '7');
});
afterEach(() => vi.useRealTimers());

/** Creates a cart with four products. The back end applies the changes that are sent. */
async function started() {
  const held = new Map(ids.map(id => [id, line(id)]));
  let cartId = 7;
  const { cart, dialog, events, findOrder, getLocals, state } = createCart({
    answer: async ({ data, url }) => {
      if (/carts\/7/.test(url) && cartId !== 7) throw { statusCode: 404, response: { error: 'Cart not found' } };
      for (const each of data?.lines ?? []) {
        const [id, quantity] = [
          Number('retailerProductId' in each && each.retailerProductId),
          'quantity' in each && each.quantity,
        ];
        if (quantity) held.set(id, { ...line(id), quantity });
        else held.delete(id);
      }
      return { cart: { id: cartId, lines: [...held.values()] } };
    },
  });
  const locals = await getLocals();
  const know = (more: Partial<CartLocals>) => getLocals.mockResolvedValue(Object.assign(locals, more));
  const look = async () => {
    void cart.init();
    await pass(2000);
  };
  /** Puts the shopper in the area that has this limit. Each limit belongs to another area. */
  const beIn = (deliveryItemsLimit?: number) => {
    Object.assign(TestBed.inject(ChosenArea), { branchAreaId: 100 + (deliveryItemsLimit ?? 0) });
    know({ deliveryItemsLimit });
  };
  const goTo = async (deliveryItemsLimit?: number) => {
    beIn(deliveryItemsLimit);
    await cart.validateDeliveryItemsLimit();
    await look();
  };
  /** Orders the cart on another device. */
  const order = () => {
    findOrder.mockResolvedValue({
      orderId: 1,
      quantities: Object.fromEntries([...held.keys()].map(id => [`${id}0`, 2])),
    });
    held.clear();
    cartId = 8;
  };
  await pass(0);
  return {
    cart,
    dialog,
    held,
    events,
    state,
    beIn,
    goTo,
    know,
    look,
    order,
    amounts: () => [...held.values()].map(({ quantity }) => quantity),
  };
}

it('products removed by an area’s limit come back in an area that accepts them', async () => {
  const { goTo, amounts } = await started();
  await goTo(2);
  expect(amounts()).toEqual([2, 2]);
  await goTo(3);
  expect(amounts()).toEqual([2, 2, 2]);
  await goTo();
  expect(amounts()).toEqual([2, 2, 2, 2]);
});

it('an area whose limit is 0 accepts any number of products', async () => {
  const { goTo, amounts } = await started();
  await goTo(0);
  expect(amounts()).toEqual([2, 2, 2, 2]);
});

it('validateDeliveryItemsLimit first removes the lines in its argument if there are too many products', async () => {
  const { beIn, cart } = await started();
  beIn(3);
  await cart.validateDeliveryItemsLimit([cart.lines['10']]);
  expect(cart.getLines().map(({ id }) => id)).toEqual(['20', '30', '40']);
});

it('a product that an area’s limit has removed in another tab comes back in the next area', async () => {
  const { goTo, held, look, amounts } = await started();
  await goTo(4);
  const [, , , last] = held.values();
  const cut = { userId: null, cartId: 7, areaId: 103, cutAt: Date.now(), lines: { 40: { ...last, type: 1 } } };
  localStorage.setItem('linesOverLimit', JSON.stringify(cut));
  await look();
  held.delete(4);
  await look();
  await goTo();
  expect(amounts()).toEqual([2, 2, 2, 2]);
});

it('a change of the area doesn’t restore the old quantity of a product that was added again here', async () => {
  const { cart, goTo, held, look, amounts } = await started();
  await goTo(2);
  await pass(10_000);
  held.set(3, { ...line(3), quantity: 1 });
  await look();
  cart.removeLines([cart.lines['10'], cart.lines['20']], true);
  await cart.addLine({ product: product(4), quantity: 1 });
  await look();
  expect(amounts()).toEqual([1, 1]);
  await goTo();
  expect(amounts()).toEqual([2, 1]);
});

it('products removed by an area’s limit don’t come back after another device has ordered the cart', async () => {
  const { cart, goTo, look, order, amounts } = await started();
  await goTo(1);
  expect(amounts()).toEqual([2]);
  cart.removeLine(cart.getLines()[0], true);
  await look();
  expect(amounts()).toEqual([]);
  order();
  await look();
  await goTo();
  expect(amounts()).toEqual([]);
});

it('a cart that another device has just ordered stays empty when the shopper changes the area', async () => {
  const { goTo, order, amounts } = await started();
  order();
  await goTo(1);
  await goTo();
  expect(amounts()).toEqual([]);
});

it('products removed by an area’s limit still come back after the shopper has changed a placed order', async () => {
  const { events, goTo, amounts } = await started();
  await goTo(2);
  localStorage.setItem('zentaroOrderEdit', JSON.stringify({ orderId: 5, ownCartId: 6 }));
  events.emit('cart.ordered', { orderId: 5, cartId: 9, quantities: { 30: 2, 40: 2 } });
  localStorage.removeItem('zentaroOrderEdit');
  await goTo();
  expect(amounts()).toEqual([2, 2, 2, 2]);
});

it('products removed by an area’s limit don’t come back after the shopper has emptied the cart', async () => {
  const { cart, goTo, amounts } = await started();
  await goTo(2);
  void cart.clear();
  await pass(1000);
  await goTo();
  expect(amounts()).toEqual([]);
});

it('products removed by an area’s limit come back only in the cart from which they were removed', async () => {
  const { goTo, know, amounts } = await started();
  know({ userId: 1 });
  await goTo(2);
  know({ userId: 2 });
  await goTo();
  expect(amounts()).toEqual([2, 2]);
  know({ userId: 1 });
  for (const note of [{ isInStore: true }, { orderId: 5, ownCartId: 6 }]) {
    localStorage.setItem('zentaroOrderEdit', JSON.stringify(note));
    await goTo();
    expect(amounts()).toEqual([2, 2]);
  }
  localStorage.removeItem('zentaroOrderEdit');
  await goTo();
  expect(amounts()).toEqual([2, 2, 2, 2]);
});

it('products removed by an area’s limit don’t come back during the checkout', async () => {
  const { beIn, goTo, look, state, amounts } = await started();
  await goTo(2);
  state.includes.mockReturnValue(true);
  beIn();
  await look();
  expect(amounts()).toEqual([2, 2]);
  state.includes.mockReturnValue(false);
  await goTo();
  expect(amounts()).toEqual([2, 2, 2, 2]);
});

it('after a logout, the next guest doesn’t get products that an area’s limit had removed', async () => {
  const { events, goTo, know, look, state, amounts } = await started();
  await goTo(2);
  state.includes.mockReturnValue(true);
  know({ userId: 1 });
  await look();
  state.includes.mockReturnValue(false);
  events.emit('logout');
  know({ userId: null });
  await goTo();
  expect(amounts()).toEqual([2, 2]);
});

it('products removed by an area’s limit don’t come back after an order, or after two weeks', async () => {
  const { events, goTo, amounts } = await started();
  await goTo(3);
  events.emit('checkout', {} as never);
  await goTo();
  expect(amounts()).toEqual([2, 2, 2]);
  await goTo(2);
  vi.setSystemTime(Date.now() + 15 * 24 * 60 * 60_000);
  await goTo();
  expect(amounts()).toEqual([2, 2]);
});

it('a product that the area’s limit has removed can’t be added again there', async () => {
  const { cart, goTo, amounts } = await started();
  await goTo(3);
  const { '40': last } = cart.lines;
  void cart.addLine(last);
  await pass(1000);
  expect([last.removed, amounts()]).toEqual([true, [2, 2, 2]]);
  await goTo();
  expect(amounts()).toEqual([2, 2, 2, 2]);
});

it('when the app starts, the cart keeps all products, even if there are too many for the area', async () => {
  const { cart } = createCart({
    locals: { deliveryItemsLimit: 2 },
    answer: async () => ({ cart: { id: 7, lines: ids.map(line) } }),
  });
  await pass(1000);
  expect(cart.getLines()).toHaveLength(4);
});
