import { isNamedContent } from './ga3';
import type { Built, EventBuilder, EventProduct, PreparedEvent } from './types';

type Numbers = Pick<EventProduct, 'price' | 'quantity'> & { discount?: number };

/**
 * Returns a product's price, discount and quantity for an event. If the event is about a change of the cart, only the
 * added or removed quantity counts.
 */
function priceAndQuantity(event: string, product: EventProduct): Numbers {
  const { price, currentDiscount: discount, quantity, cartQuantity } = product;
  const inCart = { price: product.pricePerCartQuantity, discount: product.currentDiscountPerCartQuantity };
  if (event === 'addToCart' || event === 'removeFromCart') return { ...inCart, quantity: cartQuantity };
  return event === 'checkout' || event === 'purchase' ? { ...inCart, quantity } : { price, discount, quantity };
}

/** Uses the path of the screen's URL as the name of the list that contains the product. */
const listFields = ({ data }: PreparedEvent) => ({ item_list_name: data.location, item_list_id: data.location });

function buildProductView(event: string, prepared: PreparedEvent): Built {
  const { products: items, values } = prepared;
  return items && values && { event, ecommerce: { ...listFields(prepared), value: values.itemValue, items } };
}

function buildCartChange(event: string, { data, products: items, values }: PreparedEvent, list = {}): Built {
  if (!items || !values || !data.cartUpdateComplete) return undefined;
  const quantity = items[0].quantity || data.quantity;
  if (!quantity) return undefined;
  items[0].quantity = quantity;
  return { event, ecommerce: { ...list, value: values.cartItemValue, items } };
}

/** The events for each step of the checkout. A step with an empty list has no event. */
const STEPS: Record<string, string[]> = {
  'cart summary': ['view_cart'],
  'user address': ['begin_checkout', 'add_shipping_info'],
  'user address and time slot': ['begin_checkout', 'add_shipping_info'],
  'time slot': [],
  'payment details': ['add_payment_info'],
  'payment summary': [],
};

/** Builds analytics events in the newer format, "ga4". The older format is built by `Ga3`. */
export const Ga4: EventBuilder = {
  CUSTOM_PARAMS: [
    'content_type',
    'content_category',
    'content_label',
    'club_member_amount',
    'search_term',
    'results',
    'results_count',
    'page_location',
    'is_first',
    'purchase_counter',
    'foreign_id',
    'branch_id',
  ],

  prepareProduct(event, product) {
    const { price, discount, quantity } = priceAndQuantity(event, product);
    if (!product.productName || !product.price) return undefined;
    return {
      item_name: product.productName,
      item_id: product.id,
      affiliation: product.affiliation,
      coupon: product.coupon,
      discount,
      index: product.currentProductPosition,
      item_brand: product.brandName,
      item_category: product.category,
      item_list_name: product.addedFrom,
      item_list_id: product.addedFrom,
      item_weight: product.itemWeight,
      price: price ?? 0,
      quantity,
    };
  },
  preparePromotion: ({ id, creativeName, creativeUrl, type }) =>
    id
      ? { promotion_id: id, promotion_name: creativeName, creative_name: creativeUrl, creative_slot: type }
      : undefined,
  prepareWishListItem: ({ name, price }) => (name ? { item_name: name, price } : undefined),

  productImpressions: prepared =>
    prepared.products && { event: 'view_item_list', ecommerce: { ...listFields(prepared), items: prepared.products } },
  productDetail: prepared => buildProductView('view_item', prepared),
  productClick: prepared => buildProductView('select_item', prepared),
  searchProduct: ({ data: { searchTerm, resultsCount = 0 } }) =>
    searchTerm
      ? { event: 'search', search_term: searchTerm, results: resultsCount > 0, results_count: resultsCount }
      : undefined,
  addToCart: prepared => buildCartChange('add_to_cart', prepared, listFields(prepared)),
  removeFromCart: prepared => buildCartChange('remove_from_cart', prepared),
  checkout({ data: { option = '' }, products: items, values }) {
    const names = STEPS[option];
    if (!items || !values || !names) return undefined;
    const events = names.map(event => ({ event, ecommerce: { value: values.checkoutValue, items } }));
    return events.length ? events : { skip: true };
  },
  purchase({ data, purchase, products: items }) {
    if (!items || !purchase?.id) return undefined;
    const { id, revenue, shippingTier, paymentType, tax, shipping, coupon } = purchase;
    const event = {
      event: data.serverEvents.purchase ? 'qv_purchase' : 'purchase',
      ecommerce: {
        transaction_id: id,
        value: revenue,
        shipping_tier: shippingTier,
        payment_type: paymentType,
        tax,
        shipping,
        coupon,
        items,
      },
    };
    // Removes the fields that are undefined.
    return JSON.parse(JSON.stringify(event)) as typeof event;
  },
  clubMembersUse: ({ data }) => ({ event: 'club_member_use', club_member_amount: data.clubMemberAmount }),
  addProductToWishlist(prepared) {
    const item = prepared.wishListItem as { price?: number } | undefined;
    const ecommerce = { ...listFields(prepared), value: item?.price, items: [item] };
    return item && { event: 'add_to_wishlist', ecommerce };
  },

  loginView: () => ({ event: 'login_view' }),
  loginSuccess: () => ({ event: 'login' }),
  loginFail: () => ({ event: 'login_fail' }),
  registrationView: () => ({ event: 'sign_up_view' }),
  registrationSuccess: () => ({ event: 'sign_up' }),
  registrationFail: () => ({ event: 'sign_up_fail' }),
  contactUsView: () => ({ event: 'contact_us_view' }),
  contactUsSuccess: () => ({ event: 'contact_us' }),
  contactUsFail: () => ({ event: 'contact_us_fail' }),

  promotionView: ({ promotion }) => promotion && { event: 'view_promotion', ecommerce: { ...promotion } },
  promotionClick: ({ promotion }) => promotion && { event: 'select_promotion', ecommerce: { ...promotion } },
  selectContent(prepared) {
    const { category, action, label } = prepared.data;
    // Opening a product page is already reported as `select_item` and `view_item`.
    if (label === 'Open Product Page') return { skip: true };
    if (!isNamedContent(prepared)) return undefined;
    return {
      event: 'select_content',
      content_type: action!.toLowerCase(),
      content_category: category!.toLowerCase(),
      content_label: label,
    };
  },
  pageView: ({ data }) => ({ event: 'virtual_page_view', page_location: data.location }),

  enrichEvents(events, { currencyCode, userEmail, userId, isFirst, purchaseCounter, foreignId, branchId }) {
    for (const event of events) {
      if (event.ecommerce) event.ecommerce['currency'] = currencyCode;
      Object.assign(event, {
        user_email: userEmail,
        user_id: userId,
        is_first: isFirst,
        purchase_counter: purchaseCounter,
        foreign_id: foreignId,
        branch_id: branchId,
      });
    }
  },
};
