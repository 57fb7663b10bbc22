import { ebtEligibleAmounts } from '../../cart/ebt';
import type { CartLine, CartTotals } from '../../cart/types';
import type { PaymentDetails } from '../types';
import { findPaymentProblem } from './validate';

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

/** A cart with products for 50, which food stamps can pay for, and a delivery fee of 10. */
const cart = {
  total: {
    finalPriceWithTax: 50,
    serviceFee: { finalPriceWithTax: 0 },
    deliveryCost: { finalPriceWithTax: 10 },
  } as CartTotals,
  getEBTEligible: () =>
    ebtEligibleAmounts([
      {
        finalPriceWithTaxForEbtEligibility: 50,
        finalPriceWithoutTax: 50,
        product: { branch: { isEbtEligible: true, isEbtCashEligible: true } },
      } as CartLine,
    ]),
};

it.each<[string, PaymentDetails, unknown, isOneTime?: boolean]>([
  ['requires a payment method', {}, { msg: 'Payment method is required' }],
  [
    'requires no stored card if the shopper enters their card on a later page',
    { paymentMethod: 'CreditCard' },
    undefined,
    true,
  ],
  ['requires a credit card', { paymentMethod: 'CreditCard' }, needsCard],
  [
    'refuses a card that isn’t active',
    { ...byCard, creditCard: { ...creditCard, isActive: false } },
    { msg: 'Please activate credit card 4242 in order to continue', selector: '#add_card' },
  ],
  ['requires a CVV', byCard, atCvv],
  ['refuses a CVV with two digits', { ...byCard, cvv: '12' }, atCvv],
  ['refuses a CVV with five digits', { ...byCard, cvv: '12345' }, atCvv],
  ['refuses a CVV with letters', { ...byCard, cvv: '12a' }, atCvv],
  ['accepts a CVV with four digits', { ...byCard, cvv: '1234' }, undefined],
  ['requires no CVV if the retailer’s settings hide it', { ...byCard, isCvvShownForCheckout: false }, undefined],
  ['requires a credit card in addition to EBT', { paymentMethod: 'EBT' }, needsCard],
  [
    'requires an EBT card for EBT',
    { paymentMethod: 'EBT', creditCard },
    { msg: 'Please choose an EBT card', selector: '#add_ebt_card' },
  ],
  [
    'requires an amount for EBT',
    { ...byEbt, ebt: { fsAmount: 0 } },
    { msg: 'Please enter EBT SNAP or EBT cash amount', selector: '#ebtFSAmount, #ebtCBAmount' },
  ],
  [
    'refuses more food stamps than the products cost',
    { ...byEbt, ebt: { fsAmount: 50.01 } },
    { selector: '#ebtFSAmount' },
  ],
  [
    'refuses food stamps and cash benefits for the same products',
    { ...byEbt, ebt: { fsAmount: 30, cbAmount: 30 } },
    { selector: '#ebtCBAmount' },
  ],
  ['accepts food stamps for all products', { ...byEbt, ebt: { fsAmount: 50 } }, undefined],
  [
    'requires the number of a voucher',
    { ...byCard, paymentMethod: 'TavPlusLight' },
    { msg: 'Please choose a Tav Plus card', selector: '#add_voucher' },
  ],
  ['refuses a voucher amount that exceeds the order', byVoucher(60.01), { selector: '#tavPlusAmount' }],
  ['accepts a voucher that pays the whole order', byVoucher(60), undefined],
  [
    'refuses a store credit number of only spaces',
    { paymentMethod: 'StoreCredit', storeCredit: '  ' },
    { selector: '#store_credit' },
  ],
  ['requires a PayPal account', { paymentMethod: 'PayPal' }, { msg: 'No PayPal account', selector: '#add_paypal' }],
  ['requires nothing more for payment by phone', { paymentMethod: 'CallCustomer' }, undefined],
])('the payment step %s', (_, details, problem, isOneTime = false) => {
  expect(findPaymentProblem(details, !isOneTime, cart)).toEqual(problem);
});
