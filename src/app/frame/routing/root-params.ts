import { queryOf, withParams } from '../config/start-address';
import {
  QV_URL_DIALOG_DATA_QUERY_PARAMS,
  QV_URL_DIALOG_QUERY_PARAMS,
  URL_DIALOG_DATA_QUERY_PARAMS,
} from '../dialogs/params';
import { withLanguage } from './language-path';

/** The query parameters that may be in the URL of every screen. */
export const ROOT_PARAMS: readonly string[] = [
  'domain',
  'version',
  'mobileAppId',
  'branchId',
  'token',
  'userId',
  'organization',
  'retailerId',
  'inviteId',
  'promotionId',
  'events',
  'addRecipeIngredients',
  'hubChildrenSearchText',
  '{hubId:int}',
  ...QV_URL_DIALOG_QUERY_PARAMS,
  ...QV_URL_DIALOG_DATA_QUERY_PARAMS,
  ...URL_DIALOG_DATA_QUERY_PARAMS.LOGIN,
];

const names = new Set(ROOT_PARAMS.map(each => each.replace(/[{}]|:\w+/g, '')));
export const isRootParam = (name: string): boolean => names.has(name);

/** Parameters of a link that logs a shopper in. */
const OF_LOGIN = ['token', 'userId', 'organization'];

export const withoutLogin = (url: string): string =>
  withParams(url, Object.fromEntries(OF_LOGIN.map(name => [name, null])));

/** Returns the URL of the home screen. It keeps the parameters that every screen may have, except those of a login. */
export function homeUrlOf(url: string): string {
  const query = queryOf(url);
  for (const name of [...query.keys()]) if (!isRootParam(name) || OF_LOGIN.includes(name)) query.delete(name);
  return withLanguage(String(query) ? `/?${query}` : '/');
}
