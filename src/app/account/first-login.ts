import { Injectable, inject } from '@angular/core';
import { isOutage } from '../frame/api/outage';
import { tellFailure } from '../frame/api/tell-failure';
import { Events } from '../frame/events';
import { Session } from './session';

/** Logs in with what a form has just made: a new account, or a new password. */
@Injectable({ providedIn: 'root' })
export class FirstLogin {
  private readonly events = inject(Events);
  private readonly session = inject(Session);

  /** It may be made by now for whom this is, though the answer to that, or the login after it, got lost. */
  private halfwayEmail?: string;

  /**
   * `make` works only once, and leaves it to this to tell why it failed. Answers nothing when it is refused though the
   * password opens the account: an earlier try has made it, or the shopper had it before.
   */
  async after<T>(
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
      // It may well be refused because it was made: then the password opens the account.
      const mayBeMade = !isOutage(failure) && this.halfwayEmail === email;
      if (!mayBeMade) this.fail(failure);
      refusal = failure;
    }
    this.halfwayEmail = email;
    let isUntold = false;
    const tell = refusal ? () => (isUntold = true) : undefined;
    await this.session.login(email, password, recaptchaHash, tell).catch(failure => {
      if (!isUntold) throw failure;
      // A login that got no answer leaves open whether it was made.
      this.fail(isOutage(failure) ? failure : refusal);
    });
    this.halfwayEmail = undefined;
    return answer;
  }

  private fail(failure: unknown): never {
    tellFailure(this.events, failure);
    throw failure;
  }
}
