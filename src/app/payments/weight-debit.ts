import type { MDesign } from '../frame/dialogs/m-design';

/** Explains the deposit that an EBT card pays for weighed products. */
export const showWeightDebitDialog = (design: MDesign): Promise<void> =>
  design.alert({
    title: 'Weight debit',
    content: [
      'Products purchased by weight.',
      'When purchasing weighted products with SNAP, a 10% surcharge will be added to your order total. This amount will cover any possible overage from the ordered weight versus the final weight based on what was available to be collected.',
      'Any refund due because of this added amount will be refunded to your EBT card once the order is finalized.',
    ],
    buttonText: 'Close',
    clickOutsideToClose: false,
  });
