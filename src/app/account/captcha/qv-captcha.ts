import { Injectable, inject } from '@angular/core';
import { loadScript } from '../../frame/load-script';
import { Events } from '../../frame/events';

declare module '../../frame/events' {
  interface AppEvents {
    /** Nothing listens to it so far. */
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
  /** Takes the tick away. */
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

/** Knows when a form must show that a person fills it, and the latest proof of that. */
@Injectable({ providedIn: 'root' })
export class QvCaptcha {
  private readonly events = inject(Events);
  /** By widget, as far as it holds one, the latest at the end. */
  private readonly tokens = new Map<string, string>();
  /** Of each widget that shows: asks the shopper anew. */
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
    this.renew();
  }

  /** To be called when a request with a proof has failed: the provider takes each only once. */
  renew(): void {
    for (const renewal of this.renewals) renewal();
  }

  /** To be sent as `recaptchaHash`: of the widget that was solved last. */
  getLastCaptchaVerifyHash(): string | null {
    return [...this.tokens.values()].at(-1) ?? null;
  }

  /** None when it has expired, was used, or its form has gone. */
  setToken(captchaId: string, token?: string): void {
    this.tokens.delete(captchaId);
    if (token) this.tokens.set(captchaId, token);
  }

  /** Fetches the provider's script for the first widget; a failure is tried again with the next one. */
  load(captchaId: string): Promise<CaptchaScript> {
    this.script ??= new Promise<CaptchaScript>((resolve, reject) => {
      const url = new URL(qv.captcha!.script, document.baseURI);
      url.searchParams.set('onload', 'qvCaptchaListener');
      url.searchParams.set('render', 'explicit');
      globalThis.qvCaptchaListener = () => {
        resolve(grecaptcha!);
        this.events.emit('qvCaptcha.event', { captchaId, widgetId: null, action: 'load' });
      };
      loadScript(url.href).catch(reject);
    }).catch(error => {
      this.script = undefined;
      throw error;
    });
    return this.script;
  }
}
