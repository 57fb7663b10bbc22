import { Injectable, inject } from '@angular/core';
import { Api } from '../../frame/api/api';
import type { RequestError } from '../../frame/api/types';

/** The result of verifying the code in the link of an activation e-mail. */
export type EmailVerification =
  | { success: true; response: { isEmailVerifiedInPast?: boolean; isThisUserVerificationTimeLimited?: boolean } }
  | { success: false; error: RequestError; email: string };

@Injectable({ providedIn: 'root' })
export class EmailVerificationService {
  private readonly api = inject(Api);

  /** Sends the code from the link of an activation e-mail. Never rejects, but returns the failure. */
  async doEmailVerification(code: string): Promise<EmailVerification> {
    const url = '/v2/retailers/:rid/users/verification/user-email-verification';
    try {
      return {
        success: true,
        response: await this.api.request({ method: 'POST', url, data: { code } }, { hideError: true }),
      };
    } catch (failure) {
      const error = failure as RequestError;
      return { success: false, error, email: (error.response as { email?: string } | null)?.email ?? '' };
    }
  }
}
