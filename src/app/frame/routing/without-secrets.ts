const SECRETS = [
  'token',
  'memberToken',
  'resetPasswordCode',
  'userConfirmationToken',
  'externalPaymentKey',
  'loyaltyClubCardId',
];
const PARAMETERS = new RegExp(`[?&](?:${SECRETS.join('|')})=[^&#]*`, 'g');

/**
 * Removes secrets from a URL, such as the token of a login. With these, others could act as the shopper. Use this for
 * URLs that leave the app.
 */
export function withoutSecrets(address: string): string {
  const rest = address.replace(PARAMETERS, '');
  return rest === address || rest.includes('?') ? rest : rest.replace('&', '?');
}
