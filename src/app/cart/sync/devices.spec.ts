import { type CartRequest, product } from '../../../testing/cart';
import { Device, simulateDevices } from '../../../testing/device';
import { seededRandom } from '../../../testing/random';
import { lineKey } from '../line';
import type { RequestLine, ServerCartAnswer } from '../types';

const SECOND = 1000;
const HOUR = 3600 * SECOND;
const [DANA, NEIGHBOUR] = [3, 4];
/** The initial quantity of each product that all devices change. It is so high that it never drops to 0. */
const MANY = 50_000;
const SHARED = [1, 2, 3];

type Amounts = Record<number, number>;

/** The back end, with all carts. */
class Shop {
  readonly carts = new Map([
    [7, { owner: DANA, amounts: Object.fromEntries(SHARED.map(id => [id, MANY])) as Amounts }],
  ]);

  take({ method, url, data }: CartRequest, uid = 0): ServerCartAnswer {
    const own = [...this.carts].findLast(([, { owner }]) => uid && owner === uid)?.[0];
    const id = method === 'POST' ? 100 + this.carts.size : method ? Number(url.split('/').at(-1)) : own;
    if (!id) return {};
    if (method === 'POST') this.carts.set(id, { owner: uid, amounts: {} });
    const cart = this.carts.get(id);
    if (!cart) throw { statusCode: 404, response: { error: 'Cart not found' } };
    if (cart.owner && cart.owner !== uid) throw { statusCode: 403, response: { error: 'Unauthorized action' } };
    for (const line of data?.lines ?? []) {
      if ('delete' in line || !line.quantity) delete cart.amounts[idOf(line)];
      else cart.amounts[idOf(line)] = line.quantity;
    }
    const lines = Object.entries(cart.amounts).map(([key, quantity]) => {
      return { retailerProductId: Number(key), quantity, product: product(Number(key)) };
    });
    return { cart: { id, lines } };
  }
}

const idOf = (line: RequestLine): number => ('retailerProductId' in line ? Number(line.retailerProductId) : 0);
const keyOf = (id: number): string => lineKey(id);

/**
 * How many days to simulate. On each day, a shopper fills one cart from two or three devices with bad connections. The
 * days are the same in each run, so a new failure comes from a change of the code. `SEEDS=1000 npm run unit` runs more
 * days.
 */
const count = Number((globalThis as { process?: { env: Record<string, string> } }).process?.env['SEEDS'] ?? 40);

describe.each(Array.from({ length: count }, (_, at) => at + 1))('simulated day %i with several devices', seed => {
  // Vitest calls the returned function after each test.
  beforeEach(() => simulateDevices());

  it('every change on any device reaches the shopper’s cart exactly once', async () => {
    const random = seededRandom(seed);
    const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)];
    const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
    /** On every second day, the devices pause for hours, and each changes only its own products. */
    const isLong = seed % 2 === 0;
    const shop = new Shop();
    let isCalm = false;
    /** The products of each request that the back end has processed, but whose response hasn't reached the device. */
    const unheard: number[][] = [];

    const answer = async (request: CartRequest, device: Device): Promise<ServerCartAnswer> => {
      const { uid } = device;
      if (!isCalm) await pause(random() * 1500);
      if (device.isOffline) throw { statusCode: 0 };
      const luck = isCalm ? 1 : random();
      if (luck < 0.1) throw { statusCode: pick([0, 503]) };
      const answered = shop.take(request, uid);
      const taken = (request.data?.lines ?? []).map(idOf);
      unheard.push(taken);
      if (luck < 0.2) throw { statusCode: 0 };
      // If the app is closed during this pause, the response doesn't reach it.
      if (!isCalm) await pause(random() * 1500);
      unheard.splice(unheard.indexOf(taken), 1);
      return answered;
    };
    const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

    const devices = Array.from({ length: pick([2, 3]) }, () => new Device(answer));
    const wanted: Amounts = Object.fromEntries(SHARED.map(id => [id, MANY]));
    const change = (id: number, by: number) => (wanted[id] = (wanted[id] ?? 0) + by);
    for (const device of devices) {
      device.uid = DANA;
      device.storage.setItem('serverCartId', '7');
    }

    const press = (device: Device) =>
      device.runInApp(cart => {
        const own = [1, 2].map(at => 10 * (devices.indexOf(device) + 1) + at);
        const id = pick(isLong ? own : [...SHARED, ...own]);
        // Each device has its own step, so that the app can't mistake another device's change for its own.
        const step = SHARED.includes(id) ? 20 ** devices.indexOf(device) : 1;
        const { [keyOf(id)]: line } = cart.lines;
        const set = (quantity: number) => cart.quantityChanged(Object.assign(line, { quantity }));
        const acts = {
          more: () => (change(id, step), set(line.quantity + step)),
          less: () => (change(id, -step), set(line.quantity - step)),
          type: () => {
            cart.previewQuantity(line, true);
            set((wanted[id] = 1 + Math.floor(random() * 9)));
          },
          remove: () => {
            change(id, -line.quantity);
            cart.removeLine(line, true);
          },
        };
        // If two devices reduce a line, only the greater reduction counts, so only one device reduces shared lines.
        const some = device === devices[0] ? (['more', 'less'] as const) : (['more'] as const);
        // A shopper types a quantity only after seeing the current one.
        const all = cart.isRead ? (['more', 'less', 'type', 'remove'] as const) : (['more', 'less', 'remove'] as const);
        if (line) return acts[pick(SHARED.includes(id) ? some : all)]();
        void cart.addLine({ product: product(id), quantity: step });
        change(id, step);
      });

    /** Somebody else uses the device for a while, or the login expires. Unsent changes still belong to Dana. */
    const lend = async (device: Device) => {
      if (device.isOpen) device.close();
      device.uid = pick([NEIGHBOUR, undefined]);
      device.storage.removeItem('serverCartId');
      device.open();
      await pass(5 * SECOND);
      if (device.uid) {
        device.close();
        device.uid = DANA;
        device.open();
      } else device.logIn(DANA);
    };

    for (let turn = 0; turn < 20; turn++) {
      const device = pick(devices);
      if (!device.isOpen) device.open();
      else device.changeVisibility();
      if (random() < 0.7) await pass(random() * 4 * SECOND);
      for (let presses = pick([1, 2, 5]); presses; presses--) {
        press(device);
        await pass(random() * 700);
      }
      const end = random();
      if (end < 0.3) device.close();
      else if (end < 0.6) device.changeVisibility(true);
      else if (end < 0.7) await lend(device);
      else if (device.isOpen) device.changeConnection(!device.isOffline);
      // The shopper takes some seconds to get to the next device, or many hours.
      await pass((12 + random() * 20) * SECOND);
      if (isLong && random() < 0.3) vi.setSystemTime(Date.now() + pick([2, 10, 200]) * HOUR);
    }

    isCalm = true;
    for (const device of [...devices, ...devices]) {
      if (!device.isOpen) device.open();
      device.changeConnection();
      device.changeVisibility();
      await pass(150 * SECOND);
    }
    const { amounts } = shop.carts.get(7)!;
    const held = devices.map(device =>
      device.runInApp(cart => cart.getLines().map(each => [each.product.id, each.quantity])),
    );
    for (const lines of held) expect(Object.fromEntries(lines)).toEqual(amounts);
    expect([...shop.carts.values()].filter(({ owner }) => owner !== DANA)).toEqual([]);
    // A change without a response may count twice if another device changes the same product, so any result is fine.
    for (const id of unheard.flat()) if (SHARED.includes(id)) wanted[id] = amounts[id];
    expect(amounts).toEqual(Object.fromEntries(Object.entries(wanted).filter(([, amount]) => amount)));
  });
});
