import { Injectable, inject } from '@angular/core';
import { isOutage } from '../frame/api/outage';
import { alertFailure } from '../frame/api/tell-failure';
import { Events } from '../frame/events';
import { Session } from './session';

/** Logs shoppers in after a form has created their account or set a new password. */
@Injectable({ providedIn: 'root' })
export class FirstLogin {
  private readonly events = inject(Events);
  private readonly session = inject(Session);

  /**
   * E-mail address of the last attempt that has failed halfway, or that is still in progress. The account or password
   * may exist already, because perhaps only the response is missing, or only the login failed.
   */
  private halfwayEmail?: string;

  /**
   * Calls `make`, which creates an account or sets a password, and then logs in with that password. If a step fails,
   * shows the failure and rejects. Rejects with undefined if somebody else has begun to log in meanwhile.
   *
   * An earlier attempt may have created the account already, although its response is missing or its login failed. The
   * back end then refuses to create the account again. In this case, only logs in, and returns undefined.
   */
  async runAndLogIn<T>(
    make: () => Promise<T>,
    { email, password }: { email: string; password: string },
    recaptchaHash?: string | null,
  ): Promise<T | undefined> {
    const isLast = this.session.beginLogin();
    const before = this.halfwayEmail;
    this.halfwayEmail = email;
    let answer: T | undefined;
    let refusal: unknown;
    try {
      answer = await make();
    } catch (failure) {
      // A later attempt has logged in this shopper or the next one. They needn't know that this attempt has failed.
      if (!isLast() && this.session.getUserLoginData()) throw undefined;
      if (isOutage(failure)) this.showAndThrow(failure);
      if (before !== email) {
        this.halfwayEmail = before;
        this.showAndThrow(failure);
      }
      refusal = failure;
    }
    // Somebody else has begun to log in. They would go on in the new shopper's account.
    if (!isLast()) throw undefined;
    let isUntold = false;
    const tell = refusal ? () => (isUntold = true) : undefined;
    await this.session.login(email, password, recaptchaHash, tell).catch(failure => {
      if (!isUntold) throw failure;
      // The back end has refused `make`, and now the login has failed as well. Shows why `make` was refused. But if the
      // login has failed because of an outage, shows the outage.
      this.showAndThrow(isOutage(failure) ? failure : refusal);
    });
    this.halfwayEmail = undefined;
    return answer;
  }

  private showAndThrow(failure: unknown): never {
    alertFailure(this.events, failure);
    throw failure;
  }
}
