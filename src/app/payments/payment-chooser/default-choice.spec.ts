import type { CreditCard } from '../../account/types';
import { chargeableAccounts, preselectStored, defaultCard } from './default-choice';

const card = (id: number, flags: Partial<CreditCard> = {}): CreditCard => ({
  id,
  lastFourDigits: `000${id}`,
  isActive: true,
  ...flags,
});
const active = card(1);
const preferred = card(2, { isDefault: true });
const club = card(3, { isLoyalty: true, isActive: false });

it.each([
  ['the card that the shopper chose earlier in this checkout', [active, preferred, club], active, active],
  ['the club’s card, even if it isn’t active', [active, preferred, club], undefined, club],
  [
    'the club’s card if the card chosen earlier isn’t active',
    [card(1, { isActive: false }), preferred, club],
    active,
    club,
  ],
  ['the default card if the card chosen earlier was deleted', [active, preferred], card(9), preferred],
  [
    'any active card if the default card isn’t active',
    [card(4, { isActive: false, isDefault: true }), active],
    undefined,
    active,
  ],
  ['no card if none is active', [card(4, { isActive: false })], undefined, undefined],
])('the payment step preselects %s', (_, cards, previous, chosen) => {
  expect(defaultCard(cards, previous)).toEqual(chosen);
});

it('offers only PayPal accounts that the shopper has allowed the retailer to charge', () => {
  const paypalAccounts = [
    { id: 1, email: 'a' },
    { id: 2, email: 'b', billingAgreement: 'B-1' },
    { id: 3, email: 'c', payerId: 'P3' },
  ];
  const ids = (...given: Parameters<typeof chargeableAccounts>) => chargeableAccounts(...given).map(({ id }) => id);
  const paypalAccount = { id: 4, email: 'd', billingAgreement: 'B-4' };
  expect(ids({ paypalAccounts, paypalAccount })).toEqual([2]);
  expect(ids({ paypalAccounts }, 'P3')).toEqual([2, 3]);
  expect(ids({ paypalAccounts: [], paypalAccount })).toEqual([4]);
});

it('keeps the PayPal account that the shopper chose, as long as it can be charged', () => {
  const [usual, other] = [
    { id: 1, email: 'a', billingAgreement: 'B-1', isDefault: true },
    { id: 2, email: 'b', billingAgreement: 'B-2' },
  ];
  const details = { paypalAccount: other };
  preselectStored(details, { paypalAccounts: [usual, other] });
  expect(details.paypalAccount).toBe(other);
  preselectStored(details, { paypalAccounts: [usual] });
  expect(details.paypalAccount).toBe(usual);
});
