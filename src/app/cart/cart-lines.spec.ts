import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../testing/cart';
import { ChosenArea } from '../areas/chosen-area';
import { CART_LINE_TYPES } from './enums';
import { priceWithFee } from './shown-price';
import type { Product } from '../product/product';
import { markStock } from './stock';

const weighed = (more: Partial<Product> = {}) => product(1, {}, { isWeighable: true, unitResolution: 0.25, ...more });

it('a product, a case of it and a typed text that equals its id get separate lines in the cart', async () => {
  const { cart } = createCart();
  const text = (id: string) => ({ product: { id }, isPseudo: true });
  const delivery = { product: { id: -1 }, type: CART_LINE_TYPES.DELIVERY };
  await cart.addLines([text('milk'), delivery, text('57'), text('~57'), { product: product(100) }]);
  await cart.addLines([{ product: product(57) }, { product: product(57), isCase: true }]);
  expect(Object.keys(cart.lines)).toEqual(['570', '571', '1000', 'milk0', '-10', '~570', '~~570']);
});

it('adding a product again increases its quantity, but a coupon’s quantity stays 1', async () => {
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
    ['is reduced to 999,999, the maximum for a cart line', product(1), 2_000_000, 999_999],
    ['is reduced to the product’s own limit', product(1, {}, { quantityLimit: 5 }), 9, 5],
    ['deletes the line if it isn’t a number', product(1), NaN, undefined],
    ['deletes the line if it is 0', product(1), 0, undefined],
  ])('%s', async (_name, of, typed, expected) => {
    const { cart } = createCart();
    const line = (await cart.addLine({ product: of }))!;
    line.quantity = typed;
    cart.quantityChanged(line);
    expect(cart.lines['10']?.quantity).toBe(expected);
  });

  it('has no rounding errors after several taps for a product sold by weight', async () => {
    const { cart } = createCart();
    const line = (await cart.addLine({ product: weighed({ unitResolution: 0.1 }), quantity: 0.1 }))!;
    cart.plusQuantity(line);
    cart.plusQuantity(line);
    expect(line.quantity).toBe(0.3);
    for (let i = 0; i < 3; i++) cart.minusQuantity(line);
    expect(cart.lines).toEqual({});
  });
});

it('removing a line only marks it as removed, and removing it again deletes it', async () => {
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
  ['the delivery fee', {}, {}, 15],
  ['the delivery fee with its tax', { taxAmount: 0.2 }, {}, 16],
  ['no delivery fee if a special makes the delivery free', {}, { totalGifts: 5 }, 10],
])('the price of the cart includes %s', async (_name, branch, gifts, expected) => {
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

it('if an added product exceeds the area’s product limit, removes that product and no other', async () => {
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

it('a product in the catalogue is sold by unit or by weight as the shopper has chosen in the cart', async () => {
  const both = { productDisplayModeId: 3, isWeighable: true, weight: 0.5 };
  const { cart } = createCart();
  const tile = cart.getProduct(product(1, {}, both));
  expect(tile.soldBy).toBe('Unit');
  const single = (await cart.addLine({ product: product(1, {}, both) }, 'Weight'))!;
  const box = (await cart.addLine({ product: product(1, {}, both), isCase: true }))!;
  expect(tile).toMatchObject({ soldBy: 'Weight', singleLine: single, caseLine: box });
  // A response from the back end may set these.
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
  ['units if the retailer has none', { settings: {} }, 'Unit'],
  ['weight', { enableSwitchUnitWeight: true, settings: { defaultUnitWeight: 'weight' } }, 'Weight'],
  ['units', { enableSwitchUnitWeight: true, settings: { defaultUnitWeight: 'unit' } }, 'Unit'],
])('a product sold by unit or by weight starts with the retailer’s default (%s)', (_, retailer, soldBy) => {
  const { cart } = createCart({ config: { retailer } });
  const mixed = product(1, {}, { productDisplayModeId: 3, isWeighable: true, weight: 0.5 });
  expect(cart.getProduct(mixed).soldBy).toBe(soldBy);
});

it('adds a product with its price at once, even if the shopper’s account is still loading', async () => {
  const { cart, getLocals } = createCart();
  getLocals.mockReturnValue(new Promise(() => undefined));
  void cart.addLine({ product: product(1, { regularPrice: 5 }) });
  const { '10': line } = cart.lines;
  expect([line.quantity, cart.total.finalPriceForView]).toEqual([1, 5]);
  // The stepper does this at every tap.
  line.quantity = 2;
  cart.previewQuantity(line);
  expect(cart.total.finalPriceForView).toBe(10);
});

it('if a product can’t be added because the settings don’t load, adding the next one loads them again', async () => {
  const { cart, getLocals } = createCart({ config: { retailer: undefined } });
  getLocals.mockRejectedValueOnce('offline');
  await expect(cart.addLine({ product: product(1) })).rejects.toBe('offline');
  await cart.addLine({ product: product(2) });
  expect(Object.keys(cart.lines)).toEqual(['20']);
});

describe('the latest availability of a product', () => {
  const family = { id: 1, categoriesPaths: [[]] };
  const record = (isOutOfStock: boolean) => product(1, { isOutOfStock }, { family });

  it('is applied to the cart when the shopper sees the product in the catalogue', async () => {
    const { cart } = createCart();
    const line = (await cart.addLine({ product: record(true) }))!;
    markStock([line]);
    expect(line.isProductOutOfStock).toBe(true);
    cart.getProduct(record(false));
    expect(line.isProductOutOfStock).toBe(false);
    expect(cart.total.finalPriceForView).toBe(10);
  });

  it('is applied to the catalogue when the cart is read, unless the shopper is browsing another branch', async () => {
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
