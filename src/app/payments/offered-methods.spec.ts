import type { CreditCard } from '../account/types';
import { isNonLoyaltyCardWarning } from './offered-methods';
import type { PaymentDetails } from './types';

const [own, club] = [{ id: 1 }, { id: 2, isLoyalty: true }] as CreditCard[];

it.each<[string, boolean, PaymentDetails, CreditCard[]]>([
  ['the club’s card', false, { paymentMethod: 'CreditCard', creditCard: club }, [own, club]],
  ['another card', true, { paymentMethod: 'CreditCard', creditCard: own }, [own, club]],
  ['another card by who has none of the club’s', false, { paymentMethod: 'CreditCard', creditCard: own }, [own]],
  ['a wallet', true, { paymentMethod: 'PayPal', creditCard: club }, [own, club]],
  ['credit from the retailer', false, { paymentMethod: 'CustomerCredit' }, [own, club]],
])('an order paid with %s loses the club’s discounts: %s', (_, isLost, details, creditCards) => {
  expect(isNonLoyaltyCardWarning(details, { creditCards })).toBe(isLost);
});
