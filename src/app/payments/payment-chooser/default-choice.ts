import type { CreditCard, PaypalAccount, UserSettings } from '../../account/types';
import type { PaymentDetails } from '../types';

/**
 * Returns the credit card to preselect. The card chosen before comes first, if it is still active. Then come the
 * loyalty club's card, even if it isn't active, the default card, and any other active card.
 */
export function defaultCard(cards: CreditCard[] = [], previous?: CreditCard): CreditCard | undefined {
  return (
    cards.find(({ id, isActive }) => isActive && id === previous?.id) ??
    cards.find(({ isLoyalty }) => isLoyalty) ??
    cards.find(({ isActive, isDefault }) => isActive && isDefault) ??
    cards.find(({ isActive }) => isActive)
  );
}

/**
 * Returns the PayPal accounts that the retailer may charge. For some of them, the shopper has given a permanent
 * permission (`billingAgreement`). For the account `payerId`, they have allowed a single payment. If there is no such
 * account in the list, checks the account with which the shopper last paid.
 */
export function chargeableAccounts(
  { paypalAccounts = [], paypalAccount }: Pick<UserSettings, 'paypalAccounts' | 'paypalAccount'>,
  payerId?: string,
): PaypalAccount[] {
  const chargeable = (accounts: PaypalAccount[]) =>
    accounts.filter(each => each.billingAgreement || (payerId && each.payerId === payerId));
  const listed = chargeable(paypalAccounts);
  return listed.length || !paypalAccount ? listed : chargeable([paypalAccount]);
}

/**
 * Preselects a credit card, an EBT card and a PayPal account in `details`, out of those in the shopper's account. Keeps
 * the credit card and the PayPal account that were chosen before, if that is still possible.
 */
export function preselectStored(details: PaymentDetails, user: UserSettings): void {
  const card = defaultCard(user.creditCards, details.creditCard);
  if (card?.id !== details.creditCard?.id) details.cvv = '';
  details.creditCard = card;
  details.ebtCard = user.ebtCards?.[0];
  const accounts = chargeableAccounts(user, details.paypalPayerId);
  const isPrevious = ({ id }: PaypalAccount) => id === details.paypalAccount?.id;
  const hasConsented = ({ payerId }: PaypalAccount) => !!payerId && payerId === details.paypalPayerId;
  details.paypalAccount =
    accounts.find(isPrevious) ??
    accounts.find(hasConsented) ??
    accounts.find(({ isDefault }) => isDefault) ??
    accounts[0];
}

/**
 * Waits until `reading` has loaded the shopper's account again, and then preselects cards and a PayPal account in
 * `details`. Prefers a credit card that is new in the account.
 */
export async function preselectNewOrStored(
  reading: Promise<unknown>,
  details: PaymentDetails,
  user: UserSettings,
): Promise<void> {
  const before = user.creditCards?.map(({ id }) => id) ?? [];
  await reading;
  const added = user.creditCards?.find(({ id, isActive }) => isActive && !before.includes(id));
  if (added) Object.assign(details, { creditCard: added, cvv: '' });
  preselectStored(details, user);
}
