/** URL parameters that open a dialog. */
export const QV_URL_DIALOG_QUERY_PARAMS = [
  'loginOrRegister',
  'catalogProduct',
  'product',
  'recipe',
  'special',
  'registerLoyalty',
  'externalCart',
  'emailVerification',
  'invitedUser',
  'updateOrderV2',
] as const;

/** URL parameters with further data for a dialog that the URL opens. */
export const QV_URL_DIALOG_DATA_QUERY_PARAMS = [
  'menuProduct',
  'showProductsOnly',
  'externalName',
  'code',
  'showFrom',
  'step',
  'orderId',
  'isCancelOnClose',
] as const;

export const URL_DIALOG_DATA_QUERY_PARAMS = {
  LOGIN: [
    'loginDialogTitle',
    'loginDialogSubTitle',
    'loginDialogRetState',
    'loginDialogRetStateParams',
    'resetPasswordCode',
    'email',
    'registrationTab',
    'registrationEmail',
    'userConfirmationLogin',
  ],
} as const;
