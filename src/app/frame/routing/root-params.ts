import {
  QV_URL_DIALOG_DATA_QUERY_PARAMS,
  QV_URL_DIALOG_QUERY_PARAMS,
  URL_DIALOG_DATA_QUERY_PARAMS,
} from '../dialogs/params';

/** The query parameters that every screen's address may carry. */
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
