import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../testing/cart';
import type { UserSettings } from '../account/types';
import { DataLayer } from '../analytics/data-layer';
import { DeliveryItemsLimitDialog } from '../areas/delivery-items-limit-dialog';
import { DeliveryWithinDaysWarningDialog } from '../areas/delivery-within-days-warning-dialog';
import { PermanentFilters } from '../product/permanent-filters';
import { AgeCheck } from './age-check';
import { CART_LINE_TYPES } from './enums';
import { CartReactions } from './reactions';
import type { CartLine, ServerCartAnswer } from './types';

const settled = () => new Promise(resolve => setTimeout(resolve, 5));

function start(setup: Parameters<typeof createCart>[0] = {}) {
  const push = vi.fn();
  const show = vi.fn(() => settled());
  const made = createCart({
    ...setup,
    providers: [
      { provide: DataLayer, useValue: { push } },
      { provide: DeliveryItemsLimitDialog, useValue: { show } },
      { provide: DeliveryWithinDaysWarningDialog, useValue: { show: async () => undefined } },
      { provide: PermanentFilters, useValue: { addProductTagsFilters: vi.fn(), removeProductTagFilter: vi.fn() } },
    ],
  });
  TestBed.inject(CartReactions);
  return { ...made, push, show };
}

beforeEach(() => localStorage.clear());

describe('an age-restricted product', () => {
  const beer = (id: number, ageRestriction = 18) => ({ product: product(id, { ageRestriction }) });

  it('is removed from the cart if the shopper doesn’t confirm their age', async () => {
    const { cart, dialog, events } = start();
    await events.next('cart.update.complete');
    dialog.mockResolvedValue(true as never).mockRejectedValueOnce(undefined as never);
    await cart.addLines([beer(1), beer(2), beer(3)]);
    await settled();
    expect(Object.keys(cart.lines)).toEqual(['20', '30']);
    expect(dialog).toHaveBeenCalledTimes(2);
    expect(localStorage.getItem('ageRestriction')).toBe('18');
  });

  it('stays in the cart if the shopper confirms their age in another tab, and only closes the dialog here', async () => {
    const { cart, dialog, events } = start();
    await events.next('cart.update.complete');
    dialog.mockImplementationOnce(async () => {
      localStorage.setItem('ageRestriction', '18');
      throw undefined;
    });
    await cart.addLine(beer(1));
    await settled();
    expect(Object.keys(cart.lines)).toEqual(['10']);
  });

  const withBeer = async () => ({ cart: { id: 7, lines: [{ retailerProductId: 1, quantity: 1, ...beer(1) }] } });

  it.each([
    ['no age confirmed so far', undefined],
    ['a lower age confirmed before', '16'],
  ])('opens the age dialog again if the page reloads while the dialog is open (%s)', async (_, confirmed) => {
    if (confirmed) localStorage.setItem('ageRestriction', confirmed);
    const first = start();
    await first.events.next('cart.update.complete');
    first.dialog.mockReturnValueOnce(new Promise(() => undefined));
    await first.cart.addLine(beer(1));
    await vi.waitFor(() => expect(first.dialog).toHaveBeenCalledTimes(1));

    TestBed.resetTestingModule();
    localStorage.setItem('serverCartId', '7');
    const { cart, dialog } = start({ answer: withBeer });
    dialog.mockResolvedValueOnce(false as never);
    await vi.waitFor(() => expect(dialog).toHaveBeenCalledTimes(1));
    await vi.waitFor(() => expect(cart.lines).toEqual({}));
  });

  it('opens the age dialog only in the checkout if another device has added the product', async () => {
    localStorage.setItem('serverCartId', '7');
    const server = { answer: async () => ({ cart: { id: 7, lines: [] } }) as Awaited<ReturnType<typeof withBeer>> };
    const { cart, dialog, state } = start({ answer: () => server.answer() });
    await vi.waitFor(() => expect(cart.isSynced).toBe(true));
    server.answer = withBeer;
    await cart.init();
    await settled();
    expect([Object.keys(cart.lines), dialog.mock.calls.length]).toEqual([['10'], 0]);
    state.includes.mockReturnValue(true);
    dialog.mockRejectedValueOnce(undefined as never);
    await cart.save();
    await settled();
    expect([Object.keys(cart.lines), dialog.mock.calls.length]).toEqual([['10'], 1]);
    dialog.mockResolvedValueOnce(false as never);
    await cart.save();
    await vi.waitFor(() => expect(cart.lines).toEqual({}));
  });

  it('can’t be ordered as long as the age dialog can’t be loaded', async () => {
    const { cart, dialog, events } = start();
    const check = TestBed.inject(AgeCheck);
    await events.next('cart.update.complete');
    dialog.mockResolvedValue(true as never);
    await cart.addLine(beer(1));
    await settled();
    localStorage.removeItem('ageRestriction');
    dialog.mockRejectedValueOnce(undefined as never);
    expect([await check.confirmCart(), Object.keys(cart.lines)]).toEqual([false, ['10']]);
    expect(await check.confirmCart()).toBe(true);
  });

  it('opens the age dialog again after a reload if the shopper has closed it without an answer', async () => {
    const first = start();
    await first.events.next('cart.update.complete');
    first.dialog.mockResolvedValueOnce(true as never);
    await first.cart.addLine(beer(1));
    await settled();
    localStorage.removeItem('ageRestriction');
    first.dialog.mockRejectedValue(undefined as never);
    await TestBed.inject(AgeCheck).confirmCart();
    await first.cart.addLine(beer(2));
    await settled();
    expect(Object.keys(first.cart.lines)).toEqual(['10']);

    TestBed.resetTestingModule();
    localStorage.setItem('serverCartId', '7');
    const { dialog } = start({ answer: withBeer });
    await vi.waitFor(() => expect(dialog).toHaveBeenCalledTimes(1));
  });

  it('opens no age dialog if the cart already had another such product when the app started', async () => {
    localStorage.setItem('serverCartId', '7');
    const { cart, dialog } = start({ answer: withBeer });
    await settled();
    await cart.addLine(beer(2));
    await settled();
    expect(dialog).not.toHaveBeenCalled();
  });
});

it('announces an added product to screen readers, but not the fees that come with it', async () => {
  const { events } = start();
  const lines = ['Milk', 'Delivery', 'Service'].map((name, at) => ({
    type: [1, 2, 5][at],
    quantity: 1,
    product: { id: at + 1, name },
  }));
  events.emit('cart.lines.add', { lines: lines as CartLine[], isNew: true });
  await settled();
  expect(document.querySelector('.accessibility-alert')?.textContent).toMatch(/^Milk /);
});

it('stores the cart’s id on the device until the shopper logs out', async () => {
  const { events } = start({ locals: { userId: 1 }, answer: async () => ({ cart: { id: 7, lines: [] } }) });
  await vi.waitFor(() => expect(localStorage.getItem('serverCartId')).toBe('7'));
  events.emit('logout');
  expect(localStorage.getItem('serverCartId')).toBeNull();
});

it('asks only once whether to merge the shopper’s two carts, even if the back end offers it again', async () => {
  const { cart, events, dialog } = start();
  // A cart with only a coupon doesn't count as empty, so the dialog opens.
  await cart.addLine({ product: product(1), type: 3 });
  dialog.mockResolvedValue(false as never);
  let answer!: (answer: object) => void;
  const offer = {
    otherCart: { id: 9, linesCount: 3 },
    next: vi.fn(() => new Promise<object>(resolve => (answer = resolve))),
  };
  events.emit('cart.otherCart', offer);
  events.emit('cart.otherCart', offer);
  await vi.waitFor(() => expect(offer.next).toHaveBeenCalled());
  // The response to an earlier request may offer the other cart again.
  events.emit('cart.otherCart', offer);
  answer({});
  await settled();
  expect(dialog).toHaveBeenCalledTimes(1);
  expect(offer.next.mock.calls).toEqual([[9, false]]);
});

it('keeps only one delivery fee when two carts are merged', async () => {
  localStorage.setItem('serverCartId', '7');
  const line = (id: number, type: 1 | 2 = 1) => ({ retailerProductId: id, quantity: 1, type, product: product(id) });
  let lines = [line(1), line(9001, 2)];
  let otherCart: object | undefined = { id: 8, linesCount: 2 };
  const { dialog } = start({
    answer: async ({ data }) => {
      const gone = (data?.lines ?? []).map(
        each => 'delete' in each && 'retailerProductId' in each && each.retailerProductId,
      );
      lines = lines.filter(each => !gone.includes(each.retailerProductId));
      if (data?.merge) {
        lines.push(line(2), line(9004, 2));
        otherCart = undefined;
      }
      return { cart: { id: 7, lines }, otherCart } as ServerCartAnswer;
    },
  });
  dialog.mockResolvedValue(true as never);
  await vi.waitFor(() => expect(lines.map(each => each.retailerProductId)).toEqual([1, 9001, 2]));
});

it.each([
  ['switches to the cart that the shopper has filled on another device', null, false, 9],
  ['doesn’t switch to a cart in which another device is changing a placed order', 4, false, 7],
  ['doesn’t switch as long as it has to send a product that the cart doesn’t show yet', null, true, 7],
])('a device with an empty cart %s', async (_, editOrderId, hasUnsent, cartId) => {
  localStorage.setItem('serverCartId', '7');
  const answer = async ({ url }: { url: string }) => {
    const id = Number(url.split('/').at(-1));
    return { cart: { id, lines: [], editOrderId: id === 9 ? editOrderId : null } };
  };
  const { cart, server, events, dialog, requests } = start({ answer });
  await events.next('cart.update.complete');
  if (hasUnsent) server.changes.addQuantities({ '10': { retailerProductId: 1, quantity: 1, type: 1 } });
  const next = vi.fn();
  events.emit('cart.otherCart', { otherCart: { id: 9, linesCount: 3 }, next });
  await settled();
  expect([cart.serverCartId, ...next.mock.calls, ...dialog.mock.calls]).toEqual([cartId]);
  expect(requests.filter(({ data }) => data?.deleteCart || data?.merge || data?.lines.length)).toEqual([]);
});

it('in the checkout and while an order is edited, doesn’t ask whether to merge the shopper’s two carts', async () => {
  const { cart, server, events, dialog, state } = start();
  await cart.addLine({ product: product(1) });
  const offer = { otherCart: { id: 9, linesCount: 3 }, next: vi.fn() };
  server.editOrderId = 4;
  events.emit('cart.otherCart', offer);
  server.editOrderId = null;
  state.includes.mockReturnValue(true);
  events.emit('cart.otherCart', offer);
  await settled();
  expect(dialog).not.toHaveBeenCalled();
});

it('doesn’t open the alert about an area’s product limit again while it is open', async () => {
  const { events, show } = start();
  const tell = () => events.emit('cart.lines.deliveryItemsLimit', { lines: [] });
  tell();
  tell();
  await vi.waitFor(() => expect(show).toHaveResolved());
  await settled();
  expect(show).toHaveBeenCalledTimes(1);
  tell();
  await vi.waitFor(() => expect(show).toHaveBeenCalledTimes(2));
});

it('opens the loyalty club’s screen only once when members would pay less for the cart', async () => {
  const loyaltyClubDrivers = [{ id: 1, clientConfig: { alertRegisterIfCartAbove: 50 } }];
  const { cart, events, user, state } = start({ config: { retailer: { settings: {}, loyaltyClubDrivers } } });
  await cart.addLine({ product: product(1), quantity: 6 });
  const update = async (shopper: UserSettings) => {
    user.getUserSettings.mockResolvedValue(shopper);
    Object.assign(cart.total, { simulateClubsGiftsForView: 4, priceForView: 60 });
    events.emit('cart.update.complete', {});
    await settled();
  };
  // Without an `id`, the shopper's account couldn't be read, so they may already be a member.
  await update({});
  cart.lines['90'] = { type: CART_LINE_TYPES.REGISTER_LOYALTY } as CartLine;
  await update({ id: 5 });
  expect(state.go).not.toHaveBeenCalled();
  delete cart.lines['90'];
  await update({ id: 5 });
  await update({ id: 5 });
  expect(state.go.mock.calls.map(([name]) => name)).toEqual(['app.loyaltyClub']);
});

interface Change {
  direction?: 'increase' | 'decrease';
  isWeighable?: boolean;
}

it.each<[string, Change, number[], [string, number]]>([
  ['nine taps on “+” as 9 added', { direction: 'increase' }, [1, 10], ['addToCart', 9]],
  ['a tap on “-” as 1 removed', { direction: 'decrease' }, [3, 2], ['removeFromCart', 1]],
  ['2 typed instead of 5 as 3 removed', {}, [5, 2], ['removeFromCart', 3]],
  ['0.1 kg more as 1 added', { direction: 'increase', isWeighable: true }, [0.5, 0.6], ['addToCart', 1]],
])('reports changes to analytics: %s', (_, { isWeighable, ...change }, [oldQuantity, quantity], [event, amount]) => {
  const { events, push } = start();
  const line = { product: product(1, {}, { isWeighable }), oldQuantity, quantity } as CartLine;
  const free = { product: { id: 'milk' }, oldQuantity: 1, quantity: 2 } as CartLine;
  const same = { product: product(2), oldQuantity: 3, quantity: 3 } as CartLine;
  events.emit('cart.lines.quantityChanged.click', { lines: [line, free, same], ...change });
  expect(push).toHaveBeenCalledTimes(1);
  const counted = expect.objectContaining({ productId: 1001, singleLine: line });
  expect(push).toHaveBeenCalledWith(event, { products: [counted], data: { quantity: amount } });
});
