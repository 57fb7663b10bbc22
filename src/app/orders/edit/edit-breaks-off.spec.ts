import { TestBed } from '@angular/core/testing';
import { CartRequest, product } from '../../../testing/cart';
import { APPLES, BREAD, BackEnd, MILK, RICE, linesOf, openDevice } from '../../../testing/order-edit';
import { trackPage } from '../../../testing/page';
import { seededRandom } from '../../../testing/random';
import { findOrderOfCart } from '../../cart/setup';
import { wait } from '../../frame/wait';
import './edit-entry';
import { changeNote } from './edit-note';

/**
 * With these seeds, shoppers take long to answer dialogs, and another device takes long to put the order into the cart.
 */
const slowSeeds = [1829295, 2106461, 2993393, 3056737, 3959509, 6271851, 6533181];

/** Each seed gives a random sequence of actions, delays and lost requests. Odd seeds include another device. */
const seeds = [
  ...Array.from({ length: 23 }, (_, at) => at * 7919 + 1),
  ...[5201, 5214, 100052, 100175, 100213, 100491, 100569, 100769, 101173, 182138, 200467, 419708, 2312349],
  ...slowSeeds,
];

/** Lets time pass. Loading code takes no time here, so that a seed always gives the same sequence. */
async function pass(ms: number): Promise<void> {
  await vi.dynamicImportSettled();
  let isOver = false;
  setTimeout(() => (isOver = true), ms);
  while (!isOver) {
    await vi.advanceTimersToNextTimerAsync();
    await vi.dynamicImportSettled();
  }
}

it.each(seeds)('after interrupted edits of an order, none of its products stay in the cart (seed %i)', async seed => {
  vi.useFakeTimers();
  const random = seededRandom(seed);
  const pick = <T>(list: T[]): T => list[Math.floor(random() * list.length)];
  const isAlone = seed % 2 === 0;
  const isSlow = slowSeeds.includes(seed);
  const backEnd = new BackEnd();
  backEnd.carts.set(7, { amounts: { [RICE]: 10 } });
  localStorage.setItem('serverCartId', '7');
  /** A log of what has happened, which is printed if the test fails. */
  const steps: string[] = [];
  let [page, isCalm] = [0, false];
  let device!: ReturnType<typeof openDevice>;
  const close = trackPage();
  const open = () => {
    close();
    const own = ++page;
    const gone = new Promise<never>(() => undefined);
    const carry = async (request: CartRequest) => {
      const sent = structuredClone(request);
      const tell = (what: string) => steps.push(`${sent.method ?? 'GET'} ${sent.url} ${what}`);
      const luck = isCalm ? 1 : random();
      if (!isCalm) await wait(random() * 1500);
      if (luck < 0.08) {
        tell('is lost');
        throw { statusCode: 0 };
      }
      const answered = await backEnd.respond(sent);
      tell(`${luck < 0.16 ? 'isn’t answered, and' : ''} leaves ${JSON.stringify([...backEnd.carts])}`);
      if (luck < 0.16) throw { statusCode: 0 };
      if (!isCalm) await wait(random() * 1000);
      return answered;
    };
    const answer = (request: CartRequest) => (own === page ? carry(request).finally(() => own === page || gone) : gone);
    device = openDevice(backEnd, answer);
    device.findOrder.mockImplementation(id => TestBed.runInInjectionContext(() => findOrderOfCart(id)));
    const think = () => wait(isCalm ? 0 : random() * 5000).then(() => random() < 0.5);
    device.answers.push(...Array.from({ length: 99 }, () => (isSlow ? think : random() < 0.5)));
  };
  const save = (id: number) => {
    Object.assign(backEnd.order, { cartId: id, lines: linesOf(backEnd.carts.get(id)!.amounts) });
    backEnd.carts.delete(id);
  };
  const here: Record<string, () => unknown> = {
    edit: () => device.edit.beginEdit(4),
    'give up': () => device.edit.endEdit('givenUp'),
    save: async () => {
      const { cart, edit } = device;
      const { serverCartId: id } = cart;
      if (!edit.order || !cart.isSynced || backEnd.carts.get(id!)?.editOrderId !== 4) return;
      changeNote({ isEndedHere: true });
      save(id!);
      await wait(500);
      await edit.endEdit('saved');
    },
    add: () => device.cart.addLine({ product: product(APPLES), quantity: 1 }),
    reload: open,
    wait: () => undefined,
  };
  const elsewhere: Record<string, () => unknown> = {
    'edit elsewhere': async () => {
      const all = [...backEnd.carts.values()];
      const cart = all.at(-1);
      // Edits that begin on two devices within the same seconds aren't covered here.
      if (!cart || device.edit.isOn || all.some(({ editOrderId }) => editOrderId)) return;
      cart.editOrderId = 4;
      if (isSlow) await wait(random() * 6000);
      if (cart.editOrderId !== 4) return;
      cart.amounts = Object.fromEntries(backEnd.order.lines!.map(({ product, quantity }) => [product!.id, quantity!]));
    },
    'give up elsewhere': () => {
      for (const cart of backEnd.carts.values()) {
        if (cart.editOrderId) Object.assign(cart, { editOrderId: undefined, amounts: {} });
      }
    },
    'save elsewhere': () => {
      for (const [id, { amounts, editOrderId }] of backEnd.carts) {
        // An order without products can't be sent.
        if (editOrderId && Object.keys(amounts).length) save(id);
      }
    },
  };
  const acts = Object.entries(isAlone ? here : { ...here, ...elsewhere });
  open();
  for (let count = 0; count < 30; count++) {
    const [name, act] = pick(acts);
    steps.push(name);
    void Promise.resolve()
      .then(act)
      .catch(() => undefined);
    await pass(random() * 4000);
  }
  isCalm = true;
  steps.push('all rest');
  for (let round = 0; round < 6; round++) {
    void device.cart.init().catch(() => undefined);
    await pass(200_000);
    if (round > 1 && device.edit.isOn) void device.edit.endEdit('givenUp').catch(() => undefined);
  }
  const { cart, edit } = device;
  const amounts = Object.fromEntries(cart.getLines().map(({ product: { id }, quantity }) => [id, quantity]));
  const result = {
    isOn: edit.isOn,
    milk: amounts[MILK],
    bread: amounts[BREAD],
    rice: isAlone ? amounts[RICE] : 10,
  };
  const good = { isOn: false, milk: undefined, bread: undefined, rice: 10 };
  expect(result, steps.join('\n')).toEqual(good);
  vi.restoreAllMocks();
  vi.useRealTimers();
});
