import { Injectable, inject } from '@angular/core';
import { Api } from '../../../frame/api/api';
import { Config } from '../../../frame/config/config';

export interface AccountDeletionStatus {
  /** A deletion is under way. */
  status?: boolean;
  /** Of the code that is mailed. */
  codeLength: number;
  numOfDaysUntilDeletion: number;
}

/** What the back end does towards the deletion of an account. Its failures are the caller's to show. */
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
