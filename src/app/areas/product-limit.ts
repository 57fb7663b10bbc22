import type { PerLanguage } from '../product/product';
import { display } from '../frame/filters/display';
import { translate } from '../frame/filters/translate';
import { tryParseJson } from '../frame/json';

/** How many products express delivery accepts, and the retailer's own texts about this limit. */
export interface ProductLimit {
  isActive?: boolean;
  itemLimitExceededWarning?: { maxProduct?: number; cartMessage?: PerLanguage<string> };
  itemLimitExceededMessageAtCheckout?: Partial<
    Record<'popUpTitle' | 'popUpMessage' | 'adjustCartButton' | 'scheduledDeliveryButton', PerLanguage<string>>
  >;
}

export const productLimit = (): ProductLimit =>
  tryParseJson<ProductLimit>(display.retailer?.settings?.productLimitInCart, {});

/** Returns how many products express delivery accepts. Returns `Infinity` if the limit is missing or switched off. */
export function mostExpressProducts(): number {
  const { isActive, itemLimitExceededWarning } = productLimit();
  return (isActive && itemLimitExceededWarning?.maxProduct) || Infinity;
}

/** Returns the retailer's own text in the current language, or else the translation of `text`. */
export function limitText(own: keyof Required<ProductLimit>['itemLimitExceededMessageAtCheckout'], text = ''): string {
  const texts = productLimit().itemLimitExceededMessageAtCheckout?.[own];
  return translate(texts?.[display.language.id] || text);
}

/** Returns the translated name of express delivery. The first letter is in lower case, for use within a sentence. */
export function expressName(): string {
  const text = translate('delivery_mode_2');
  return text[0].toLowerCase() + text.slice(1);
}

/** Returns the message for a cart with more products than express delivery accepts. */
export function limitMessage(total: number): string {
  const most = String(productLimit().itemLimitExceededWarning?.maxProduct ?? '');
  const text = limitText('popUpMessage', 'default_pop_up_message_limit_exceeded_{total}_{max_cart}_{delivery_type}');
  return text
    .replace(/\{(Product Amount in the Cart|total)\}/g, String(total))
    .replace(/\{(Product Amount Limit|max_cart)\}/g, most)
    .replace(/\{(delivery type|delivery_type)\}/g, expressName);
}
