import { inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Session } from '../app/account/session';
import { User } from '../app/account/user';
import { BranchChoice } from '../app/areas/branch-choice';
import { DeliveryMode } from '../app/areas/delivery-mode';
import { ShopperPlace } from '../app/areas/shopper-place';
import { ActiveLines } from '../app/cart/active-lines';
import { AgeCheck } from '../app/cart/age-check';
import { MAY_JOIN_EDIT } from '../app/cart/ordered-cart';
import type { NewLine, ServerLine } from '../app/cart/types';
import { Tree } from '../app/catalog/categories/tree';
import { MDesign } from '../app/frame/dialogs/m-design';
import { provideHook } from '../app/frame/hook';
import { OrderEdit } from '../app/orders/edit/order-edit';
import { SlotChange } from '../app/orders/edit/slot-change';
import type { Order } from '../app/orders/types';
import { OrderAttempt } from '../app/payments/order-attempt';
import { CartRequest, createCart, product } from './cart';

export const [RICE, APPLES, MILK, BREAD, EGGS] = [1, 2, 3, 4, 5];
export type Amounts = Record<number, number>;
export const linesOf = (amounts: Amounts) =>
  Object.entries(amounts).map(([id, quantity]) => ({
    id: 1,
    product: product(Number(id)),
    quantity,
    type: 1 as const,
  }));

interface HeldCart {
  amounts: Amounts;
  /** Id of the order that is being edited in this cart. */
  editOrderId?: number;
}

/** A back end with the shopper's carts and two orders: `order` with milk and bread, and `other` with eggs. */
export class BackEnd {
  readonly order: Order = {
    id: 4,
    branchId: 1,
    branchAreaId: 1,
    statusId: 1,
    lines: linesOf({ [MILK]: 2, [BREAD]: 1 }),
  };
  readonly other: Order = { ...this.order, id: 5, lines: linesOf({ [EGGS]: 6 }) };
  readonly carts = new Map<number, HeldCart>();
  private lastCartId = 10;
  /**
   * The statuses with which the next requests fail, by a part of their URL. -1 and -2 process the request, but then the
   * connection fails (-1) or no response ever arrives (-2).
   */
  readonly failing: Record<string, number[]> = {};

  async respond({ method = 'GET', url, data }: CartRequest): Promise<object> {
    const [, status] = Object.entries(this.failing).find(([part, all]) => url.includes(part) && all.length) ?? [];
    const failure = status?.shift();
    if (failure && failure > 0) throw { statusCode: failure };
    const answer = this.processRequest(method, url, data);
    if (failure === -2) return new Promise(() => undefined);
    if (failure) throw { statusCode: 0 };
    return answer;
  }

  private processRequest(method: string, url: string, data: CartRequest['data']): object {
    const [, orderId, step, cartId] = /orders\/(\d)(?:\/(reopen|cancelEdit)\/(\d+))?$/.exec(url) ?? [];
    if (step) {
      if (!this.carts.has(Number(cartId))) throw { statusCode: 404, response: { error: 'Cart not found' } };
      this.carts.get(Number(cartId))!.editOrderId = step === 'reopen' ? Number(orderId) : undefined;
    }
    const order = orderId === '5' ? this.other : this.order;
    if (!url.includes('/carts')) return structuredClone(url.endsWith('/orders') ? [order] : order);
    const id = method === 'POST' ? ++this.lastCartId : Number(/\d+$/.exec(url)?.[0] ?? [...this.carts.keys()].at(-1));
    if (method === 'POST') this.carts.set(id, { amounts: {} });
    const cart = this.carts.get(id);
    if (!cart)
      return method === 'GET' ? {} : Promise.reject({ statusCode: 404, response: { error: 'Cart not found' } });
    const merged = (data?.merge && this.carts.get(data.deleteCart!)?.amounts) || {};
    cart.amounts = { ...merged, ...cart.amounts };
    if (data?.deleteCart) this.carts.delete(data.deleteCart);
    for (const line of (data?.lines ?? []) as (ServerLine & { delete?: true })[]) {
      if (line.delete || !line.quantity) delete cart.amounts[line.retailerProductId!];
      else cart.amounts[line.retailerProductId!] = line.quantity;
    }
    const lines = linesOf(cart.amounts).map(line => ({ ...line, retailerProductId: line.product.id }));
    return structuredClone({ cart: { id, lines, editOrderId: cart.editOrderId } });
  }
}

/**
 * Opens the app on a shopper's device. Tests add the shopper's answers to the next dialogs to `answers`, and find the
 * texts of the alerts in `said`.
 */
export function openDevice(backEnd: BackEnd, answer = (request: CartRequest) => backEnd.respond(request)) {
  const said: string[] = [];
  const answers: unknown[] = [];
  const design = {
    dialog: async ({ inputs }: { inputs?: { edit?: () => Promise<unknown> } }) => {
      if (answers[0] === 'closed') throw answers.shift();
      if (inputs?.edit) return inputs.edit();
      const answer = answers.shift();
      return typeof answer === 'function' ? answer() : answer;
    },
    alert: async (text: string) => void said.push(text),
  };
  const useValues: [unknown, object][] = [
    [Session, { getUserLoginData: () => ({ uid: 3 }) }],
    [User, { settings: {}, getUserSettings: async () => ({}), reloadArea: async () => undefined }],
    [BranchChoice, { changeBranch: async () => false }],
    [DeliveryMode, {}],
    [ShopperPlace, { currentPlace: {}, restorePlace: async () => false }],
    [ActiveLines, { getActiveLines: (lines: NewLine[]) => lines }],
    [AgeCheck, { askForAge: vi.fn() }],
    [MDesign, design],
    [OrderAttempt, { settleOrShowPending: async () => true }],
    [SlotChange, { dropTriedSlot: async () => undefined }],
    [Tree, {}],
  ];
  const made = createCart({
    locals: { userId: 3 },
    config: { preventDialogsOnLoad: true },
    answer,
    providers: [
      ...useValues.map(([provide, useValue]) => ({ provide, useValue })),
      provideHook(MAY_JOIN_EDIT, (...asked) => inject(OrderEdit).joinOrEndEdit(...asked)),
    ],
  });
  const { cart } = made;
  const edit = TestBed.inject(OrderEdit);
  edit.followCartUpdates();
  const quantitiesHere = () =>
    Object.fromEntries(cart.getLines().map(({ product: { id }, quantity }) => [id, quantity]));
  const inStep = () => vi.waitFor(() => expect(cart.isSynced).toBe(true));
  /** Waits until the device and the back end have the same cart, and checks that. */
  const settled = async () => {
    await new Promise(resolve => setTimeout(resolve, 50));
    void cart.init();
    await inStep();
    const { amounts, editOrderId } = backEnd.carts.get(cart.serverCartId!) ?? {};
    expect(quantitiesHere()).toEqual(amounts ?? {});
    return { amounts: quantitiesHere(), editOrderId, said };
  };
  return { ...made, backEnd, edit, answers, said, inStep, settled };
}

/**
 * Opens the app on a shopper's device, with a new back end. The shopper's cart has the id 7, and contains rice by
 * default.
 */
export async function startWithCart({ amounts = { [RICE]: 10 }, editOrderId }: Partial<HeldCart> = {}) {
  const backEnd = new BackEnd();
  backEnd.carts.set(7, { amounts, editOrderId });
  localStorage.setItem('serverCartId', '7');
  const device = openDevice(backEnd);
  await device.inStep();
  return device;
}
