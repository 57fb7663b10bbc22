import { product } from '../../../testing/cart';
import { setDisplay } from '../../frame/filters/display';
import type { CartLine } from '../../cart/types';
import type { Product, ProductBranch } from '../../product/product';
import { EnLanguage } from '../../translations/languages';
import type { DataLayerPayload } from '../data-layer';
import type { EventName } from '../enums';
import { copyLineProducts } from '../line-products';
import { Ga3 } from './ga3';
import { Ga4 } from './ga4';
import { prepareEvent } from './prepare';
import type { EventBuilder } from './types';

setDisplay({ language: EnLanguage, retailerCulture: 'en', retailer: { settings: {} } });

const circumstances = { location: '/here', cartUpdateComplete: true, serverEvents: { purchase: false } };

const build = (builder: EventBuilder, event: EventName, payload: DataLayerPayload, changed = {}) =>
  builder[event](prepareEvent(event, payload, builder, { ...circumstances, ...changed }));

const milk = (branch: ProductBranch = {}, rest: Partial<Product> = {}) =>
  product(1, { regularPrice: 4, ...branch }, { names: { 2: { short: 'Milk' } }, indexPosition: 3, ...rest });

const inCart = (of: Product, quantity: number, oldQuantity = 0, rest: Partial<CartLine> = {}) =>
  copyLineProducts([{ product: of, quantity, oldQuantity, ...rest } as CartLine]);

const cheese = milk({ regularPrice: 10, salePrice: 8 }, { isWeighable: true, unitResolution: 0.5 });
const apples = milk({ regularPrice: 10 }, { isWeighable: true, weight: 0.2 });
const crate = milk({ case: { price: 20, items: 6 }, salePrice: 3 });

describe('the newer analytics format', () => {
  it.each<[string, EventName, Product[], object, number?]>([
    ['a product that isn’t on sale', 'productDetail', [milk()], { price: 4, quantity: 1, index: 3 }, 4],
    ['a product on sale', 'productDetail', [milk({ salePrice: 3 })], { price: 4, discount: 1 }, 3],
    ['a product after a tap on “−” in the cart', 'removeFromCart', inCart(milk(), 2, 3), { price: 4, quantity: 1 }, 4],
    ['a product that is removed from the cart', 'removeFromCart', inCart(milk(), 0, 1), { price: 4, quantity: 1 }, 4],
    ['a product of which three more are added', 'addToCart', inCart(milk(), 5, 2), { price: 4, quantity: 3 }, 12],
    ['a product at the checkout', 'checkout', inCart(milk(), 5, 5), { price: 4, quantity: 5, index: 0 }, 20],
    [
      'a weighed product at the checkout',
      'checkout',
      inCart(cheese, 1.5),
      { price: 15, discount: 3, quantity: 1, item_weight: 0.75 },
      12,
    ],
    [
      'a weighed product of which more is added to the cart',
      'addToCart',
      inCart(cheese, 3, 1),
      { price: 20, discount: 4, quantity: 1 },
      16,
    ],
    ['a weighed product that is sold by the piece', 'checkout', inCart(apples, 3), { price: 6, quantity: 1 }, 6],
    [
      'a product that is sold by the case',
      'checkout',
      inCart(crate, 2, 2, { isCase: true }),
      { price: 20, quantity: 2, discount: undefined },
      40,
    ],
  ])('reports the price, quantity and value of %s', (_name, event, products, item, value) => {
    const before = structuredClone(products);
    const data = { quantity: 1, option: 'cart summary' };
    const built = [build(Ga4, event, { products, data })].flat()[0];
    expect(built).toMatchObject({ ecommerce: { value, items: [item] } });
    expect(products).toEqual(before);
  });
});

const products = [milk()];
const purchase = {
  id: 9,
  revenue: 12.005,
  tax: '',
  shipping: 3,
  coupon: '',
  affiliation: 'Pickup',
  paymentType: 'bit',
};
const button = { category: 'Button', action: 'Click', label: 'Login to site' };
const page = { ...button, label: 'Open Product Page' };
const menu = { category: 'Menu', action: 'Click', label: { 1: 'חלב', 2: 'Dairy' } };
const older = (more = {}) => expect.objectContaining({ name: 'Milk', price: 4, quantity: 1, ...more });
const newer = (more = {}) => expect.objectContaining({ item_name: 'Milk', item_id: '1', ...more });
const list = { item_list_name: '/here', item_list_id: '/here' };

/**
 * Each row has a name, an event with its payload, and the results in the older and in the newer format. The last column
 * replaces some of the `circumstances`.
 */
it.each<[string, EventName, DataLayerPayload, object | undefined, object | undefined, object?]>([
  [
    'a list of products (those without a name or price are left out)',
    'productImpressions',
    { products: [{ item: milk() }, milk({ regularPrice: 0 }), milk({}, { names: {} }), null] },
    { event: 'productImpressions', ecommerce: { impressions: [older({ position: 3 })] } },
    { event: 'view_item_list', ecommerce: { ...list, items: [newer()] } },
  ],
  [
    'specials (no event, because they have no price)',
    'productImpressions',
    { products: [{ id: 3 }] },
    undefined,
    undefined,
  ],
  [
    'a tap on a product',
    'productClick',
    { products },
    { event: 'productClick', ecommerce: { click: { actionField: { list: '/here' }, products: [older()] } } },
    { event: 'select_item', ecommerce: { ...list, value: 4, items: [newer()] } },
  ],
  [
    'a search without results',
    'searchProduct',
    { data: { query: 'x', results: 0 } },
    { event: 'searchProduct', searchTerm: 'x', results: false, resultsCount: 0 },
    { event: 'search', search_term: 'x', results: false, results_count: 0 },
  ],
  [
    'a product that is added to the cart',
    'addToCart',
    { products: inCart(milk(), 3, 2), data: { quantity: 1 } },
    { event: 'addToCart', ecommerce: { add: { actionField: { list: '/here' }, products: [older()] } } },
    { event: 'add_to_cart', ecommerce: { ...list, value: 4, items: [newer({ quantity: 1 })] } },
  ],
  [
    'a product that was already in the cart (no event)',
    'addToCart',
    { products, data: { quantity: 1 } },
    undefined,
    undefined,
    { cartUpdateComplete: false },
  ],
  [
    'the address step of the checkout',
    'checkout',
    { products, data: { step: 2, option: 'user address' } },
    {
      event: 'checkout',
      ecommerce: { checkout: { actionField: { step: 2, option: 'user address' }, products: [older({ position: 0 })] } },
    },
    [
      { event: 'begin_checkout', ecommerce: { value: 4, items: [newer()] } },
      { event: 'add_shipping_info', ecommerce: { value: 4, items: [newer()] } },
    ],
  ],
  [
    'the time step of the checkout (only in the older format)',
    'checkout',
    { products, data: { step: 3, option: 'time slot' } },
    expect.anything(),
    { skip: true },
  ],
  ['a checkout step without a name (only in the older format)', 'checkout', { products }, expect.anything(), undefined],
  [
    'an order that the back end also reports',
    'purchase',
    { products, purchase },
    {
      event: 'purchase',
      ecommerce: {
        purchase: {
          actionField: { id: '9', affiliation: 'Pickup', revenue: 12.01, tax: 0, shipping: 3, coupon: undefined },
          products: [older()],
        },
      },
    },
    {
      event: 'qv_purchase',
      ecommerce: {
        transaction_id: '9',
        value: 12.01,
        shipping_tier: 'Pickup',
        payment_type: 'bit',
        tax: 0,
        shipping: 3,
        items: [newer()],
      },
    },
    { serverEvents: { purchase: true } },
  ],
  ['an order without products (no event)', 'purchase', { purchase }, undefined, undefined],
  [
    'a product that is added to a shopping list',
    'addProductToWishlist',
    { wishListItem: milk() },
    { event: 'addProductToWishlist', addProductToWishlistProd: 'Milk' },
    { event: 'add_to_wishlist', ecommerce: { ...list, value: 4, items: [{ item_name: 'Milk', price: 4 }] } },
  ],
  [
    'a registration that the back end refused',
    'registrationFail',
    { data: { email: 'a@b.c', error: { response: { error: 'Taken' } } } },
    { event: 'registrationFail', registrationFailName: 'Taken', registrationFailEmail: 'a@b.c' },
    { event: 'sign_up_fail' },
  ],
  [
    'a contact message that fails without a response',
    'contactUsFail',
    { data: { error: new Error('Offline') } },
    { event: 'contactUsFail', contactUsFailName: 'Offline' },
    { event: 'contact_us_fail' },
  ],
  [
    'a tap on a recipe without a name',
    'promotionClick',
    { promotion: { id: 7, image: '/a.png' }, data: { type: 'recipe' } },
    {
      event: 'promotionClick',
      ecommerce: {
        promoClick: { promotions: [{ id: '7', name: 'Untitled recipe', creative: '/a.png', type: 'recipe' }] },
      },
      eventCallback: { event: 'recipe popup' },
    },
    {
      event: 'select_promotion',
      ecommerce: {
        promotion_id: '7',
        promotion_name: 'Untitled recipe',
        creative_name: '/a.png',
        creative_slot: 'recipe',
      },
    },
  ],
  [
    'a product that is added after a tap on an advertisement (no event)',
    'promotionClick',
    { promotion: '7' },
    undefined,
    undefined,
  ],
  [
    'a tap on a button',
    'selectContent',
    { data: button },
    { event: 'buttonClick', ...button },
    { event: 'select_content', content_type: 'click', content_category: 'button', content_label: 'Login to site' },
  ],
  [
    'a tap that opens a product page (only in the older format)',
    'selectContent',
    { data: page },
    { event: 'buttonClick', ...page },
    { skip: true },
  ],
  [
    'a tap on a category in the menu',
    'selectContent',
    { data: menu },
    { event: 'menuClick', menuCategory: 'Dairy' },
    { event: 'select_content', content_type: 'click', content_category: 'menu', content_label: 'Dairy' },
  ],
  [
    'a button with the action “Open” (no event)',
    'selectContent',
    { data: { ...button, action: 'Open' } },
    undefined,
    undefined,
  ],
  [
    'a page view',
    'pageView',
    {},
    { event: 'virtualPageview', pageLocation: '/here' },
    { event: 'virtual_page_view', page_location: '/here' },
  ],
])(
  'builds the analytics event, in the older and in the newer format, for %s',
  (_name, event, payload, inOlder, inNewer, changed) => {
    const before = structuredClone(payload);
    expect(build(Ga3, event, payload, changed)).toEqual(inOlder);
    expect(build(Ga4, event, payload, changed)).toEqual(inNewer);
    expect(payload).toEqual(before);
  },
);
