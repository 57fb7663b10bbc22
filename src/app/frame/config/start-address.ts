import { tryParseJson } from '../json';
import { withLanguage } from '../routing/language-path';

/** The login, branch and organisation in the URL with which the app was opened. */
export interface LoginAsData {
  branchId?: number;
  token?: string;
  userId?: number;
  loyaltyClubCardId?: string;
  organization?: { id?: number; roleId?: number; organizationTypeId?: number; branches?: { id: number }[] };
}

/** The contents of a URL with which the app is opened. */
export interface StartAddress {
  loginAsData: LoginAsData;
  /** Set if the shopper has logged in on the retailer's own page. The app logs them in with this token. */
  signOn?: { userId: string; token: string };
  invitation?: { inviteId: string; promotionId: string };
  /** The URL to open, without the parameters that are no longer needed. */
  address: string;
}

/** Returns the query of a URL within the app. */
export const queryOf = (url: string): URLSearchParams => new URLSearchParams(url.split('#')[0].split('?')[1]);

/** Returns the path of a URL within the app. */
export const pathOf = (url: string): string => url.split(/[?#]/)[0] || '/';

/** Returns the URL with these changes to its query. Null removes a parameter. */
export function withParams(url: string, changes: Record<string, string | null>): string {
  const query = queryOf(url);
  for (const [name, value] of Object.entries(changes)) {
    if (value === null) query.delete(name);
    else query.set(name, value);
  }
  const path = pathOf(url);
  return String(query) ? `${path}?${query}` : path;
}

/**
 * Reads the URL with which the app is opened. If it contains the token of a shopper who has logged in on the retailer's
 * own page, `address` lacks this token, because it mustn't stay in the address bar.
 */
export function readStartAddress(url: string): StartAddress {
  const query = queryOf(url);
  const numberParam = (name: string) => (query.get(name) ? Number(query.get(name)) : undefined);
  const loginAsData: LoginAsData = {
    branchId: numberParam('branchId') || undefined,
    userId: numberParam('userId') || undefined,
    loyaltyClubCardId: query.get('loyaltyClubCardId') ?? undefined,
    organization: parseOrganization(query.get('organization')),
  };
  const start: StartAddress = { loginAsData, address: url };
  const setAddress = (path: string, ...used: string[]) => {
    const rest = withParams(url, Object.fromEntries(used.map(name => [name, null])));
    start.address = path + rest.slice(pathOf(rest).length);
  };
  const [token, id, inviteId, promotionId] = ['token', 'id', 'inviteId', 'promotionId'].map(name => query.get(name));
  if (token && id && query.has('loginOrRegister')) {
    start.signOn = { userId: id, token };
    const path = query.get('externalReturn') === 'app.cart' ? withLanguage('/cart') : pathOf(url);
    setAddress(path, 'token', 'id', 'loginOrRegister', 'externalReturn');
  } else if (token) {
    if (loginAsData.userId) loginAsData.token = token;
    // Removes the token only if the path is "/". In other URLs, such as "/he/" or "/cart", it stays, and is read again
    // after a reload.
    if (pathOf(url) === '/') setAddress('/', 'token', 'id', 'loginOrRegister');
  } else if (query.get('resetPasswordCode') && query.get('email')) {
    setAddress(withLanguage('/forgotten-password'), 'loginOrRegister');
  } else if (inviteId && promotionId) {
    start.invitation = { inviteId, promotionId };
    setAddress(pathOf(url), 'inviteId', 'promotionId');
  }
  return start;
}

/**
 * Parses the organisation from the URL. Returns undefined if it isn't an object, because a URL may contain anything.
 */
function parseOrganization(text: string | null): LoginAsData['organization'] {
  const value = tryParseJson<LoginAsData['organization'] | null>(text, null);
  if (!value || typeof value !== 'object' || Array.isArray(value)) return undefined;
  const branches = Array.isArray(value.branches) ? value.branches.filter(each => !!each?.id) : undefined;
  return { ...value, branches };
}
