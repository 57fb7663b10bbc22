import { tryParseJson } from '../json';
import type { LoginAsData } from './config';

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

/** What the address that opened the app says, and the address to show when it is to forget some of it. */
export function readStartAddress(url: string): { loginAsData: LoginAsData; cleaned?: string } {
  const query = queryOf(url);
  const number = (name: string) => (query.get(name) ? Number(query.get(name)) : undefined);
  const loginAsData: LoginAsData = {
    branchId: number('branchId') || undefined,
    userId: number('userId') || undefined,
    loyaltyClubCardId: query.get('loyaltyClubCardId') ?? undefined,
    organization: organizationOf(query.get('organization')),
  };
  const token = query.get('token');
  // With these two the login dialog takes the token.
  if (!token || (query.has('id') && query.has('loginOrRegister'))) return { loginAsData };
  loginAsData.token = token;
  const isHome = withParams(url, {}).split('?')[0] === '/';
  const cleaned = isHome ? withParams(url, { token: null, id: null, loginOrRegister: null }) : undefined;
  return { loginAsData, cleaned };
}

/** Anybody can write an address: what isn't a record of an organisation is none. */
function organizationOf(text: string | null): LoginAsData['organization'] {
  const value = tryParseJson<LoginAsData['organization'] | null>(text, null);
  if (!value || typeof value !== 'object' || Array.isArray(value)) return undefined;
  const branches = Array.isArray(value.branches) ? value.branches.filter(each => !!each?.id) : undefined;
  return { ...value, branches };
}
