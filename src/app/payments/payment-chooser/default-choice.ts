import type { CreditCard, PaypalAccount, UserSettings } from '../../account/types';
import type { PaymentDetails } from '../types';

/** The card to begin with: the one chosen before, the club's even before it is active, the default, or any active one. */
export function defaultCard(cards: CreditCard[] = [], previous?: CreditCard): CreditCard | undefined {
  return (
    cards.find(({ id, isActive }) => isActive && id === previous?.id) ??
    cards.find(({ isLoyalty }) => isLoyalty) ??
    cards.find(({ isActive, isDefault }) => isActive && isDefault) ??
    cards.find(({ isActive }) => isActive)
  );
}

/**
 * The accounts that can be charged, with the shopper's standing consent or with the one just given: those that are
 * listed, else the one with which the shopper paid last.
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

/** Chooses among the cards and accounts that the shopper has stored now. */
export function chooseStored(details: PaymentDetails, user: UserSettings): void {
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

/** The same once `reading` has brought them anew: a card that is new among them comes first. */
export async function chooseAfter(
  reading: Promise<unknown>,
  details: PaymentDetails,
  user: UserSettings,
): Promise<void> {
  const before = user.creditCards?.map(({ id }) => id) ?? [];
  await reading;
  const added = user.creditCards?.find(({ id, isActive }) => isActive && !before.includes(id));
  if (added) Object.assign(details, { creditCard: added, cvv: '' });
  chooseStored(details, user);
}
