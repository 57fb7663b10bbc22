import { inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CartRequest, createCart, product } from '../../../testing/cart';
import { randomFrom } from '../../../testing/random';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { BranchChoice } from '../../areas/branch-choice';
import { ActiveLines } from '../../cart/active-lines';
import { AgeCheck } from '../../cart/age-check';
import { MAY_JOIN_EDIT } from '../../cart/ordered-cart';
import type { NewLine, ServerLine } from '../../cart/types';
import { Tree } from '../../catalog/categories/tree';
import { MDesign } from '../../frame/dialogs/m-design';
import { fill } from '../../frame/hook';
import { wait } from '../../frame/wait';
import { OrderAttempt } from '../../payments/order-attempt';
import type { Order } from '../types';
import { OrderEdit } from './order-edit';
import './order-editing';
import { SlotChange } from './slot-change';

const [RICE, APPLES, MILK, BREAD] = [1, 2, 3, 4];
type Amounts = Record<number, number>;
const linesOf = (amounts: Amounts) =>
  Object.entries(amounts).map(([id, quantity]) => ({
    id: 1,
    product: product(Number(id)),
    quantity,
    type: 1 as const,
  }));

/** A back end with the shopper's carts and one order, of milk and bread. */
class BackEnd {
  readonly order: Order = {
    id: 4,
    branchId: 1,
    branchAreaId: 1,
    statusId: 1,
    lines: linesOf({ [MILK]: 2, [BREAD]: 1 }),
  };
  readonly carts = new Map<number, { amounts: Amounts; editOrderId?: number }>();
  /** Statuses with which it fails to answer, by a part of the address; -1 loses the answer, -2 lets the app wait for it. */
  readonly failing: Record<string, number[]> = {};

  async answer({ method = 'GET', url, data }: CartRequest): Promise<object> {
    const [, status] = Object.entries(this.failing).find(([part, all]) => url.includes(part) && all.length) ?? [];
    const failure = status?.shift();
    if (failure && failure > 0) throw { statusCode: failure };
    const answer = this.take(method, url, data);
    if (failure === -2) return new Promise(() => undefined);
    if (failure) throw { statusCode: 0 };
    return answer;
  }

  private take(method: string, url: string, data: CartRequest['data']): object {
    const [, step, cartId] = /orders\/4(?:\/(reopen|cancelEdit)\/(\d+))?$/.exec(url) ?? [];
    if (step) {
      if (!this.carts.has(Number(cartId))) throw { statusCode: 404, response: { error: 'Cart not found' } };
      this.carts.get(Number(cartId))!.editOrderId = step === 'reopen' ? 4 : undefined;
    }
    if (!url.includes('/carts')) return structuredClone(this.order);
    const id =
      method === 'POST' ? 10 + this.carts.size : Number(/\d+$/.exec(url)?.[0] ?? [...this.carts.keys()].at(-1));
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

/** A shopper's device, with cart 7 unless said otherwise. */
async function start({ amounts = { [RICE]: 10 } as Amounts, editOrderId = undefined as number | undefined } = {}) {
  const backEnd = new BackEnd();
  backEnd.carts.set(7, { amounts, editOrderId });
  localStorage.setItem('serverCartId', '7');
  const device = openDevice(backEnd);
  await device.inStep();
  return device;
}

function openDevice(backEnd: BackEnd, answer = (request: CartRequest) => backEnd.answer(request)) {
  const said: string[] = [];
  const answers: unknown[] = [];
  const design = {
    dialog: async ({ inputs }: { inputs?: { edit?: () => Promise<unknown> } }) => {
      if (answers[0] === 'closed') throw answers.shift();
      return inputs?.edit?.() ?? answers.shift();
    },
    alert: async (text: string) => void said.push(text),
  };
  const useValues: [unknown, object][] = [
    [Session, { getUserLoginData: () => ({ uid: 3 }) }],
    [User, { getUserSettings: async () => ({}) }],
    [BranchChoice, { changeBranch: async () => false }],
    [ActiveLines, { getActiveLines: (lines: NewLine[]) => lines }],
    [AgeCheck, {}],
    [MDesign, design],
    [OrderAttempt, { isFree: async () => true }],
    [SlotChange, { giveUp: async () => undefined }],
    [Tree, {}],
  ];
  const made = createCart({
    locals: { userId: 3 },
    config: { preventDialogsOnLoad: true },
    answer,
    providers: [
      ...useValues.map(([provide, useValue]) => ({ provide, useValue })),
      fill(MAY_JOIN_EDIT, orderId => inject(OrderEdit).mayJoin(orderId)),
    ],
  });
  const { cart } = made;
  const edit = TestBed.inject(OrderEdit);
  edit.watch();
  const here = () => Object.fromEntries(cart.getLines().map(({ product: { id }, quantity }) => [id, quantity]));
  const inStep = () => vi.waitFor(() => expect(cart.isInStep).toBe(true), { timeout: 10_000 });
  /** What the shopper has in the cart, here and at the back end, and which order that is. */
  const settled = async () => {
    await new Promise(resolve => setTimeout(resolve, 50));
    void cart.init();
    await inStep();
    const { amounts, editOrderId } = backEnd.carts.get(cart.serverCartId!) ?? {};
    expect(here()).toEqual(amounts ?? {});
    return { amounts: here(), editOrderId, said };
  };
  return { ...made, backEnd, edit, answers, said, inStep, settled };
}

/** Another device has emptied the cart that both share, and put the order into it. */
const editElsewhere = ({ backEnd }: { backEnd: BackEnd }) =>
  backEnd.carts.set(7, { amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });

beforeEach(() => localStorage.clear());

it.each<[name: string, screen: string, answer: boolean | undefined, amounts: Amounts, editOrderId?: number]>([
  ['stays apart when the shopper says so', 'app.home', false, { [RICE]: 10, [APPLES]: 1 }],
  [
    'is ordered without a question by who is in the checkout',
    'app.cart.checkout',
    undefined,
    { [RICE]: 10, [APPLES]: 1 },
  ],
  ['stays apart when the shopper says so at the second time', 'app.home', false, { [RICE]: 10, [APPLES]: 1 }],
  ['goes into the order when the shopper says so', 'app.home', true, { [MILK]: 2, [BREAD]: 1, [APPLES]: 1 }, 4],
])('what is added while another device edits an order %s', async (name, screen, answer, amounts, editOrderId) => {
  const device = await start();
  Object.assign(device.state, { includes: (name: string) => screen.startsWith(name), is: () => false });
  if (name.endsWith('second time')) device.answers.push('closed');
  device.answers.push(answer);
  editElsewhere(device);
  await device.cart.addLine({ product: product(APPLES), quantity: 1 });
  expect(await device.settled()).toEqual({ amounts, editOrderId, said: [] });
  expect(device.edit.order?.id).toBe(editOrderId);
});

it('whoever has no cart leaves that of another device’s edit alone', async () => {
  const device = await start();
  const { backEnd, cart } = device;
  // The shopper’s own has just been ordered.
  backEnd.carts.delete(7);
  backEnd.carts.set(8, { amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  void cart.clear(true);
  expect(await device.settled()).toEqual({ amounts: {}, said: [] });
  await cart.addLine({ product: product(APPLES), quantity: 1 });
  expect(await device.settled()).toEqual({ amounts: { [APPLES]: 1 }, said: [] });
  expect(backEnd.carts.get(8)).toEqual({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
});

it.each<[name: string, end: (device: ReturnType<typeof openDevice>) => Promise<unknown>, amounts: Amounts]>([
  ['is given up', ({ edit }) => edit.end('givenUp'), { [RICE]: 10 }],
  [
    'is saved, though more is in the cart by now',
    ({ backEnd, cart, edit }) => {
      const { serverCartId: cartId } = cart;
      backEnd.carts.delete(cartId!);
      const quantities = { [`${MILK}0`]: 2, [`${BREAD}0`]: 1 };
      cart.plusQuantity(cart.lines[`${MILK}0`]);
      return edit.endLate({ cartId, quantities } as Parameters<OrderEdit['endLate']>[0]);
    },
    { [RICE]: 10, [MILK]: 1 },
  ],
  [
    'comes too late, which the back end doesn’t hear',
    ({ backEnd, edit }) => {
      backEnd.failing['cancelEdit'] = [500];
      return edit.end('tooLate');
    },
    { [RICE]: 10 },
  ],
])('the shopper goes on with the cart from before when the edit %s', async (_name, end, amounts) => {
  const device = await start();
  await device.edit.open(4);
  expect(await device.settled()).toEqual({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4, said: [] });
  await end(device);
  expect(await device.settled()).toEqual({ amounts, said: [] });
  expect(device.edit.state).toBe('none');
});

it('nor does the order’s cart take the place of one that was ordered meanwhile', async () => {
  const device = await start();
  await device.edit.open(4);
  await device.settled();
  device.backEnd.carts.delete(7);
  device.findOrder.mockResolvedValue({ orderId: 5, quantities: { [`${RICE}0`]: 10 } });
  await device.edit.end('givenUp');
  expect(await device.settled()).toEqual({ amounts: {}, said: [] });
  expect([...device.backEnd.carts.values()].flatMap(({ amounts }) => Object.keys(amounts))).toEqual([]);
});

it('an edit stays on when the back end can’t be told that it is given up', async () => {
  const device = await start();
  await device.edit.open(4);
  device.backEnd.failing['cancelEdit'] = [409];
  await expect(device.edit.end('givenUp')).rejects.toBeDefined();
  expect(await device.settled()).toMatchObject({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  expect(device.edit.order?.id).toBe(4);
});

it.each<[name: string, failing: Record<string, number[]>, amounts: Amounts, editOrderId?: number]>([
  ['is refused', { reopen: [409] }, { [RICE]: 10 }],
  ['is never answered', { reopen: [-1] }, { [RICE]: 10 }],
  ['can’t be read', { 'users/:uid/orders/4': [0, 500] }, { [RICE]: 10 }],
  // It is on then, though nobody heard of it.
  ['is neither answered nor ended', { reopen: [-1], cancelEdit: [500] }, { [MILK]: 2, [BREAD]: 1 }, 4],
])('an order that is to be edited and %s', async (_name, failing, amounts, editOrderId) => {
  const device = await start();
  Object.assign(device.backEnd.failing, failing);
  await expect(device.edit.offer(device.backEnd.order)).rejects.toBeDefined();
  await vi.waitFor(async () => expect(await device.settled()).toEqual({ amounts, editOrderId, said: [] }));
  expect(device.edit.order?.id).toBe(editOrderId);
});

it.each<[name: string, left: Amounts, amounts: Amounts]>([
  ['has emptied the cart', {}, {}],
  ['has lost the connection after that', { [MILK]: 3, [BREAD]: 1 }, { [MILK]: 1 }],
])(
  'an edit that ends elsewhere leaves nothing of the order in the cart, when who ended it %s',
  async (_name, left, amounts) => {
    const device = await start({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
    await vi.waitFor(() => expect(device.edit.order?.id).toBe(4));
    device.backEnd.carts.set(7, { amounts: left });
    void device.cart.init();
    await vi.waitFor(() => expect(device.edit.state).toBe('none'));
    const said = [expect.stringContaining('finished editing your order on a different device')];
    expect(await device.settled()).toEqual({ amounts, said });
  },
);

it('an order is edited and left on a device that is full', async () => {
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  localStorage['serverCartId'] = '7';
  const backEnd = new BackEnd();
  backEnd.carts.set(7, { amounts: { [RICE]: 10 } });
  const device = openDevice(backEnd);
  await device.inStep();
  await device.edit.open(4);
  expect(await device.settled()).toEqual({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4, said: [] });
  await device.edit.end('givenUp');
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10 }, said: [] });
  full.mockRestore();
});

it('an order on its way into the cart gets there after a reload', async () => {
  const first = await start({ amounts: {} });
  first.backEnd.failing['reopen'] = [-2];
  void first.edit.open(4);
  await vi.waitFor(() => expect(first.backEnd.carts.get(7)!.editOrderId).toBe(4));
  const { backEnd } = first;
  TestBed.resetTestingModule();
  const device = openDevice(backEnd);
  await vi.waitFor(async () =>
    expect(await device.settled()).toEqual({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4, said: [] }),
  );
});

it.each([
  ['is packed already', ({ order }: BackEnd) => (order.statusId = 6), ['Your order can no longer be changed']],
  ['is gone', ({ failing }: BackEnd) => (failing['users/:uid/orders/4'] = [404]), []],
])('an order that was in edit before a reload and %s isn’t ordered a second time', async (_name, change, said) => {
  const backEnd = new BackEnd();
  backEnd.carts.set(7, { amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  localStorage.setItem('serverCartId', '7');
  change(backEnd);
  const device = openDevice(backEnd);
  await vi.waitFor(async () => expect(await device.settled()).toEqual({ amounts: {}, said }));
  expect(device.edit.state).toBe('none');
});

it('the cart isn’t touched as long as nobody knows whether it has become an order', async () => {
  const device = await start();
  Object.assign(TestBed.inject(OrderAttempt), { isFree: async () => false });
  await expect(device.edit.open(4)).rejects.toBeUndefined();
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10 }, said: [] });
});

/** Device and network do what they like, and so does another device in every other run. */
const seeds = Array.from({ length: 30 }, (_, at) => at * 7919 + 1);

it.each(seeds)('what an order has is never ordered again, and the shopper’s own stays: seed %i', async seed => {
  vi.useFakeTimers();
  const random = randomFrom(seed);
  const pick = <T>(list: T[]): T => list[Math.floor(random() * list.length)];
  const isAlone = seed % 2 === 0;
  const backEnd = new BackEnd();
  backEnd.carts.set(7, { amounts: { [RICE]: 10 } });
  localStorage.setItem('serverCartId', '7');
  const ordered = new Map<number, object>();
  const log: string[] = [];
  let [page, isCalm] = [0, false];
  let device!: ReturnType<typeof openDevice>;
  const listening = vi.spyOn(globalThis, 'addEventListener');
  const open = () => {
    dispatchEvent(new Event('pagehide'));
    vi.clearAllTimers();
    for (const [name, listener] of listening.mock.calls) removeEventListener(name, listener as EventListener);
    listening.mockClear();
    TestBed.resetTestingModule();
    const own = ++page;
    const gone = new Promise<never>(() => undefined);
    const carry = async (request: CartRequest) => {
      const sent = structuredClone(request);
      const name = `${request.method ?? 'GET'} ${request.url.replace('/v2/retailers/:rid/', '')} ${JSON.stringify((request.data?.lines as { retailerProductId: number }[] | undefined)?.map(l => l.retailerProductId))}`;
      if (isCalm) {
        log.push(name);
        return backEnd.answer(sent);
      }
      await wait(random() * 1500);
      const luck = random();
      if (luck < 0.08) {
        log.push(`${name} lost`);
        throw { statusCode: 0 };
      }
      const answer = await backEnd.answer(sent).catch(e => {
        log.push(`${name} ${JSON.stringify(e)}`);
        throw e;
      });
      log.push(`${name}${luck < 0.16 ? ' unanswered' : ''}`);
      if (luck < 0.16) throw { statusCode: 0 };
      await wait(random() * 1000);
      return answer;
    };
    const answer = (request: CartRequest) => (own === page ? carry(request).finally(() => own === page || gone) : gone);
    device = openDevice(backEnd, answer);
    device.findOrder.mockImplementation(async id => ordered.get(id));
    device.answers.push(...Array.from({ length: 99 }, () => random() < 0.5));
  };
  const save = (id: number) => {
    const { amounts } = backEnd.carts.get(id)!;
    backEnd.order.lines = linesOf(amounts);
    backEnd.carts.delete(id);
    ordered.set(id, {
      orderId: 4,
      quantities: Object.fromEntries(Object.entries(amounts).map(([key, amount]) => [`${key}0`, amount])),
    });
  };
  const here: Record<string, () => unknown> = {
    edit: () => device.edit.open(4),
    'give up': () => device.edit.end('givenUp'),
    save: async () => {
      const { cart, edit } = device;
      const { serverCartId: id } = cart;
      if (!edit.order || !cart.isInStep || backEnd.carts.get(id!)?.editOrderId !== 4) return;
      edit.noteEnding();
      save(id!);
      await wait(500);
      await edit.end('saved');
    },
    add: () => device.cart.addLine({ product: product(APPLES), quantity: 1 }),
    reload: open,
    wait: () => undefined,
  };
  const elsewhere: Record<string, () => unknown> = {
    'edit elsewhere': () => {
      const all = [...backEnd.carts.values()];
      const cart = all.at(-1);
      if (!cart || all.some(({ editOrderId }) => editOrderId)) return;
      cart.editOrderId = 4;
      cart.amounts = Object.fromEntries(backEnd.order.lines!.map(({ product, quantity }) => [product!.id, quantity!]));
    },
    'give up elsewhere': () => {
      for (const cart of backEnd.carts.values()) {
        if (cart.editOrderId) Object.assign(cart, { editOrderId: undefined, amounts: {} });
      }
    },
    'save elsewhere': () => {
      for (const [id, { editOrderId }] of backEnd.carts) if (editOrderId) save(id);
    },
  };
  const steps = Object.entries(isAlone ? here : { ...here, ...elsewhere });
  open();
  for (let count = 0; count < 30; count++) {
    const [name, act] = pick(steps);
    log.push(`--- ${name}`);
    void Promise.resolve()
      .then(act)
      .catch(() => undefined);
    await vi.advanceTimersByTimeAsync(random() * 4000);
    await vi.dynamicImportSettled();
  }
  isCalm = true;
  log.push('--- rest');
  for (let round = 0; round < 6; round++) {
    void device.cart.init().catch(() => undefined);
    await vi.advanceTimersByTimeAsync(200_000);
    await vi.dynamicImportSettled();
    if (round > 1 && device.edit.state === 'on') void device.edit.end('givenUp').catch(() => undefined);
  }
  const { cart, edit } = device;
  const amounts = Object.fromEntries(cart.getLines().map(({ product: { id }, quantity }) => [id, quantity]));
  const result = { state: edit.state, milk: amounts[MILK], bread: amounts[BREAD], rice: isAlone ? amounts[RICE] : 10 };
  const good = { state: 'none', milk: undefined, bread: undefined, rice: 10 };
  if (JSON.stringify(result) !== JSON.stringify(good)) {
    console.log(
      `SEED ${seed} ${JSON.stringify(result)} carts ${JSON.stringify([...backEnd.carts])}\n  ${log.join('\n  ')}`,
    );
  }
  expect(result).toEqual(good);
  listening.mockRestore();
  vi.useRealTimers();
});
