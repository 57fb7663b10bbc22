import { PAYMENT_METHODS, type PaymentMethodName } from '../payments/methods';

const { CREDIT_CARD, EBT, BIT, I_CREDIT_MASTER_PASS } = PAYMENT_METHODS.NAMES;
const WALLETS: Partial<Record<PaymentMethodName, string>> = { [I_CREDIT_MASTER_PASS]: 'MasterPass', [BIT]: 'Bit' };

/** The last button leads to the page of a wallet or card. */
const paysAtOnce = (name: PaymentMethodName | undefined, isRememberCardsMode: boolean): boolean =>
  (!!name && name in WALLETS) || (!isRememberCardsMode && (name === CREDIT_CARD || name === EBT));

/** What the last button says. */
export function submitText(name: PaymentMethodName | undefined, isRememberCardsMode: boolean): string {
  if (!paysAtOnce(name, isRememberCardsMode)) return 'Place order';
  const wallet = WALLETS[name!];
  return wallet ? `Place order using ${wallet}` : 'Pay with credit card';
}
