import { setDisplay } from '../frame/filters/display';
import { EnLanguage } from '../translations/languages';
import { limitMessage, mostExpressProducts } from './product-limit';

function setLimit(limit: object): void {
  const productLimitInCart = JSON.stringify({ itemLimitExceededWarning: { maxProduct: 3 }, ...limit });
  setDisplay({ language: EnLanguage, retailerCulture: 'en', retailer: { settings: { productLimitInCart } } });
}

it.each([
  ['You have 5 products in your cart, and express delivery takes 3 at most.', undefined],
  ['No more than 3 by express delivery', 'No more than {max_cart} by {delivery type}'],
])('says how many products express delivery accepts: "%s"', (text, own) => {
  setLimit({ itemLimitExceededMessageAtCheckout: { popUpMessage: { 2: own } } });
  expect(limitMessage(5)).toBe(text);
});

it.each([
  [3, true],
  [Infinity, false],
])('express delivery accepts %s products if the limit’s `isActive` is %s', (most, isActive) => {
  setLimit({ isActive });
  expect(mostExpressProducts()).toBe(most);
});
