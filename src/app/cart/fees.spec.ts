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

/** A cart with milk, for which the server has that fee. It makes of an area's delivery the product of that area. */
async function openCart(
  fee: number | undefined,
  { area = TEL_AVIV, ...config }: { area?: Partial<typeof TEL_AVIV> } & Record<string, unknown> = {},
) {
  localStorage.setItem('serverCartId', '7');
  const server = { lines: [{ retailerProductId: 1, quantity: 1, type: 1 }] as ServerLine[], editOrderId: 0 };
  const lineOf = (id: number, type: ServerLine['type'] = DELIVERY) => ({ retailerProductId: id, quantity: 1, type });
  if (fee) server.lines.push(lineOf(fee));
  const made = createCart({
    config: {
      retailer: { settings: { includeDeliveryFeeInCart: true }, serviceFeeProduct: { id: 8000 } },
      branch: { id: 1, areas },
      getBranchArea: () => area,
      ...config,
    },
    answer: async ({ data }) => {
      for (const line of data?.lines ?? []) {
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
  ['the area’s own stays', 9001, {}, [9001]],
  ['another area’s makes way', 9004, {}, [9001]],
  ['one that is missing comes', undefined, {}, [9001]],
  ['none is left for a pickup', 9004, { area: PICKUP }, []],
  ['a branch that is only looked at changes nothing', 9004, { isVisiting: true }, [9004]],
  ['carts that don’t show it keep what they have', 9004, { retailer: { settings: {} } }, [9004]],
])('whatever fee another device has put in: %s', async (_, fee, options, expected) => {
  const { cart, charged } = await openCart(fee, options);
  await vi.waitFor(() => expect([charged(), cart.isRead, cart.isInStep]).toEqual([expected, true, true]));
});

it('the open checkout charges its slot, and the area’s fee is back after it', async () => {
  const { cart, charged, fees } = await openCart(9001);
  fees.ofCheckout = () => ({ delivery: 9010 });
  await cart.init();
  await vi.waitFor(() => expect(charged()).toEqual([8000, 9010]));
  fees.ofCheckout = undefined;
  fees.putRight();
  await vi.waitFor(() => expect(charged()).toEqual([8000, 9001]));
});

it('an order in edit pays its own fee, or that of the slot to which it moves', async () => {
  const { cart, charged, server } = await openCart(9001);
  await vi.waitFor(() => expect(cart.isInStep).toBe(true));
  server.editOrderId = 4;
  const fee = { id: 1, type: DELIVERY, product: product(9004) };
  TestBed.inject(OrderEdit).order = { id: 4, lines: [fee] } as Order;
  cart.beginEdit(4);
  await cart.init();
  await vi.waitFor(() => expect(charged()).toEqual([9004]));
  changeNote({ orderId: 4, triedSlot: { feeId: 9010 } as never });
  await cart.init();
  await vi.waitFor(() => expect(charged()).toEqual([8000, 9010]));
});

it('a back end that charges another fee for the area isn’t asked again and again', async () => {
  const { cart, requests } = await openCart(9004, {
    branch: { id: 1, areas: [{ ...TEL_AVIV, deliveryProduct_Id: 9005 }] },
  });
  await new Promise(resolve => setTimeout(resolve, 2500));
  expect([cart.isInStep, requests.length]).toEqual([true, 3]);
});
