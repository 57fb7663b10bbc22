import { settings } from '../frame/filters/settings';
import { translate } from '../frame/filters/translate';

/** A text in the current language, with the retailer's own word for the cart. */
export const cartText = (text: string): string =>
  translate(text).replaceAll('{cart}', translate(settings.retailer?.settings?.setCartNameToBasket || 'cart'));
