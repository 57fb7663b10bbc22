import { Injectable, InjectionToken, NgZone, inject } from '@angular/core';
import type { Mixpanel } from 'mixpanel-browser';
import { Cart } from '../../cart/cart';
import { CART_LINE_TYPES } from '../../cart/enums';
import type { CartLine } from '../../cart/types';
import { Config } from '../../frame/config/config';
import { loadWithRetries } from '../../frame/later';
import { withoutSecrets } from '../../frame/routing/without-secrets';
import { Events } from '../../frame/events';
import { wait } from '../../frame/wait';
import type { Product } from '../../product/product';
import { Consent } from '../consent';
import { injectAnalyticsLocals } from './locals';

/** Loads the Mixpanel library. */
export const MIXPANEL = new InjectionToken('mixpanel', {
  providedIn: 'root',
  factory: () => (): Promise<Library> =>
    loadWithRetries(() => import('mixpanel-browser/dist/mixpanel-core.cjs').then(m => m.default)),
});
type Library = Pick<Mixpanel, 'identify' | 'init' | 'register' | 'reset' | 'set_config' | 'track'>;

type Properties = Record<string, unknown>;
interface Place {
  source?: string;
  index?: number;
}

const UNSET = 'Not Set Yet';
/** Ids of languages. Product names are reported in the first one that has a name: English, then Hebrew, and so on. */
const LANGUAGES = [2, 1, 3, 4, 5, 6];
const { COUPON, DELIVERY } = CART_LINE_TYPES;

/** Reports to the retailer's Mixpanel project what the shopper looks at and does with the cart. */
@Injectable({ providedIn: 'root' })
export class QvMixPanel {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly consent = inject(Consent);
  private readonly events = inject(Events);
  private readonly load = inject(MIXPANEL);
  private readonly locals = injectAnalyticsLocals();
  private readonly zone = inject(NgZone);
  private library?: Library;

  /** Starts reporting. Does nothing if the retailer has no Mixpanel project, or if the shopper's consent is missing. */
  async init(): Promise<void> {
    const { mixPanelProjectToken: token } = this.config.retailer?.settings ?? {};
    if (this.library || !token || !this.consent.mayRecord()) return;
    const library = await this.load();
    if (this.library) return;
    this.library = library;
    const hooks = {
      on_track: (event: string, properties: Properties) => [event, removeSecrets(properties)],
      before_send_people: removeSecrets,
    };
    const hasSecrets = [location.href, document.referrer].some(address => withoutSecrets(address) !== address);
    // Keeps the library's timers from triggering Angular's change detection.
    this.zone.runOutsideAngular(() => {
      library.init(token, { track_pageview: 'full-url', ...(hasSecrets && { hooks }) });
      // Removes secrets from later URLs, even if the current one contains none.
      library.set_config({ hooks });
    });
    this.listenToEvents();
  }

  private listenToEvents(): void {
    const { events } = this;
    const identify = () => {
      const { userId, username: userName } = this.locals();
      if (!userId) return;
      this.library!.register({ userName });
      this.library!.identify(String(userId));
    };
    events.on('loginForAnalyticServiceProvider', () => {
      if (this.locals().userId) this.track('sign in');
      identify();
    });
    // Without this, the next shopper on this device might count as the same person.
    events.on('logout', () => this.library!.reset());
    events.on('login', identify);
    events.on('productPage.open', ({ product, itemsData = {} }) => {
      const shown = { ...productProperties(product), ...positionOf(itemsData) };
      const { source, searchTerm = UNSET, resultsCount = UNSET } = itemsData;
      this.track('Product Details Page Viewed', { ...shown, ...sourceOf(itemsData) });
      if (source !== 'Autocomplete Results') return;
      const search = { 'Search Term': searchTerm, 'Search Results Count': resultsCount };
      this.track('Autocomplete Search Result Clicked', { ...shown, ...search });
    });
    events.on('cart.lines.add', ({ lines, ...place }) => {
      const line = getOnlyLine(lines);
      if (!line) return;
      const { product, quantity } = line;
      if (isCoupon(line)) {
        const coupon = { 'Coupon Name': nameOf(product), 'Coupon ID': product.id };
        return this.track('Coupons Applied to Cart', { ...coupon, ...sourceOf(place) });
      }
      const tags = product.productTags ?? product.productTagsData?.map(({ id }) => id) ?? [];
      this.track('Product Added to Cart', {
        ...productProperties(product),
        ...positionOf(place),
        Quantity: quantity,
        'Product with Special indication': !!product.branch?.specials?.length,
        'Product Tags Ids': tags.join(','),
        ...sourceOf(place),
      });
    });
    events.on('cart.lines.remove', async ({ lines }) => {
      const line = getOnlyLine(lines);
      if (!line || isCoupon(line)) return;
      // The cart calculates its totals without this line only after the event.
      await wait(0);
      const { finalPriceForView, finalPriceWithTax } = this.cart.total;
      const value = finalPriceForView || finalPriceWithTax;
      this.track('Product Removed from Cart', {
        ...productProperties(line.product),
        'Cart Value After Removal': value,
      });
    });
    events.on('cart.lines.quantityChanged.click', ({ lines, direction, ...place }) => {
      const line = getOnlyLine(lines);
      if (!line || isCoupon(line)) return;
      const change = direction === 'decrease' ? 'Quantity Decreased' : 'Quantity Increased';
      this.track(change, { ...productProperties(line.product), Quantity: line.quantity, ...sourceOf(place) });
    });
    events.on('setSoldBy', ({ cartLine, ...place }) => {
      const { product } = cartLine as Partial<CartLine>;
      if (product?.id) this.track('Change Units', { 'Product ID': product.id, ...sourceOf(place) });
    });
  }

  private track(event: string, properties?: Properties): void {
    this.zone.runOutsideAngular(() => this.library!.track(event, properties));
  }
}

/** Removes secrets, such as login tokens, from the URLs among the values. */
const removeSecrets = (properties: Properties): Properties =>
  Object.fromEntries(Object.entries(properties).map(([name, value]) => [name, removeSecretsFromValue(value)]));

function removeSecretsFromValue(value: unknown): unknown {
  if (typeof value === 'string') return withoutSecrets(value);
  return (value as object | null)?.constructor === Object ? removeSecrets(value as Properties) : value;
}

const sourceOf = ({ source = UNSET }: Place): Properties => ({ Source: source });

const positionOf = ({ index }: Place): Properties => (index === undefined ? {} : { 'Product Position': index + 1 });

const productProperties = (product: Product): Properties => ({
  'Product Name': nameOf(product),
  'Product ID': product.id,
});

function nameOf({ names, localName }: Product): string {
  const short = LANGUAGES.map(id => names?.[id]?.short).find(Boolean);
  return (names ? short : localName) || 'Undefined';
}

/**
 * Returns the line if it is the only one, and isn't the delivery fee. A change of several lines at once isn't reported.
 */
function getOnlyLine(lines: CartLine[]): CartLine | undefined {
  const [line] = lines;
  return lines.length === 1 && line.id && line.product.id && line.type !== DELIVERY ? line : undefined;
}

const isCoupon = ({ type, product }: CartLine): boolean => type === COUPON && !!product.isCoupon;
