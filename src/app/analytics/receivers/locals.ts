import { inject } from '@angular/core';
import { User } from '../../account/user';
import { Config } from '../../frame/config/config';

export interface AnalyticsLocals {
  userId: number | null;
  username: string | null;
  languageId: number;
}

/** Answers at any time who the shopper is and in which language the retailer reads reports. */
export function analyticsLocals(): () => AnalyticsLocals {
  const [config, user] = [inject(Config), inject(User)];
  return () => {
    const { uid, email } = user.getUserLoginData() ?? {};
    return {
      userId: uid ?? null,
      username: email || null,
      languageId: config.retailer?.languageId ?? config.retailerLanguageId,
    };
  };
}
