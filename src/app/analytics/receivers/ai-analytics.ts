import { Injectable, inject } from '@angular/core';
import { Api } from '../../frame/api/api';
import { Events } from '../../frame/events';
import { loadScript } from '../../frame/load-script';
import { quietly } from '../../frame/quietly';
import { injectAnalyticsLocals } from './locals';

interface Widget {
  setCustomerData(data: { customerId: string; email: string | null }): void;
  setProducts(ids: (number | string)[]): void;
  setCategories(names: (string | undefined)[]): void;
  events: {
    sendEvent(name: string, data: object): void;
    conversion(cart: object, orderId: number, total: number): void;
    addToWishlist(productId: number): void;
  };
}

type Call = () => void;

declare global {
  /** The personalisation widget. Until its script has loaded, this is a function that queues the calls. */
  var predictlApi: (((call: Call) => void) & { or?: Call[] } & Partial<Widget>) | undefined;
}

interface ProviderData {
  selectedProviderId?: number | null;
  fields?: { storeId?: { value: number | string } };
}

/** Id of the provider whose personalisation widget this service uses. */
const WIDGET_PROVIDER = 2;

/**
 * Reports what the shopper searches for and buys to a personalisation widget, if the retailer uses that widget's
 * provider.
 */
@Injectable({ providedIn: 'root' })
export class QvAIAnalyticService {
  private readonly api = inject(Api);
  private readonly events = inject(Events);
  private readonly locals = injectAnalyticsLocals();

  async init(): Promise<void> {
    // `qv.personalisation` is the URL of the personalisation widget's script. Shops without this widget have none.
    if (!qv.personalisation) return;
    const { languageId } = this.locals();
    const url = '/v2/retailers/:rid/analytic-services/getSelectedAnalyticServiceProviderData';
    let provider: ProviderData;
    try {
      provider = await this.api.request<ProviderData>(
        { url },
        { id: 'qvAnalyticServiceProvider', fireAndForgot: true },
      );
    } catch (error) {
      console.error(error);
      return;
    }
    const storeId = provider.fields?.storeId?.value;
    if (provider.selectedProviderId !== WIDGET_PROVIDER || !storeId) return;
    const calls: Call[] = [];
    globalThis.predictlApi ??= Object.assign((call: Call) => void calls.push(call), { or: calls });
    // Ignores errors, because some browsers block this script.
    quietly(loadScript(`${qv.personalisation}?c=${encodeURIComponent(storeId)}`));
    this.listenToEvents(languageId, readLandingParams());
  }

  private listenToEvents(
    languageId: number,
    { utm_source: source, utm_campaign_id: campaign }: Record<string, string>,
  ): void {
    const { events } = this;
    events.on('loginForAnalyticServiceProvider', () => this.sendCustomer());
    events.on('firstCheckout', () => {
      reportEvent('checkout', { type: 'cartPage' });
      this.sendCustomer();
    });
    events.on('finalCheckout', ({ orderId, total, items, sourceType, sourceValue }) =>
      reportEvent('conversion', {
        cartProducts: items,
        orderId,
        totalPrice: roundAmount(total),
        sourceType,
        sourceValue,
      }),
    );
    events.on('productPage', id => id !== undefined && callWidget(widget => widget.setProducts([id])));
    events.on('categoryPage', path =>
      callWidget(widget => widget.setCategories(path.map(({ names }) => names[languageId]))),
    );
    events.on('productSearch', ({ query, productIds: products, filters }) => {
      const { categoryFilters: categories, productTags, brandFilters } = filters;
      reportEvent('searchAndFilter', { query, products, categories, productTags, brandFilters });
    });
    events.on('orderCanceled', id => callWidget(widget => widget.events.conversion({}, id, 0)));
    events.on('cartCleared', cartId => {
      const { userId: customerId } = this.locals();
      if (customerId && cartId) reportEvent('clearCart', { customerId, cartId });
    });
    events.on('contactUs', ({ email, fullName }) =>
      reportEvent('contactCS', { flag: 'true', userEmail: email, userName: fullName }),
    );
    events.on('loyaltyClubRegistration', customerId => reportEvent('clubMembershipReg', { customerId }));
    events.on('customerRegistration', ({ id, email }) => {
      const [sourceType, sourceValue] = source ? [source, campaign] : ['internal', 'Registration'];
      reportEvent('newUserRegistration', { using: 'onsite', customerId: id, email, sourceType, sourceValue });
      callWidget(widget => widget.setCustomerData({ customerId: String(id), email }));
    });
    events.on('cart.lines.added', ({ productId, quantity, unitPrice, sourceType, sourceValue, cartId }) =>
      reportEvent('addToCart', {
        productId,
        quantity,
        unitPrice: roundAmount(unitPrice),
        sourceType,
        sourceValue,
        cartId,
      }),
    );
    events.on('cart.lines.removed', ({ productId, quantity, cartId }) =>
      reportEvent('removeFromCart', { productId, quantity, cartId }),
    );
    events.on('cart.lines.added.to.mylist', ids => {
      for (const id of ids) if (id) callWidget(widget => widget.events.addToWishlist(id));
    });
  }

  private sendCustomer(): void {
    const { userId, username: email } = this.locals();
    if (userId) callWidget(widget => widget.setCustomerData({ customerId: String(userId), email }));
  }
}

/** Passes the widget to `call`, now or as soon as its script has loaded. */
const callWidget = (call: (widget: Widget) => void): void =>
  globalThis.predictlApi!(() => call(globalThis.predictlApi as unknown as Widget));

const reportEvent = (name: string, data: object): void => callWidget(widget => widget.events.sendEvent(name, data));

/** Rounds an amount to five decimal places, if it has more. */
const roundAmount = (amount: number): number | string =>
  (String(amount).split('.')[1]?.length ?? 0) > 5 ? amount.toFixed(5) : amount;

/**
 * Returns the parameters of the URL, which may name the campaign that has led the shopper here. Returns none if the
 * shopper comes from another page of this shop.
 */
function readLandingParams(): Record<string, string> {
  const { referrer } = document;
  if (referrer && referrer !== location.href && referrer.includes(location.hostname)) return {};
  const pairs = location.search.slice(1).split('&');
  return Object.fromEntries(pairs.map(pair => pair.split('=')).map(([name, value = '']) => [name, value]));
}
