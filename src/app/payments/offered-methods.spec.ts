import type { CreditCard } from '../account/types';
import { isNonLoyaltyCardWarning } from './offered-methods';
import type { PaymentDetails } from './types';

const [own, club] = [{ id: 1 }, { id: 2, isLoyalty: true }] as CreditCard[];

it.each<[string, boolean, PaymentDetails, CreditCard[]]>([
  ['the club’s card', false, { paymentMethod: 'CreditCard', creditCard: club }, [own, club]],
  ['a card that isn’t the club’s', true, { paymentMethod: 'CreditCard', creditCard: own }, [own, club]],
  ['a card by a shopper without a club card', false, { paymentMethod: 'CreditCard', creditCard: own }, [own]],
  ['a wallet', true, { paymentMethod: 'PayPal', creditCard: club }, [own, club]],
  ['credit from the retailer', false, { paymentMethod: 'CustomerCredit' }, [own, club]],
])('an order paid with %s loses the loyalty club’s discounts: %s', (_, isLost, details, creditCards) => {
  expect(isNonLoyaltyCardWarning(details, { creditCards })).toBe(isLost);
});
