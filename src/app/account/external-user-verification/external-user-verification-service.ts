import { Injectable, inject } from '@angular/core';
import { Api } from '../../frame/api/api';
import type { Failure, RequestError } from '../../frame/api/types';

/** The shopper to whom an invitation was sent, or the error if the invitation isn't valid or can't be checked. */
export type InvitedUser =
  | { success: true; code: string; email: string; response: { maskedPhone?: string } }
  | { success: false; code: string; error: string };

@Injectable({ providedIn: 'root' })
export class ExternalUserVerificationService {
  private readonly api = inject(Api);

  /** Checks the code of an invitation. Never rejects, but returns the error. */
  async checkEmail(code: string): Promise<InvitedUser> {
    try {
      const response = await this.post<{ email?: string; maskedPhone?: string }>('user-check', { code });
      return { success: true, code, email: response.email ?? '', response };
    } catch (failure) {
      return { success: false, code, error: errorText(failure) };
    }
  }

  /**
   * Checks the phone number of an invited shopper. Returns the back end's error text, or undefined if the number is
   * right. Never rejects.
   */
  async doExternalUserVerification(code: string, phone: string): Promise<string | undefined> {
    try {
      await this.post('user-verification', { code, phone });
      return undefined;
    } catch (failure) {
      return errorText(failure);
    }
  }

  private post<T>(path: string, data: object): Promise<T> {
    return this.api.request({ method: 'POST', url: `/v2/retailers/:rid/users/verification/external/${path}`, data });
  }
}

function errorText(failure: unknown): string {
  const { error, errors } = (failure as RequestError).response ?? ({} as Failure);
  const [first] = (Array.isArray(errors) ? errors : []) as { msg?: string }[];
  return error ?? first?.msg ?? 'Error';
}
