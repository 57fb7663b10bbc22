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
   * `make` works only once, and leaves it to this to tell why it failed. Answers nothing when an earlier try turns out to
   * have made it.
   */
  async after<T>(
    make: () => Promise<T>,
    { email, password }: { email: string; password: string },
    recaptchaHash?: string | null,
  ): Promise<T | undefined> {
    let answer: T | undefined;
    let tellRefusal: (() => void) | undefined;
    try {
      answer = await make();
    } catch (failure) {
      if (isOutage(failure)) this.halfwayEmail = email;
      tellRefusal = () => tellFailure(this.events, failure);
      // It may well be refused because it was made: then the password opens the account.
      const mayBeMade = !isOutage(failure) && this.halfwayEmail === email;
      if (!mayBeMade) {
        tellRefusal();
        throw failure;
      }
    }
    this.halfwayEmail = email;
    await this.session.login(email, password, recaptchaHash, tellRefusal);
    this.halfwayEmail = undefined;
    return answer;
  }
}
