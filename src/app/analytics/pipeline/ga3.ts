import type { Built, EventBuilder, PreparedEvent } from './types';

const CALLBACKS: Record<string, string> = {
  video: 'video playback',
  banner: 'banner click',
  recipe: 'recipe popup',
};

/** Whether the event is a click on a named button, link or menu entry, or the opening of a named dialog. */
export const isNamedContent = ({ data: { label, action, category = '' } }: PreparedEvent): boolean =>
  !!label &&
  ((action === 'Click' && ['Button', 'Link', 'Menu'].includes(category)) ||
    (action === 'Open' && category === 'Dialog'));

function buildCartChange({ data, products }: PreparedEvent, ecommerce: (products: unknown[]) => object): Built {
  if (!products || !data.quantity || !data.cartUpdateComplete) return undefined;
  products[0].quantity = data.quantity;
  return { event: data.event, ecommerce: { ...ecommerce(products) } };
}

/** Builds events in the older format, that of enhanced e-commerce. */
export const Ga3: EventBuilder = {
  CUSTOM_PARAMS: [
    'category',
    'action',
    'label',
    'clubMemberAmount',
    'addProductToWishlistProd',
    'searchTerm',
    'results',
    'resultsCount',
    'pageLocation',
    'isFirst',
    'purchaseCounter',
  ],

  prepareProduct(_event, product) {
    const { productName: name, price, quantity, addedFrom } = product;
    if (!name || !price) return undefined;
    return {
      name,
      id: product.id,
      price,
      brand: product.brandName,
      category: product.category,
      discount: product.currentDiscount,
      discountPrecent: product.currentDiscountPrecent,
      position: product.currentProductPosition,
      ...(quantity !== undefined && quantity >= 0 && { quantity }),
      ...(addedFrom && { addedFrom }),
    };
  },
  preparePromotion: ({ id, creativeName: name, creativeUrl: creative, type }) =>
    id ? { id, name, creative, type } : undefined,
  prepareWishListItem: ({ name }) => name,

  productImpressions: ({ products }) =>
    products && { event: 'productImpressions', ecommerce: { impressions: products } },
  productDetail: ({ data, products }) =>
    products && {
      event: 'productDetail',
      ecommerce: { detail: { actionField: { list: data.location }, products } },
    },
  productClick: ({ data, products }) =>
    products && { event: 'productClick', ecommerce: { click: { actionField: { list: data.location }, products } } },
  searchProduct: ({ data: { searchTerm, resultsCount = 0 } }) =>
    searchTerm ? { event: 'searchProduct', searchTerm, results: resultsCount > 0, resultsCount } : undefined,
  addToCart: prepared =>
    buildCartChange(prepared, products => ({ add: { actionField: { list: prepared.data.location }, products } })),
  removeFromCart: prepared => buildCartChange(prepared, products => ({ remove: { products } })),
  checkout: ({ data: { step, option }, products }) =>
    products && { event: 'checkout', ecommerce: { checkout: { actionField: { step, option }, products } } },
  purchase({ purchase, products }) {
    if (!products || !purchase?.id) return undefined;
    const { id, shippingTier: affiliation, revenue, tax, shipping, coupon } = purchase;
    const actionField = { id, affiliation, revenue, tax, shipping, coupon };
    return { event: 'purchase', ecommerce: { purchase: { actionField, products } } };
  },
  clubMembersUse: ({ data: { clubMemberAmount } }) => ({ event: 'clubMembersUse', clubMemberAmount }),
  addProductToWishlist: ({ wishListItem }) =>
    wishListItem ? { event: 'addProductToWishlist', addProductToWishlistProd: wishListItem } : undefined,

  loginView: () => ({ event: 'loginView' }),
  loginSuccess: () => ({ event: 'loginSuccess' }),
  loginFail: ({ data }) => ({ event: 'loginFail', loginFailName: 'Login failure', loginFailEmail: data.email }),
  registrationView: () => ({ event: 'registrationView' }),
  registrationSuccess: () => ({ event: 'registrationSuccess' }),
  registrationFail: ({ data: { email, error } }) => ({
    event: 'registrationFail',
    registrationFailName: error,
    registrationFailEmail: email,
  }),
  contactUsView: () => ({ event: 'contactUsView' }),
  contactUsSuccess: () => ({ event: 'contactUsSuccess' }),
  contactUsFail: ({ data }) => ({ event: 'contactUsFail', contactUsFailName: data.error }),

  promotionView: ({ promotion }) =>
    promotion && { event: 'promotionView', ecommerce: { promoView: { promotions: [promotion] } } },
  promotionClick: ({ data: { type = '' }, promotion }) =>
    promotion && {
      event: 'promotionClick',
      ecommerce: { promoClick: { promotions: [promotion] } },
      eventCallback: { event: CALLBACKS[type] ?? '' },
    },
  selectContent(prepared) {
    const { category, action, label } = prepared.data;
    if (!isNamedContent(prepared)) return undefined;
    if (category === 'Menu') return { event: 'menuClick', menuCategory: label };
    return { event: 'buttonClick', category, action, label };
  },
  pageView: ({ data }) => ({ event: 'virtualPageview', pageLocation: data.location }),

  enrichEvents(events, { currencyCode, userEmail, userId, isFirst, purchaseCounter }) {
    for (const event of events) {
      if (event.ecommerce) event.ecommerce['currencyCode'] = currencyCode;
      Object.assign(event, { userEmail, userId, isFirst, purchaseCounter });
    }
  },
};
