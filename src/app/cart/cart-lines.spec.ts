import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../testing/cart';
import { ChosenArea } from '../areas/chosen-area';
import { CART_LINE_TYPES } from './enums';
import { priceWithFee } from './shown-price';
import type { Product } from '../product/product';
import { markStock } from './stock';

const weighed = (more: Partial<Product> = {}) => product(1, {}, { isWeighable: true, unitResolution: 0.25, ...more });

it('keeps units, cases, free texts and the delivery line apart, products first and by number', async () => {
  const { cart } = createCart();
  const text = (id: string) => ({ product: { id }, isPseudo: true });
  const delivery = { product: { id: -1 }, type: CART_LINE_TYPES.DELIVERY };
  await cart.addLines([text('milk'), delivery, text('57'), text('~57'), { product: product(100) }]);
  await cart.addLines([{ product: product(57) }, { product: product(57), isCase: true }]);
  expect(Object.keys(cart.lines)).toEqual(['570', '571', '1000', 'milk0', '-10', '~570', '~~570']);
});

it('adds up what is added', async () => {
  const { cart } = createCart();
  const [milk, coupon] = [product(1), product(2)];
  await cart.addLine({ product: milk });
  await cart.addLine({ product: milk, quantity: 3 });
  await cart.addLine({ product: weighed({ id: 3 }) });
  for (let i = 0; i < 2; i++) await cart.addLine({ product: coupon, type: CART_LINE_TYPES.COUPON });
  expect(Object.values(cart.lines).map(line => line.quantity)).toEqual([4, 1, 0.25]);
  expect(cart.total.finalPriceWithTax).toBe(52.5);
});

describe('a changed quantity', () => {
  it.each([
    ['more than fits', product(1), 2_000_000, 999_999],
    ['more than the product allows', product(1, {}, { quantityLimit: 5 }), 9, 5],
    ['no number', product(1), NaN, undefined],
    ['none', product(1), 0, undefined],
  ])('%s', async (_name, of, typed, expected) => {
    const { cart } = createCart();
    const line = (await cart.addLine({ product: of }))!;
    line.quantity = typed;
    cart.quantityChanged(line);
    expect(cart.lines['10']?.quantity).toBe(expected);
  });

  it('steps by weight without the noise of fractions', async () => {
    const { cart } = createCart();
    const line = (await cart.addLine({ product: weighed({ unitResolution: 0.1 }), quantity: 0.1 }))!;
    cart.plusQuantity(line);
    cart.plusQuantity(line);
    expect(line.quantity).toBe(0.3);
    for (let i = 0; i < 3; i++) cart.minusQuantity(line);
    expect(cart.lines).toEqual({});
  });
});

it('a first removal leaves the line to be seen, free of charge; "+" brings it back, a second removal deletes it', async () => {
  const { cart } = createCart();
  const line = (await cart.addLine({ product: product(1), quantity: 4 }))!;
  cart.removeLine(line);
  await Promise.resolve();
  expect(cart.getLines()).toEqual([]);
  expect(line).toMatchObject({ removed: true, quantity: 0, finalPriceWithTax: 0 });

  line.quantity = 3;
  cart.quantityChanged(line);
  await vi.waitFor(() => expect(line).toMatchObject({ removed: false, quantity: 1 }));
  expect(cart.lines['10']).toBe(line);

  cart.removeLine(line);
  await cart.addLine({ ...line, quantity: 2_000_000 });
  expect(line).toMatchObject({ removed: false, quantity: 999_999 });

  cart.removeLine(line);
  cart.removeLine(line);
  expect(cart.lines).toEqual({});
});

it.each([
  ['as listed', {}, {}, 15],
  ['with tax on top', { taxAmount: 0.2 }, {}, 16],
  ['that a special brings free', {}, { totalGifts: 5 }, 10],
])('a delivery %s is in what the cart costs', async (_name, branch, gifts, expected) => {
  const fee = {
    retailerProductId: 900,
    type: CART_LINE_TYPES.DELIVERY,
    quantity: 1,
    product: product(900, { regularPrice: 5, ...branch }),
  };
  const goods = { retailerProductId: 1, quantity: 1, product: product(1) };
  const { cart, server } = createCart({
    config: { retailer: { settings: { includeDeliveryFeeInCart: true } } },
    answer: async () => ({ cart: { id: 7, lines: [goods, { ...fee, ...gifts }] } }),
  });
  server.cartId = 7;
  await cart.init();
  expect(priceWithFee(cart)).toBe(expected);
});

it('over the area’s limit what was just put in leaves the cart, and nothing else', async () => {
  const { cart, told } = createCart({ locals: { deliveryItemsLimit: 2 } });
  await cart.addLines([{ product: product(10) }, { product: product(20) }]);
  const [first] = await cart.addLines([{ product: product(30) }]);
  await vi.waitFor(() => expect(first.removed).toBe(true));
  cart.lines['300'].removed = false;
  const line = (await cart.addLine({ product: product(15) }))!;
  await vi.waitFor(() => expect(line.removed).toBe(true));
  expect(cart.getLines().map(({ id }) => id)).toEqual(['100', '200', '300']);
  expect(told.filter(([name]) => name === 'cart.lines.deliveryItemsLimit')).toHaveLength(2);
});

it('a product knows its lines and how it is sold', async () => {
  const both = { productDisplayModeId: 3, isWeighable: true, weight: 0.5 };
  const { cart } = createCart();
  const tile = cart.getProduct(product(1, {}, both));
  expect(tile.soldBy).toBe('Unit');
  const single = (await cart.addLine({ product: product(1, {}, both) }, 'Weight'))!;
  const box = (await cart.addLine({ product: product(1, {}, both), isCase: true }))!;
  expect(tile).toMatchObject({ soldBy: 'Weight', singleLine: single, caseLine: box });
  // As the server has it.
  single.soldBy = 'Unit';
  box.soldBy = 'Weight';
  cart.getProduct(tile);
  expect([tile.soldBy, single.soldBy]).toEqual(['Unit', 'Unit']);
  cart.removeLine(single);
  expect(tile.singleLine).toBe(single);
  cart.removeLine(single, true);
  expect(tile).not.toHaveProperty('singleLine');
  expect(cart.getProduct({} as Product)).toEqual({});
});

it.each([
  [{ settings: {} }, 'Unit'],
  [{ enableSwitchUnitWeight: true, settings: { defaultUnitWeight: 'weight' } }, 'Weight'],
  [{ enableSwitchUnitWeight: true, settings: { defaultUnitWeight: 'unit' } }, 'Unit'],
])('the retailer %o sells by %s', (retailer, soldBy) => {
  const { cart } = createCart({ config: { retailer } });
  const mixed = product(1, {}, { productDisplayModeId: 3, isWeighable: true, weight: 0.5 });
  expect(cart.getProduct(mixed).soldBy).toBe(soldBy);
});

it('a line is there at once, however late the shopper’s record comes', async () => {
  const { cart, getLocals } = createCart();
  getLocals.mockReturnValue(new Promise(() => undefined));
  void cart.addLine({ product: product(1, { regularPrice: 5 }) });
  const { '10': line } = cart.lines;
  expect([line.quantity, cart.total.finalPriceForView]).toEqual([1, 5]);
  // As the stepper does with the next tap.
  line.quantity = 2;
  cart.preview(line);
  expect(cart.total.finalPriceForView).toBe(10);
});

it('a failure of the settings stops only the line that waited for them', async () => {
  const { cart, getLocals } = createCart({ config: { retailer: undefined } });
  getLocals.mockRejectedValueOnce('offline');
  await expect(cart.addLine({ product: product(1) })).rejects.toBe('offline');
  await cart.addLine({ product: product(2) });
  expect(Object.keys(cart.lines)).toEqual(['20']);
});

describe('what was heard last of a product’s stock holds', () => {
  const family = { id: 1, categoriesPaths: [[]] };
  const record = (isOutOfStock: boolean) => product(1, { isOutOfStock }, { family });

  it('in the cart, when a list shows it', async () => {
    const { cart } = createCart();
    const line = (await cart.addLine({ product: record(true) }))!;
    markStock([line]);
    expect(line.isProductOutOfStock).toBe(true);
    cart.getProduct(record(false));
    expect(line.isProductOutOfStock).toBe(false);
    expect(cart.total.finalPriceForView).toBe(10);
  });

  it('in a list, when the cart has it from the server; unless they are about two branches', async () => {
    vi.useFakeTimers();
    const retailerProductId = 1;
    const answer = async () => ({
      cart: { id: 7, lines: [{ retailerProductId, quantity: 1, product: record(false) }] },
    });
    const { cart, server } = createCart({ answer });
    const tile = cart.getProduct(record(true));
    Object.assign(TestBed.inject(ChosenArea), { isVisiting: true });
    server.cartId = 7;
    await cart.init();
    expect(tile).toMatchObject({ branch: { isOutOfStock: true }, singleLine: { quantity: 1 } });
    Object.assign(TestBed.inject(ChosenArea), { isVisiting: false });
    await cart.init();
    expect(tile.branch!.isOutOfStock).toBe(false);
    vi.useRealTimers();
  });
});
