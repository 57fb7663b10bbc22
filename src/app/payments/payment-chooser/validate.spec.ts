import { ebtEligible } from '../../cart/ebt';
import type { CartLine, CartTotals } from '../../cart/types';
import type { PaymentDetails } from '../types';
import { findProblem } from './validate';

const creditCard = { id: 1, lastFourDigits: '4242', isActive: true };
const byCard: PaymentDetails = { paymentMethod: 'CreditCard', creditCard, isCvvShownForCheckout: true };
const needsCard = { msg: 'Credit card is required', selector: '#add_card' };
const atCvv = { selector: '#cvv' };
const byEbt: PaymentDetails = { paymentMethod: 'EBT', creditCard, ebtCard: { id: 2, lastFourDigits: '5555' } };
const byVoucher = (amount: number): PaymentDetails => ({
  paymentMethod: 'TavPlus',
  creditCard,
  tavPlusCard: { balance: 80, token: 't', amount },
});

/** Goods for 50 that food stamps pay, and 10 for the delivery. */
const cart = {
  total: {
    finalPriceWithTax: 50,
    serviceFee: { finalPriceWithTax: 0 },
    deliveryCost: { finalPriceWithTax: 10 },
  } as CartTotals,
  getEBTEligible: () =>
    ebtEligible([
      {
        finalPriceWithTaxForEbtEligibility: 50,
        finalPriceWithoutTax: 50,
        product: { branch: { isEbtEligible: true, isEbtCashEligible: true } },
      } as CartLine,
    ]),
};

it.each<[string, PaymentDetails, unknown, isOneTime?: boolean]>([
  ['nothing chosen', {}, { msg: 'Payment method is required' }],
  ['a card page comes later', { paymentMethod: 'CreditCard' }, undefined, true],
  ['no card', { paymentMethod: 'CreditCard' }, needsCard],
  [
    'a card that isn’t active',
    { ...byCard, creditCard: { ...creditCard, isActive: false } },
    { msg: 'Please activate credit card 4242 in order to continue', selector: '#add_card' },
  ],
  ['no CVV', byCard, atCvv],
  ['two digits', { ...byCard, cvv: '12' }, atCvv],
  ['five digits', { ...byCard, cvv: '12345' }, atCvv],
  ['letters', { ...byCard, cvv: '12a' }, atCvv],
  ['four digits', { ...byCard, cvv: '1234' }, undefined],
  ['no CVV wanted', { ...byCard, isCvvShownForCheckout: false }, undefined],
  ['EBT without any card', { paymentMethod: 'EBT' }, needsCard],
  [
    'EBT without its card',
    { paymentMethod: 'EBT', creditCard },
    { msg: 'Please choose an EBT card', selector: '#add_ebt_card' },
  ],
  [
    'EBT that pays nothing',
    { ...byEbt, ebt: { fsAmount: 0 } },
    { msg: 'Please enter EBT SNAP or EBT cash amount', selector: '#ebtFSAmount, #ebtCBAmount' },
  ],
  ['more stamps than fit', { ...byEbt, ebt: { fsAmount: 50.01 } }, { selector: '#ebtFSAmount' }],
  [
    'stamps and cash for the same goods',
    { ...byEbt, ebt: { fsAmount: 30, cbAmount: 30 } },
    { selector: '#ebtCBAmount' },
  ],
  ['all by stamps', { ...byEbt, ebt: { fsAmount: 50 } }, undefined],
  [
    'a voucher without its number',
    { ...byCard, paymentMethod: 'TavPlusLight' },
    { msg: 'Please choose a Tav Plus card', selector: '#add_voucher' },
  ],
  ['a voucher beyond the order', byVoucher(60.01), { selector: '#tavPlusAmount' }],
  ['a voucher for all', byVoucher(60), undefined],
  ['blanks for a credit number', { paymentMethod: 'StoreCredit', storeCredit: '  ' }, { selector: '#store_credit' }],
  ['no PayPal account', { paymentMethod: 'PayPal' }, { msg: 'No PayPal account', selector: '#add_paypal' }],
  ['payment by phone', { paymentMethod: 'CallCustomer' }, undefined],
])('%s', (_, details, problem, isOneTime = false) => {
  expect(findProblem(details, !isOneTime, cart)).toEqual(problem);
});
