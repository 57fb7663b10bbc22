import type { PaymentDetails } from '../payments/types';
import { findProblem } from './validate';

const creditCard = { id: 1, lastFourDigits: '4242', isActive: true };
const byCard: PaymentDetails = { paymentMethod: 'CreditCard', creditCard, isCvvShownForCheckout: true };
const needsCard = { msg: 'Credit card is required' };
const atCvv = { selector: '#cvv' };

it.each<[string, PaymentDetails, unknown, isOneTime?: boolean]>([
  ['nothing chosen', {}, { msg: 'Payment method is required' }],
  ['a card page comes later', { paymentMethod: 'CreditCard' }, undefined, true],
  ['no card', { paymentMethod: 'CreditCard' }, needsCard],
  [
    'a card that isn’t active',
    { ...byCard, creditCard: { ...creditCard, isActive: false } },
    { msg: 'Please activate credit card 4242 in order to continue' },
  ],
  ['no CVV', byCard, atCvv],
  ['two digits', { ...byCard, cvv: '12' }, atCvv],
  ['five digits', { ...byCard, cvv: '12345' }, atCvv],
  ['letters', { ...byCard, cvv: '12a' }, atCvv],
  ['four digits', { ...byCard, cvv: '1234' }, undefined],
  ['no CVV wanted', { ...byCard, isCvvShownForCheckout: false }, undefined],
  ['EBT without any card', { paymentMethod: 'EBT' }, needsCard],
  ['EBT without its card', { paymentMethod: 'EBT', creditCard }, { msg: 'Please choose an EBT card' }],
  [
    'a voucher without its number',
    { ...byCard, paymentMethod: 'TavPlusLight' },
    { msg: 'Please choose a Tav Plus card' },
  ],
  ['blanks for a credit number', { paymentMethod: 'StoreCredit', storeCredit: '  ' }, { selector: '#store_credit' }],
  ['no PayPal account', { paymentMethod: 'PayPal' }, { msg: 'No PayPal account' }],
  ['payment by phone', { paymentMethod: 'CallCustomer' }, undefined],
])('%s', (_, details, problem, isOneTime = false) => {
  expect(findProblem(details, !isOneTime)).toEqual(problem);
});
