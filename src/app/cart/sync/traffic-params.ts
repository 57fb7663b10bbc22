import { URL_DIALOG_DATA_QUERY_PARAMS } from '../../frame/dialogs/params';

/** URL parameters that may contain personal data, which must not be sent as marketing data. */
const PERSONAL: readonly string[] = [
  'token',
  'memberToken',
  'id',
  'userId',
  'loyaltyClubCardId',
  'organization',
  'userConfirmationToken',
  'emailVerification',
  'invitedUser',
  'code',
  ...URL_DIALOG_DATA_QUERY_PARAMS.LOGIN,
];

/**
 * Returns the referring page, and the URL's parameters except personal ones. Returns undefined if the shopper came from
 * another page of the shop.
 */
export function trafficParams(
  referrer: string,
  { href, hostname }: Pick<Location, 'href' | 'hostname'>,
): Record<string, string | undefined> | undefined {
  const isForeign = !!referrer && referrer !== href;
  if (isForeign && referrer.includes(hostname)) return undefined;
  const query = href.split('?').slice(1).join('?').split('#')[0];
  const params = query.split('&').map(piece => piece.split('=') as [string, string | undefined]);
  const kept = params.filter(([name]) => name && !PERSONAL.includes(decodeOrKeep(name)));
  const entries = [...(isForeign ? [['dr', referrer]] : []), ...kept.map(([name, value]) => [name, value])];
  return entries.length ? Object.fromEntries(entries) : undefined;
}

function decodeOrKeep(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}
