import { Injectable, inject } from '@angular/core';
import { Api } from '../../frame/api/api';
import type { RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';

export type Answer = { success: true; response: unknown } | { success: false; error: RequestError; email: string };

/** Verifies that an account from the retailer's former shop belongs to the shopper. */
@Injectable({ providedIn: 'root' })
export class UserMigrationService {
  private readonly api = inject(Api);
  private readonly config = inject(Config);

  /** Sends a code to this e-mail address. Never rejects, but returns the failure. */
  verifyEmail(email: string): Promise<Answer> {
    return this.post('verify-email', { email, language: this.config.language.culture });
  }

  /** Checks the code from the e-mail. Never rejects, but returns the failure. */
  verifyCode(email: string, code: string): Promise<Answer> {
    return this.post('verify-code', { email, code });
  }

  private async post(path: string, data: object): Promise<Answer> {
    try {
      const url = `/v2/retailers/:rid/migration/${path}`;
      return { success: true, response: await this.api.request({ method: 'POST', url, data }) };
    } catch (failure) {
      const error = failure as RequestError;
      return { success: false, error, email: (error.response as { email?: string } | null)?.email ?? '' };
    }
  }
}
