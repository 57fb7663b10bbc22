import { setDisplay } from '../frame/filters/display';
import { EnLanguage } from '../translations/languages';
import { limitMessage } from './product-limit';

it.each([
  ['You have 5 products in your cart, and express delivery takes 3 at most.', undefined],
  ['No more than 3 by express delivery', 'No more than {max_cart} by {delivery type}'],
])('says how many products express delivery accepts: "%s"', (text, own) => {
  const productLimitInCart = JSON.stringify({
    itemLimitExceededWarning: { maxProduct: 3 },
    itemLimitExceededMessageAtCheckout: { popUpMessage: { 2: own } },
  });
  setDisplay({ language: EnLanguage, retailerCulture: 'en', retailer: { settings: { productLimitInCart } } });
  expect(limitMessage(5)).toBe(text);
});
