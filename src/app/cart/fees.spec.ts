import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../testing/cart';
import { changeNote } from '../orders/edit/edit-note';
import { OrderEdit } from '../orders/edit/order-edit';
import type { Order } from '../orders/types';
import { CART_LINE_TYPES } from './enums';
import { Fees } from './fees';
import type { ServerLine } from './types';

const { DELIVERY } = CART_LINE_TYPES;
const TEL_AVIV = { id: 101, deliveryTypeId: 1, deliveryProduct_Id: 9001 };
const HERZLIYA = { id: 104, deliveryTypeId: 1, deliveryProduct_Id: 9004 };
const PICKUP = { id: 105, deliveryTypeId: 2 };
const areas = [TEL_AVIV, HERZLIYA, PICKUP];

afterEach(() => localStorage.clear());

/**
 * Creates a cart with milk, and with this delivery fee if one is given. The back end replaces the placeholder for an
 * area's fee with the real product. If it `isStubborn`, it ignores all changes.
 */
async function openCart(fee: number | undefined, { isStubborn = false } = {}) {
  localStorage.setItem('serverCartId', '7');
  const server = { lines: [{ retailerProductId: 1, quantity: 1, type: 1 }] as ServerLine[], editOrderId: 0 };
  const lineOf = (id: number, type: ServerLine['type'] = DELIVERY) => ({ retailerProductId: id, quantity: 1, type });
  if (fee) server.lines.push(lineOf(fee));
  const made = createCart({
    config: {
      retailer: { settings: { includeDeliveryFeeInCart: true }, serviceFeeProduct: { id: 8000 } },
      branch: { id: 1, areas },
      getBranchArea: () => TEL_AVIV,
    },
    answer: async ({ data }) => {
      for (const line of isStubborn ? [] : (data?.lines ?? [])) {
        const { areaId, type } = line as { areaId?: number; type?: ServerLine['type'] };
        const id = 'retailerProductId' in line ? Number(line.retailerProductId) : 0;
        const known = id === -1 ? (areas.find(each => each.id === areaId) as typeof TEL_AVIV).deliveryProduct_Id : id;
        server.lines = server.lines.filter(each => each.retailerProductId !== known);
        if (!('delete' in line)) server.lines.push(lineOf(known ?? -1, type));
      }
      const lines = server.lines.map(line => ({ ...line, product: product(line.retailerProductId!) }));
      return { cart: { id: 7, lines, editOrderId: server.editOrderId || null } };
    },
  });
  const fees = TestBed.inject(Fees);
  const charged = () =>
    server.lines
      .filter(({ type }) => type !== 1)
      .map(({ retailerProductId }) => retailerProductId)
      .toSorted();
  return { ...made, fees, server, charged };
}

it.each([
  ['the fee of another area', 9004, [9004]],
  ['no fee', undefined, []],
])('outside the checkout, the delivery fee isn’t corrected, even if the cart has %s', async (_, fee, expected) => {
  const { cart, charged } = await openCart(fee);
  await cart.init();
  await cart.forceUpdate();
  await vi.waitFor(() => expect([charged(), cart.isRead, cart.isSynced]).toEqual([expected, true, true]));
});

it('adds a missing delivery fee to the cart when the shopper chooses an area', async () => {
  const { cart, charged } = await openCart(undefined);
  await vi.waitFor(() => expect(cart.isSynced).toBe(true));
  await cart.validateDeliveryItemsLimit();
  await vi.waitFor(() => expect(charged()).toEqual([9001]));
});

it('in the checkout, saving the cart replaces a wrong delivery fee with that of the chosen slot', async () => {
  const { cart, charged, fees } = await openCart(9001);
  fees.ofCheckout = () => ({ delivery: 9010 });
  await cart.init();
  await vi.waitFor(() => expect([charged(), cart.isSynced]).toEqual([[9001], true]));
  void cart.save();
  await vi.waitFor(() => expect(charged()).toEqual([8000, 9010]));
});

it('a placed order that the shopper edits keeps its delivery fee until they choose another slot', async () => {
  const { cart, charged, server } = await openCart(9001);
  await vi.waitFor(() => expect(cart.isSynced).toBe(true));
  server.editOrderId = 4;
  const fee = { id: 1, type: DELIVERY, product: product(9004) };
  TestBed.inject(OrderEdit).order = { id: 4, lines: [fee] } as Order;
  cart.beginEdit(4);
  // Another device may edit the order for another slot, so only reading the cart doesn't change the fee.
  await cart.init();
  expect([charged(), cart.isSynced]).toEqual([[9001], true]);
  void cart.save();
  await vi.waitFor(() => expect(charged()).toEqual([9004]));
  changeNote({ orderId: 4, triedSlot: { feeId: 9010 } as never });
  void cart.save();
  await vi.waitFor(() => expect(charged()).toEqual([8000, 9010]));
});

it('stops correcting the delivery fee if the back end ignores the correction', async () => {
  const { cart, fees, requests } = await openCart(9004, { isStubborn: true });
  await vi.waitFor(() => expect(cart.isSynced).toBe(true));
  fees.ofCheckout = () => ({ delivery: 9010 });
  requests.length = 0;
  void cart.save();
  await new Promise(resolve => setTimeout(resolve, 2500));
  expect([cart.isSynced, requests.length]).toEqual([true, 3]);
});
