import type { CreditCard } from '../account/types';
import { isNonLoyaltyCardWarning } from './offered-methods';
import type { PaymentDetails } from './types';

const [own, club] = [{ id: 1 }, { id: 2, isLoyalty: true }] as CreditCard[];

it.each<[string, boolean, PaymentDetails, CreditCard[]]>([
  [
    'keeps the loyalty club’s discounts if it is paid with the club’s card',
    false,
    { paymentMethod: 'CreditCard', creditCard: club },
    [own, club],
  ],
  [
    'loses the loyalty club’s discounts if it is paid with another card',
    true,
    { paymentMethod: 'CreditCard', creditCard: own },
    [own, club],
  ],
  [
    'keeps the loyalty club’s discounts if the shopper has no card of the club',
    false,
    { paymentMethod: 'CreditCard', creditCard: own },
    [own],
  ],
  [
    'loses the loyalty club’s discounts if it is paid with PayPal',
    true,
    { paymentMethod: 'PayPal', creditCard: club },
    [own, club],
  ],
  [
    'keeps the loyalty club’s discounts if it is paid on the retailer’s credit',
    false,
    { paymentMethod: 'CustomerCredit' },
    [own, club],
  ],
])('an order %s', (_, isLost, details, creditCards) => {
  expect(isNonLoyaltyCardWarning(details, { creditCards })).toBe(isLost);
});
