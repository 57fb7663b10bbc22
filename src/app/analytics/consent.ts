import type { Config } from '../frame/config/config';

/** Whether shop events may be recorded: no shopper is asked, or this one has accepted it. */
export const mayRecord = ({ retailer, approvedCookies }: Config): boolean =>
  (!!retailer && !retailer.isCookieWallEnabled && globalThis.nativeShell?.platform !== 'ios') ||
  approvedCookies?.['googleAnalytics'] === true;
