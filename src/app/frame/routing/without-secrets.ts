const SECRETS = [
  'token',
  'memberToken',
  'resetPasswordCode',
  'userConfirmationToken',
  'externalPaymentKey',
  'loyaltyClubCardId',
];
const PARAMETERS = new RegExp(`[?&](?:${SECRETS.join('|')})=[^&#]*`, 'g');

/** An address for others to read: without what would let them act as the shopper. */
export function withoutSecrets(address: string): string {
  const rest = address.replace(PARAMETERS, '');
  return rest === address || rest.includes('?') ? rest : rest.replace('&', '?');
}
