import { createCart, product } from '../../testing/cart';

const ids = [1, 2, 3, 4];
const line = (id: number) => ({ retailerProductId: id, quantity: 2, product: product(id) });
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  localStorage.setItem('serverCartId', '7');
});
afterEach(() => vi.useRealTimers());

/** A cart with four products, of which the server keeps what it is sent. */
async function started() {
  const held = new Map(ids.map(id => [id, line(id)]));
  const { cart, getLocals } = createCart({
    answer: async ({ data }) => {
      for (const each of data?.lines ?? []) {
        const [id, quantity] = [
          Number('retailerProductId' in each && each.retailerProductId),
          'quantity' in each && each.quantity,
        ];
        if (quantity) held.set(id, { ...line(id), quantity });
        else held.delete(id);
      }
      return { cart: { id: 7, lines: [...held.values()] } };
    },
  });
  const locals = await getLocals();
  const goTo = async (deliveryItemsLimit?: number) => {
    getLocals.mockResolvedValue({ ...locals, deliveryItemsLimit });
    await cart.validateDeliveryItemsLimit();
    await pass(1000);
  };
  await pass(0);
  return { cart, goTo, amounts: () => [...held.values()].map(({ quantity }) => quantity) };
}

it('what an area doesn’t take of the cart comes back in one that does', async () => {
  const { cart, goTo, amounts } = await started();
  await goTo(2);
  void cart.init();
  await pass(1000);
  expect(amounts()).toEqual([2, 2]);
  await goTo(3);
  expect(amounts()).toEqual([2, 2, 2]);
  await goTo();
  expect(amounts()).toEqual([2, 2, 2, 2]);
});

it('but not into a cart that was emptied since', async () => {
  const { cart, goTo, amounts } = await started();
  await goTo(2);
  void cart.clear();
  await pass(1000);
  await goTo();
  expect(amounts()).toEqual([]);
});

it('what the server’s cart holds stays, though the area takes less', async () => {
  const { cart } = createCart({
    locals: { deliveryItemsLimit: 2 },
    answer: async () => ({ cart: { id: 7, lines: ids.map(line) } }),
  });
  await pass(1000);
  expect(cart.getLines()).toHaveLength(4);
});
