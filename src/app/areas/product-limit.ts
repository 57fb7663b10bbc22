import type { PerLanguage } from '../product/product';
import { display } from '../frame/filters/display';
import { translate } from '../frame/filters/translate';
import { tryParseJson } from '../frame/json';

/** How many products express delivery takes, and the retailer's own words for it. */
export interface ProductLimit {
  isActive?: boolean;
  itemLimitExceededWarning?: { maxProduct?: number; cartMessage?: PerLanguage<string> };
  itemLimitExceededMessageAtCheckout?: Partial<
    Record<'popUpTitle' | 'popUpMessage' | 'adjustCartButton' | 'scheduledDeliveryButton', PerLanguage<string>>
  >;
}

export const productLimit = (): ProductLimit =>
  tryParseJson<ProductLimit>(display.retailer?.settings?.productLimitInCart, {});

/** The retailer's own text in the current language, else the shop's. */
export function limitText(own: keyof Required<ProductLimit>['itemLimitExceededMessageAtCheckout'], text = ''): string {
  const texts = productLimit().itemLimitExceededMessageAtCheckout?.[own];
  return translate(texts?.[display.language.id] || text);
}

/** Express delivery within a sentence. */
export function expressName(): string {
  const text = translate('delivery_mode_2');
  return text[0].toLowerCase() + text.slice(1);
}

/** Says that express delivery takes fewer products than the cart has. */
export function limitMessage(total: number): string {
  const most = String(productLimit().itemLimitExceededWarning?.maxProduct ?? '');
  const text = limitText('popUpMessage', 'default_pop_up_message_limit_exceeded_{total}_{max_cart}_{delivery_type}');
  return text
    .replace(/\{(Product Amount in the Cart|total)\}/g, String(total))
    .replace(/\{(Product Amount Limit|max_cart)\}/g, most)
    .replace(/\{(delivery type|delivery_type)\}/g, expressName);
}
