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
   * E-mail address of an attempt that may have worked. The account or password may exist already: perhaps only the
   * response was lost, or only the login failed.
   */
  private halfwayEmail?: string;

  /**
   * Calls `make`, which creates the account or sets the password, and then logs in. If one of them fails, shows the
   * failure and rejects. If `make` is refused, but an earlier attempt may have worked, logs in all the same and returns
   * undefined.
   */
  async runAndLogIn<T>(
    make: () => Promise<T>,
    { email, password }: { email: string; password: string },
    recaptchaHash?: string | null,
  ): Promise<T | undefined> {
    let answer: T | undefined;
    let refusal: unknown;
    try {
      answer = await make();
    } catch (failure) {
      if (isOutage(failure)) this.halfwayEmail = email;
      // `make` may have been refused because an earlier attempt has worked. If so, the password is valid.
      const mayBeMade = !isOutage(failure) && this.halfwayEmail === email;
      if (!mayBeMade) this.showAndThrow(failure);
      refusal = failure;
    }
    this.halfwayEmail = email;
    let isUntold = false;
    const tell = refusal ? () => (isUntold = true) : undefined;
    await this.session.login(email, password, recaptchaHash, tell).catch(failure => {
      if (!isUntold) throw failure;
      // Shows why `make` was refused. If the login got no response, shows that outage instead, because it is still
      // unknown whether the earlier attempt has worked.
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
