import { tryParseJson } from '../json';
import { inLanguage } from '../routing/language-path';

/** What the address that opened the app says of who is logged in, and where. */
export interface LoginAsData {
  branchId?: number;
  token?: string;
  userId?: number;
  loyaltyClubCardId?: string;
  organization?: { id?: number; roleId?: number; organizationTypeId?: number; branches?: { id: number }[] };
}

/** What an address that leads into the shop brings. */
export interface StartAddress {
  loginAsData: LoginAsData;
  /** Who has logged in on the retailer's own page, and still has to be logged in here. */
  signOn?: { userId: string; token: string };
  invitation?: { inviteId: string; promotionId: string };
  /** Where it leads, without what is used up. */
  address: string;
}

/** An in-app address's query. */
export const queryOf = (url: string): URLSearchParams => new URLSearchParams(url.split('#')[0].split('?')[1]);

/** An in-app address's path. */
export const pathOf = (url: string): string => url.split(/[?#]/)[0] || '/';

/** The address with its query changed; null takes a parameter away. */
export function withParams(url: string, changes: Record<string, string | null>): string {
  const query = queryOf(url);
  for (const [name, value] of Object.entries(changes)) {
    if (value === null) query.delete(name);
    else query.set(name, value);
  }
  const path = pathOf(url);
  return String(query) ? `${path}?${query}` : path;
}

/** Takes apart the address of a link. Whoever logs somebody in must not stay in the address bar. */
export function readStartAddress(url: string): StartAddress {
  const query = queryOf(url);
  const number = (name: string) => (query.get(name) ? Number(query.get(name)) : undefined);
  const loginAsData: LoginAsData = {
    branchId: number('branchId') || undefined,
    userId: number('userId') || undefined,
    loyaltyClubCardId: query.get('loyaltyClubCardId') ?? undefined,
    organization: organizationOf(query.get('organization')),
  };
  const start: StartAddress = { loginAsData, address: url };
  const leadTo = (path: string, ...used: string[]) => {
    const rest = withParams(url, Object.fromEntries(used.map(name => [name, null])));
    start.address = path + rest.slice(pathOf(rest).length);
  };
  const [token, id, inviteId, promotionId] = ['token', 'id', 'inviteId', 'promotionId'].map(name => query.get(name));
  if (token && id && query.has('loginOrRegister')) {
    start.signOn = { userId: id, token };
    const path = query.get('externalReturn') === 'app.cart' ? inLanguage('/cart') : pathOf(url);
    leadTo(path, 'token', 'id', 'loginOrRegister', 'externalReturn');
  } else if (token) {
    if (loginAsData.userId) loginAsData.token = token;
    // Elsewhere it stays, or a reload would end the login.
    if (pathOf(url) === '/') leadTo('/', 'token', 'id', 'loginOrRegister');
  } else if (query.get('resetPasswordCode') && query.get('email')) {
    leadTo(inLanguage('/forgotten-password'), 'loginOrRegister');
  } else if (inviteId && promotionId) {
    start.invitation = { inviteId, promotionId };
    leadTo(pathOf(url), 'inviteId', 'promotionId');
  }
  return start;
}

/** Anybody can write an address: what isn't a record of an organisation is none. */
function organizationOf(text: string | null): LoginAsData['organization'] {
  const value = tryParseJson<LoginAsData['organization'] | null>(text, null);
  if (!value || typeof value !== 'object' || Array.isArray(value)) return undefined;
  const branches = Array.isArray(value.branches) ? value.branches.filter(each => !!each?.id) : undefined;
  return { ...value, branches };
}
