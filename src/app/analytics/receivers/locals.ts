import { inject } from '@angular/core';
import { Session } from '../../account/session';
import { Config } from '../../frame/config/config';

export interface AnalyticsLocals {
  userId: number | null;
  username: string | null;
  languageId: number;
}

/** Returns a function that reads who is logged in now, and the language of the retailer's reports. */
export function injectAnalyticsLocals(): () => AnalyticsLocals {
  const [config, session] = [inject(Config), inject(Session)];
  return () => {
    const { uid, email } = session.getUserLoginData() ?? {};
    return {
      userId: uid ?? null,
      username: email || null,
      languageId: config.retailer?.languageId ?? config.retailerLanguageId,
    };
  };
}
