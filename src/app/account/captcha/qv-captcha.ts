import { Injectable, inject } from '@angular/core';
import { loadScript } from '../../frame/load-script';
import { Events } from '../../frame/events';

declare module '../../frame/events' {
  interface AppEvents {
    /** Nothing listens to this event so far. */
    'qvCaptcha.event': {
      captchaId: string;
      widgetId: number | null;
      action: 'load' | 'display' | 'success' | 'expired';
    };
  }
}

/** What the captcha provider's script offers. */
export interface CaptchaScript {
  render(element: HTMLElement, options: Record<string, unknown>): number;
  /** Unticks the captcha, so that it has to be solved again. */
  reset?(widgetId: number): void;
}

declare global {
  var grecaptcha: CaptchaScript | undefined;
  /** Called by the script when it is ready. */
  var qvCaptchaListener: (() => void) | undefined;
}

/** A form that shows a captcha only after some failures. */
interface Guarded {
  showCaptcha?: boolean;
}

const FAILURES_ALLOWED = 3;
/** How long to wait for the provider's script, in milliseconds. */
const PATIENCE = 30_000;

/** Decides when a form needs a captcha, and stores the tokens of solved captchas. */
@Injectable({ providedIn: 'root' })
export class QvCaptcha {
  private readonly events = inject(Events);
  /** The tokens of solved captchas by `captchaId`, in the order in which they were solved. */
  private readonly tokens = new Map<string, string>();
  /** For each visible captcha, a function that resets it if it is solved. The shopper then has to solve it again. */
  readonly renewals = new Set<() => void>();
  private submitAttempts = 0;
  private script?: Promise<CaptchaScript>;

  countFormSubmits(target: Guarded): void {
    target.showCaptcha = this.submitAttempts >= FAILURES_ALLOWED;
  }

  formSubmitSuccess(target: Guarded): void {
    this.submitAttempts = 0;
    this.countFormSubmits(target);
  }

  formSubmitFailed(target: Guarded): void {
    this.submitAttempts++;
    this.countFormSubmits(target);
    this.resetCaptchas();
  }

  /**
   * Resets all solved captchas. Call this when a request with a token has failed, because the provider accepts each
   * token only once.
   */
  resetCaptchas(): void {
    for (const renewal of this.renewals) renewal();
  }

  /** Returns the token of the captcha that was solved last. Requests send it as `recaptchaHash`. */
  getLastCaptchaVerifyHash(): string | null {
    return [...this.tokens.values()].at(-1) ?? null;
  }

  /**
   * Stores the token of a solved captcha. Without a `token`, removes the stored one, because it has expired or was
   * used, or the form was closed.
   */
  setToken(captchaId: string, token?: string): void {
    this.tokens.delete(captchaId);
    if (token) this.tokens.set(captchaId, token);
  }

  /** Loads the provider's script once for all captchas. If that fails, the next call tries again. */
  load(captchaId: string): Promise<CaptchaScript> {
    this.script ??= new Promise<CaptchaScript>((resolve, reject) => {
      const url = new URL(qv.captcha!.script, document.baseURI);
      url.searchParams.set('onload', 'qvCaptchaListener');
      url.searchParams.set('render', 'explicit');
      globalThis.qvCaptchaListener = () => {
        resolve(grecaptcha!);
        // If the script has become ready too late, the next call needn't load it again.
        this.script = Promise.resolve(grecaptcha!);
        this.events.emit('qvCaptcha.event', { captchaId, widgetId: null, action: 'load' });
      };
      loadScript(url.href).catch(reject);
      // The script loads further files. If one of them fails, there is no error.
      setTimeout(reject, PATIENCE, new Error('The captcha isn’t ready'));
    }).catch(error => {
      this.script = undefined;
      throw error;
    });
    return this.script;
  }
}
