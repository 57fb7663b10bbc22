import { inject } from '@angular/core';
import { Session } from '../../account/session';
import { Config } from '../../frame/config/config';

export interface AnalyticsLocals {
  userId: number | null;
  username: string | null;
  languageId: number;
}

/** Returns a function that returns the current login's data, and the id of the retailer's own language. */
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
