import { Component, DestroyRef, ElementRef, NgZone, OnInit, inject, input, viewChild } from '@angular/core';
import { ControlContainer, FormsModule, NgForm } from '@angular/forms';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { TranslatePipe } from '../../frame/filters/translate';
import { setLiveAlert } from '../../frame/live-alert';
import { task } from '../../frame/task';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { QvCaptcha } from './qv-captcha';

let count = 0;

/**
 * Shows a captcha in the form around it. The form is invalid until the shopper has solved the captcha. Builds without a
 * captcha provider show nothing.
 */
@Component({
  selector: 'qv-captcha',
  imports: [FormsModule, LoadFailed, TranslatePipe],
  viewProviders: [{ provide: ControlContainer, useExisting: NgForm }],
  template: `
    @if (isOffered) {
      <div #holder class="captcha-holder" [id]="key" [hidden]="render.hasFailed"></div>
      <input type="hidden" id="captcha_hidden_input" name="captcha" required [ngModel]="token" />
      @if (render.hasFailed) {
        <load-failed (retry)="render()" />
      } @else if (!token) {
        <p class="captcha-warning-msg" role="alert" [class]="showsProblem ? 'problem' : 'hint'">
          {{ warning | translate }}
        </p>
      }
    }
  `,
  host: { '[class.captcha-error]': 'showsProblem' },
  styles: `
    :host {
      display: block;
    }

    .captcha-holder {
      min-height: 78px;
    }
  `,
})
export class Captcha implements OnInit {
  private readonly captcha = inject(QvCaptcha);
  private readonly config = inject(Config);
  private readonly destroyed = inject(DestroyRef);
  private readonly events = inject(Events);
  private readonly zone = inject(NgZone);
  readonly theme = input('light');
  readonly size = input('normal');
  /** Whether to mark the unsolved captcha as a problem even before the form is submitted. */
  readonly isInvalid = input(false);

  protected readonly isOffered = !!qv.captcha;
  protected readonly key = `qvcap_${++count}`;
  protected token = '';
  protected hasExpired = false;
  /** Whether the captcha was unsolved when the form was last submitted. */
  private captchaIsInvalid = false;
  private readonly holder = viewChild<ElementRef<HTMLElement>>('holder');

  protected readonly render = task(async () => {
    const script = await this.captcha.load(this.key);
    const holder = this.holder()?.nativeElement;
    // The shopper may have closed the form while the script was loading.
    if (!holder?.isConnected) return;
    const emitEvent = (action: 'display' | 'success' | 'expired') =>
      this.events.emit('qvCaptcha.event', { captchaId: this.key, widgetId, action });
    const updateToken = (token: string) =>
      this.zone.run(() => {
        this.captcha.setToken(this.key, token);
        this.token = token;
        this.hasExpired = !token;
        emitEvent(token ? 'success' : 'expired');
      });
    const widgetId = script.render(holder, {
      sitekey: qv.captcha!.siteKey,
      theme: this.theme(),
      size: this.size(),
      hl: this.config.language.culture,
      callback: updateToken,
      'expired-callback': () => updateToken(''),
    });
    const resetIfSolved = () => {
      if (!this.token) return;
      script.reset?.(widgetId);
      this.captcha.setToken(this.key, (this.token = ''));
    };
    this.captcha.renewals.add(resetIfSolved);
    this.destroyed.onDestroy(() => {
      this.captcha.renewals.delete(resetIfSolved);
      this.captcha.setToken(this.key);
    });
    holder.closest('form')?.setAttribute('data-captcha-widget-id', String(widgetId));
    emitEvent('display');
  });

  constructor() {
    inject(NgForm).ngSubmit.subscribe(() => {
      this.captchaIsInvalid = !this.token;
      // The warning has been visible since the form opened, so a screen reader wouldn't read it again.
      if (this.isOffered && !this.token) setLiveAlert(this.warning);
    });
  }

  ngOnInit(): void {
    if (this.isOffered) void this.render();
  }

  protected get warning(): string {
    return this.hasExpired
      ? 'Verification challenge expired. Check the checkbox again.'
      : 'Please verify that you are not a robot';
  }

  protected get showsProblem(): boolean {
    return this.isInvalid() || this.captchaIsInvalid || this.hasExpired;
  }
}
