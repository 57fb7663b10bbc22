import { createCart, product } from '../../testing/cart';
import { CART_LINE_TYPES } from './enums';
import { isProduct } from './line';
import { beginNextCart } from './ordered-cart';
import { Orders } from '../orders/orders';
import type { Product } from '../product/product';
import type { NewLine } from './types';

const settled = () => new Promise(resolve => setTimeout(resolve));

it('adding two products also adds one delivery fee, not two', async () => {
  const { cart } = createCart();
  cart.addProduct(product(1));
  cart.addProduct(product(2));
  await settled();
  expect(cart.lines['-10']).toMatchObject({ quantity: 1, areaId: 101, deliveryTypeId: 1 });
  cart.addDeliveryFeeLineIfNeeded();
  await settled();
  expect(cart.lines['-10'].quantity).toBe(2);
  expect(cart.totalLinesWithoutCoupon()).toBe(2);
});

it('adds a new delivery fee with the first product after the cart was emptied', async () => {
  const { cart } = createCart();
  cart.addProduct(product(1));
  void cart.clear();
  cart.addProduct(product(2));
  await settled();
  expect(Object.keys(cart.lines)).toEqual(['20', '-10']);
});

it('forceUpdate sends all lines again, but keeps a quantity that another device has changed', async () => {
  let quantity = 1;
  localStorage.setItem('serverCartId', '7');
  const answer = async () => ({ cart: { id: 7, lines: [{ retailerProductId: 1, quantity, product: product(1) }] } });
  const { cart, requests } = createCart({ answer });
  await settled();
  quantity = 4;
  await cart.forceUpdate();
  expect(requests.at(-1)!.data!.lines).toMatchObject([{ retailerProductId: 1, quantity: 4 }]);
  localStorage.clear();
});

describe('a limit of 6 heavy packages', () => {
  const limit = { productTagId: 40, maxQuantity: 6, languages: { 2: { displayName: 'Heavy' } } };
  const heavy = (more: object = {}) => ({
    heavyLimits: {
      heavyPackageLimits: [{ ...limit, ...more }],
      mapOfProductTagProducts: { 40: [1001, '1002', 1004] },
      mapOfRetailerProductTagProducts: { 40: [3] },
    },
  });
  const weighed = { isWeighable: true, weight: 1.5 };
  const cases: [string, Product, object, boolean][] = [
    ['another heavy product is refused', product(2), {}, true],
    ['a product that is listed as heavy by the retailer’s own id is refused', product(3), {}, true],
    ['a product that is already in the cart is accepted', product(1), {}, false],
    ['a product that isn’t heavy is accepted', product(12), {}, false],
    ['a heavy product in another delivery mode is accepted', product(2), { supportScheduled: true }, false],
    ['a unit of 1.5 kg counts as 1.5 packages', product(4, {}, weighed), { maxQuantity: 7.4 }, true],
  ];
  it.each(cases)('refuses only products that exceed it (%s)', async (_name, added, more, refused) => {
    localStorage.setItem('zentaroModeToggle', '2');
    const mobileExpressDelivery = `{"isActive":${'supportScheduled' in more}}`;
    const { cart, dialog } = createCart({
      ...heavy(more),
      config: { retailer: { settings: { mobileExpressDelivery } } },
    });
    await cart.addLine({ product: product(1), quantity: 6 });
    expect(cart.checkHeavyLimitBeforeAddLine({ product: added })).toBe(refused);
    expect(dialog).toHaveBeenCalledTimes(refused ? 1 : 0);
    if (refused) expect(dialog.mock.lastCall).toMatchObject([{ inputs: { products: [{ id: 1 }, { id: added.id }] } }]);
    localStorage.clear();
  });

  it('applies when the shopper increases the quantity of a heavy product in the cart', async () => {
    const { cart } = createCart(heavy());
    const line = (await cart.addLine({ product: product(1), quantity: 6 }))!;
    expect(cart.checkHeavyLimitBeforeAddQuantity('10', 1001, 7)).toBe(true);
    expect(cart.checkHeavyLimitBeforeAddQuantity('10', 1001, 5)).toBe(false);
    expect(cart.checkHeavyLimitBeforeAddLines([])).toBe(false);
    expect(cart.getOverQuantityLines(1)).toEqual([]);
    line.quantity = 7;
    expect(cart.getOverQuantityLines(1)).toEqual([line]);
    expect(line.overQuantityInfo).toMatchObject({ maxQuantity: 6 });
  });
});

it('groups the cart’s lines by category, in the order of the category tree', async () => {
  const of = (id: number, category: number) =>
    product(id, {}, { family: { id, categories: [{ id: category, names: { 2: `C${category}` } }] } });
  const { cart } = createCart({ config: { tree: { categories: [{ id: 30 }, { id: 15 }] } } });
  await cart.addLines([
    { product: of(1, 15) },
    { product: of(2, 900) },
    { product: of(3, 30) },
    { product: of(4, 15) },
    { product: { id: 'milk' }, isPseudo: true },
    { product: product(6), type: CART_LINE_TYPES.COUPON },
    { product: product(7), type: CART_LINE_TYPES.REGISTER_LOYALTY },
    { product: { id: -1 }, type: CART_LINE_TYPES.DELIVERY },
  ]);
  const groups = cart.sortCartByCategories(cart.lines) as Record<string, (typeof cart.lines)[string][]>;
  const ids = () => cart.sortByTree(groups).map(group => group.map(line => line.product.id));
  expect(ids()).toEqual([[3], [1, 4], [2], [6], [7, 'milk']]);
  cart.filterCartLineRemoved(groups, { lines: [cart.lines['10']] });
  expect(ids()[1]).toEqual([4]);
});

describe('a shopper who buys on credit', () => {
  it.each([
    [15, 0, true],
    [20, 0, false],
    [3, 17, false],
    [3, 16, true],
  ])('may spend the credit left plus the price of an edited order (%d + %d)', async (left, totalAmount, limited) => {
    const orders = { orderInEdit: totalAmount ? { totalAmount } : null };
    const { cart, user, dialog, state } = createCart({ providers: [{ provide: Orders, useValue: orders }] });
    expect(await cart.checkUserCreditLimited()).toBe(false);
    expect(user.refresh).not.toHaveBeenCalled();
    Object.assign(user, { isCreditCustomer: true, creditCustomerRemainingSum: left });
    dialog.mockResolvedValue(true as never);
    await cart.addLine({ product: product(1), quantity: 2 });
    expect(await cart.checkUserCreditLimited(true, 'app.cart')).toBe(limited);
    await settled();
    expect(state.go.mock.calls).toEqual(limited ? [['app.cart']] : []);
  });

  it('sees the cart’s price with the delivery fee in the dialog about insufficient credit', async () => {
    const config = { retailer: { settings: { includeDeliveryFeeInCart: true } } };
    const { cart, user, dialog } = createCart({ config });
    Object.assign(user, { isCreditCustomer: true, creditCustomerRemainingSum: 17 });
    dialog.mockResolvedValue(true as never);
    await cart.addLine({ product: product(-1, { regularPrice: 5 }), type: CART_LINE_TYPES.DELIVERY });
    await cart.addLine({ product: product(1), quantity: 2 });
    expect(await cart.checkUserCreditLimited()).toBe(true);
    expect(dialog.mock.lastCall![0]).toMatchObject({ inputs: { remainingCredit: 17, cartTotal: 25 } });
  });
});

it('removes a product that is out of stock once one of its replacements is in the cart', async () => {
  const { cart, replacements } = createCart({
    config: { retailer: { settings: { enablePersonalReplacement: true } } },
  });
  const missing = product(1, { isOutOfStock: true });
  const other = product(2);
  await cart.addLine({ product: missing, quantity: 3 });
  replacements.getReplacementSuggestions.mockResolvedValue([{ id: 1, suggestions: [other] }]);
  await cart.setCartLineReplacements(cart.lines);
  expect(missing._suggestions).toEqual([other]);

  other.oosProduct = missing;
  await cart.removeOOS(other);
  expect(Object.keys(cart.lines)).toEqual(['10']);
  cart.addProduct(other);
  await cart.removeOOS(other);
  expect(cart.lines).not.toHaveProperty('10');
  expect(cart.lines['20'].quantity).toBe(3);
  expect(replacements.updateReplacementSuggestions).toHaveBeenCalledWith([
    { id: 1, suggestions: [{ id: 2, approved: true }] },
  ]);
});

const kilos = { isWeighable: true };
const either = { ...kilos, weight: 0.2, productDisplayModeId: 3 };
const pack = { weight: 500, unitOfMeasure: { names: { 2: 'g' } } };
const sixpack = { case: { price: 50, items: 6 } };

it.each<[string, Product, Partial<NewLine>, Product, object]>([
  ['3 kg for 3 kg', product(1, {}, either), { quantity: 3, soldBy: 'Weight' }, product(2, {}, kilos), { quantity: 3 }],
  [
    '15 pieces of 200 g for 3 kg',
    product(1, {}, either),
    { quantity: 3, soldBy: 'Weight' },
    product(2, {}, { ...either, soldBy: 'Unit' }),
    { quantity: 15, soldBy: 'Unit' },
  ],
  [
    '1 kg for 6 pieces of 200 g, if only 1 kg or 1.5 kg can be chosen',
    product(1, {}, either),
    { quantity: 6, soldBy: 'Unit' },
    product(2, {}, kilos),
    { quantity: 1 },
  ],
  ['0.5 kg for 6 pieces of unknown weight', product(1), { quantity: 6 }, product(2, {}, kilos), { quantity: 0.5 }],
  ['3 packs of 500 g for 1.5 kg', product(1, {}, kilos), { quantity: 1.5 }, product(2, {}, pack), { quantity: 3 }],
  ['1.5 kg for 3 packs of 500 g', product(1, {}, pack), { quantity: 3 }, product(2, {}, kilos), { quantity: 1.5 }],
  [
    '12 kg for 2 cases of 6 kg',
    product(1, sixpack, either),
    { quantity: 2, isCase: true },
    product(2, {}, kilos),
    { quantity: 12 },
  ],
  ['12 pieces for 2 cases of 6', product(1, sixpack), { quantity: 2, isCase: true }, product(2), { quantity: 12 }],
  [
    '2 cases for 2 cases',
    product(1, sixpack),
    { quantity: 2, isCase: true },
    product(2, sixpack, { isCaseMode: true }),
    { quantity: 2, isCase: true },
  ],
])('adds a similar quantity when replacing a missing product: %s', async (_name, missing, line, other, expected) => {
  // The table of units doesn't contain the English name.
  const { cart } = createCart({ config: { defaultWeightUnitNames: { 1: 'ק״ג', 2: 'kg.' } } });
  missing.isCaseMode = line.isCase;
  await cart.addLine({ ...line, product: missing }, line.soldBy);
  cart.addProduct(Object.assign(other, { oosProduct: missing }));
  await cart.removeOOS(other);
  const [replaced] = cart.getLines().filter(isProduct);
  expect(replaced).toMatchObject({ product: { id: 2 }, ...expected });
});

it('adding chicken again with a comment and another cut updates its line in the cart', async () => {
  const value = (id: number) => ({ productPropertyValue: { id }, productPropertyValueId: id });
  const { cart, requests } = createCart();
  const chicken = product(1);
  const line = (await cart.addLine({ product: chicken, ...value(1) }))!;
  cart.removeLine(line);
  await cart.addLine({ product: chicken, ...value(2), comments: 'Thin' });
  // One more without a comment. The first comment stays.
  await cart.addLine({ product: chicken });
  await cart.init();
  expect(requests.at(-1)!.data!.lines).toMatchObject([{ quantity: 2, productPropertyValueId: 2, comments: 'Thin' }]);
});

it('a product that the shopper typed as free text stays in its category after a reload', async () => {
  const categoryNames = { 2: 'Bakery' };
  const from = { text: 'Challah', isPseudo: true, quantity: 0.5, categoryId: 30, categoryNames };
  const { cart } = createCart({ locals: { userId: 1 }, answer: async () => ({ cart: { id: 7, lines: [from] } }) });
  await vi.waitFor(() => expect(cart.getLines()).toHaveLength(1));
  expect(Object.keys(cart.sortCartByCategories(cart.lines))).toEqual(['30']);
  localStorage.clear();
});

it('saves a comment on a product even if another device orders the cart while the shopper types', async () => {
  const { cart, dialog } = createCart();
  const line = (await cart.addLine({ product: product(1), quantity: 3 }))!;
  dialog.mockImplementation(async () => {
    beginNextCart(cart, { 10: 2 });
    await settled();
    return 'Thin' as never;
  });
  await cart.comment(line);
  expect(cart.lines['10']).toMatchObject({ quantity: 1, comments: 'Thin' });
});
