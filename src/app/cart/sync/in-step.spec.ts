import { CartRequest, createCart, product } from '../../../testing/cart';
import { trackPage } from '../../../testing/page';
import { seededRandom } from '../../../testing/random';
import { keyByLine, lineKey } from '../line';
import type { CartLine, NewLine, ServerCartAnswer, ServerLine } from '../types';

const MOST = 30;
const lines = (all: Iterable<[string, { quantity: number }]>) =>
  [...all].map(([key, { quantity }]) => [key, quantity]).sort();

/** A product that makes each request that contains it fail. */
const POISON = 6;

/** A back end with one cart. It refuses quantities above `most`. */
class Carts {
  most = MOST;
  /** The status of responses to requests with `POISON`. These responses don't name the line. */
  poisonStatus = 500;
  id = 0;
  lines = new Map<string, ServerLine>();

  take({ url, method, data }: CartRequest): ServerCartAnswer {
    if (method === 'POST') {
      this.id++;
      this.lines.clear();
    } else if (!url.endsWith(`/${this.id}`)) {
      throw { statusCode: 404, response: { error: 'Cart not found' } };
    }
    const lines = (data?.lines ?? []) as (ServerLine & { delete?: true })[];
    if (lines.some(line => line.retailerProductId === POISON)) throw { statusCode: this.poisonStatus, response: {} };
    const errors = lines.flatMap(({ quantity }, at) =>
      quantity > this.most ? [{ param: `lines[${at}].quantity` }] : [],
    );
    if (errors.length) throw { statusCode: 400, response: { errors } };
    for (const line of lines) {
      const key = lineKey(line.text ?? line.retailerProductId, line.isCase, line.isPseudo);
      if (line.delete || !line.quantity) this.lines.delete(key);
      else this.lines.set(key, { ...line, product: line.isPseudo ? undefined : product(line.retailerProductId!) });
    }
    return JSON.parse(JSON.stringify({ cart: { id: this.id, lines: [...this.lines.values()] } }));
  }
}

const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

let close: () => void;
beforeEach(() => (close = trackPage()));
afterEach(() => close());

/**
 * For each seed, the test makes many random changes while requests are slow, fail, arrive late or get no response, and
 * the app is restarted. With every second seed, the back end also limits quantities and loses carts, and another device
 * changes the cart. The seeds are the same in each run, so a new failure comes from a change of the code.
 */
const seeds = Array.from({ length: 40 }, (_, i) => i * 7919 + 1);

it.each(seeds)('after random changes and failures, device and back end agree on the cart (seed %i)', async seed => {
  vi.useFakeTimers();
  localStorage.clear();
  const random = seededRandom(seed);
  const pick = <T>(list: T[]): T => list[Math.floor(random() * list.length)];
  const carts = new Carts();
  const isAlone = seed % 2 === 0;
  if (isAlone) carts.most = Infinity;
  let isCalm = false;
  let isDown = false;
  carts.poisonStatus = pick([500, 502, 400, 403]);
  /** Requests that have yet to reach the back end, including those of closed pages. */
  const onTheirWay = new Set<CartRequest>();
  const takeLate = (request: CartRequest) => {
    onTheirWay.add(request);
    // A late request to create a cart is ignored, because no device would know that cart.
    const arrive = () => onTheirWay.delete(request) && request.method !== 'POST' && carts.take(request);
    wait(random() * 4000)
      .then(arrive)
      .catch(() => undefined);
  };

  const answer = async (request: CartRequest) => {
    const sent = JSON.parse(JSON.stringify(request)) as CartRequest;
    if (isCalm) return carts.take(sent);
    onTheirWay.add(sent);
    await wait(random() * 1500);
    onTheirWay.delete(sent);
    if (isDown) throw { statusCode: 500, response: {} };
    const luck = random();
    if (luck < 0.05 && !isAlone) carts.id++;
    if (luck < 0.07 && luck > 0.05) throw { statusCode: 500, response: {} };
    if (luck < 0.1) throw { statusCode: 503 };
    if (luck < 0.25) {
      if (luck > 0.2) takeLate(sent);
      throw { statusCode: 0 };
    }
    const answered = carts.take(sent);
    if (luck < 0.35) throw { statusCode: 0 };
    await wait(random() * 1500);
    return answered;
  };

  let cart!: ReturnType<typeof createCart>['cart'];
  let page = 0;
  /** Closes the app, whatever it is doing, and starts it again. */
  const reload = () => {
    close();
    const own = ++page;
    const gone = new Promise<never>(() => undefined);
    const ofPage = <T>(work: Promise<T>) => work.finally(() => own === page || gone);
    ({ cart } = createCart({ answer: request => (own === page ? ofPage(answer(request)) : gone) }));
    for (const request of onTheirWay) takeLate(request);
  };
  reload();
  const quantityOf = (key: string) => cart.getLines().find(({ id }) => id === key)?.quantity ?? 0;
  /** The quantities that the shopper wants, by line key. */
  const wanted: Record<string, number> = {};
  const want = (key: string, more: number) => (wanted[key] = (wanted[key] ?? 0) + more);
  const add = (line: NewLine) => {
    want(keyByLine(line), 1);
    void cart.addLine(line);
  };
  const touch = (work: (line: CartLine) => void) => {
    const line = pick(Object.values(cart.lines));
    if (!line) return;
    const before = quantityOf(line.id);
    work(line);
    want(line.id, quantityOf(line.id) - before);
  };
  const change = (quantity: (now: number) => number) =>
    touch(line => {
      line.quantity = quantity(line.quantity);
      cart.quantityChanged(line);
    });
  const clear = () => {
    for (const key of Object.keys(wanted)) delete wanted[key];
    void cart.clear();
  };
  const steps = [
    () => add({ product: product(pick([1, 2, 3, 4, 5])), isCase: random() < 0.3 }),
    () => random() < 0.2 && add({ product: product(POISON) }),
    () => add({ product: { id: pick(['milk', '1', '2']) }, isPseudo: true }),
    () => change(now => now + 1),
    () => change(now => now - 1),
    () => change(() => Math.floor(random() * MOST * 1.2)),
    () => touch(line => cart.removeLine(line, random() < 0.5)),
    () => random() < 0.1 && clear(),
  ];
  const elsewhere = [
    () => void carts.lines.delete(pick([...carts.lines.keys()])),
    () => carts.lines.forEach(line => (line.quantity = 1 + Math.floor(random() * MOST))),
  ];
  if (!isAlone) steps.push(...elsewhere);
  for (let i = 0; i < 150; i++) {
    if (random() < 0.02) isDown = !isDown;
    pick(steps)();
    await vi.advanceTimersByTimeAsync(random() * 700);
    if (random() < 0.03) reload();
  }

  isDown = false;
  if (random() < 0.5) {
    reload();
    // Adds a product before the cart has been read.
    add({ product: product(1) });
  }
  isCalm = true;
  for (const after of [5000, 5000, 200_000, 200_000, 200_000]) {
    void cart.save();
    await vi.advanceTimersByTimeAsync(after);
  }
  const here = lines(cart.getLines().map(line => [line.id, line]));
  // A guest has no cart any more if it was empty when the back end lost it.
  expect(here).toEqual(cart.serverCartId ? lines(carts.lines) : []);
  const isTaken = ([key, quantity]: [string, number]) => quantity && key !== `${POISON}0`;
  if (isAlone) expect(here).toEqual(Object.entries(wanted).filter(isTaken).sort());
  expect(cart.sendingSucceeded).toBe(true);
  vi.restoreAllMocks();
  vi.useRealTimers();
});

describe.each([
  ['arriving before the cart is read', 0],
  ['arriving after the cart is read', 1],
])('after a reload, a late request from the old page (%s)', (_name, answersBefore) => {
  it.each([
    ['a newer increase of the quantity', 3, [['10', 3]]],
    ['a newer removal of the product', 0, []],
  ])('doesn’t undo %s', async (_change, quantity, expected) => {
    vi.useFakeTimers();
    localStorage.clear();
    const carts = new Carts();
    let early: CartRequest | undefined;
    const before = createCart({
      answer: async request => {
        const isHeld = carts.lines.size;
        if (!isHeld) return carts.take(request);
        early = JSON.parse(JSON.stringify(request)) as CartRequest;
        return new Promise(() => undefined);
      },
    });
    const line = (await before.cart.addLine({ product: product(1) }))!;
    await vi.advanceTimersByTimeAsync(600);
    for (const each of [2, quantity]) {
      line.quantity = each;
      before.cart.quantityChanged(line);
      await vi.advanceTimersByTimeAsync(600);
    }
    close();

    let answers = 0;
    const arrive = () => answers++ === answersBefore && carts.take(early!);
    const { cart } = createCart({ answer: async request => (arrive(), carts.take(request)) });
    await vi.advanceTimersByTimeAsync(1000);
    arrive();
    // The next request, for example from the cart's screen.
    void cart.init();
    await vi.advanceTimersByTimeAsync(1000);
    expect(lines(carts.lines)).toEqual(expected);
    expect(lines(cart.getLines().map(each => [each.id, each]))).toEqual(expected);
    vi.useRealTimers();
  });
});
