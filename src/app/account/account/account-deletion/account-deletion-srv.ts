import { Injectable, inject } from '@angular/core';
import { Api } from '../../../frame/api/api';
import { Config } from '../../../frame/config/config';

export interface AccountDeletionStatus {
  /** Whether the shopper has already requested the deletion. */
  status?: boolean;
  /** Number of digits in the code that is sent by e-mail. */
  codeLength: number;
  numOfDaysUntilDeletion: number;
}

/** Sends the requests for deleting the shopper's account. If one fails, the caller has to tell the shopper. */
@Injectable({ providedIn: 'root' })
export class AccountDeletionSrv {
  private readonly api = inject(Api);
  private readonly config = inject(Config);

  isAccountDeleted(): Promise<AccountDeletionStatus> {
    return this.request('is-account-deleted');
  }

  createSession(recaptchaHash: string | null): Promise<unknown> {
    return this.request('create-session', { recaptchaHash }, 'POST');
  }

  sendMfaCode(): Promise<unknown> {
    return this.request('send-mfa-code', { language: this.config.language.culture });
  }

  validateMfaCode(mfaCode: string): Promise<unknown> {
    return this.request('validate-mfa-code', { mfaCode });
  }

  requestAccountDeletion(mfaCode: string): Promise<unknown> {
    return this.request('delete-account', { mfaCode });
  }

  private request<T>(step: string, params = {}, method = 'GET'): Promise<T> {
    const url = `/v2/retailers/:rid/users/:uid/account-deletion/${step}/`;
    return this.api.request<T>({ method, url, params }, { hideError: true });
  }
}
