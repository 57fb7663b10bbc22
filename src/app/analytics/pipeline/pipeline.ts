import { Injectable, inject } from '@angular/core';
import { USER_ERRORS } from '../../account/enums';
import type { UserSettings } from '../../account/types';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { quietly } from '../../frame/quietly';
import { NativeShellService } from '../../frame/shell/native-shell-service';
import type { DataLayerPayload } from '../data-layer';
import { EVENTS, EventName } from '../enums';
import { collectEnrichment } from './enrichment';
import { Ga3 } from './ga3';
import { Ga4 } from './ga4';
import { CLIENT_ID, GaParams, SESSION_ID, findNativeId, findTagId } from './ga-params';
import { prepareEvent } from './prepare';
import { enqueue, loadContainer, resetTagManager } from './tag';
import type { AnalyticsEvent, EventBuilder } from './types';
import { toShortText } from './values';

const MODES = { OFF: 0, TAG_MANAGER: 1, NATIVE: 2 } as const;
type Mode = (typeof MODES)[keyof typeof MODES];

const QUIET_MS = 10_000;
const FINISH = 'app.cart.checkout.finish';

/**
 * Converts shop events to analytics events, and sends them in the order in which they happened. `start` decides whether
 * they go to the tag manager or to the phone app's own analytics. Errors never reach the caller.
 */
@Injectable({ providedIn: 'root' })
export class Pipeline {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly shell = inject(NativeShellService).shell;
  private readonly session = inject(Session);
  private readonly users = inject(User);

  private platform?: string;
  private mode?: Mode;
  private consent?: boolean;
  private userId?: string;
  private builder: EventBuilder = Ga3;
  private hasContainer = false;
  /** Whether the cart has been synchronised with the back end. Before that, changes of the cart aren't reported. */
  isCartReady = false;
  /** A timer that runs for up to ten seconds after an order. Until it ends, `push` ignores most events. */
  private quiet?: ReturnType<typeof setTimeout>;
  private userReadings = 0;
  private sent: Promise<unknown> = Promise.resolve();

  /**
   * Names of problems, which are sent with orders. `problems` are those with the setup, the consent or the shopper's
   * id. `warnings` are all others since the last call of `getGaParams`.
   */
  private readonly problems = new Set<string>();
  private readonly warnings = new Set<string>();

  start(consent: boolean): void {
    const { googleTagManagerId, settings } = this.config.retailer!;
    const isNewer = settings.dataLayerEventMode === 'ga4';
    this.platform = qv.frontendData ? 'front' : (this.shell?.platform ?? 'mobile');
    if (isNewer && this.shell?.analytics) this.mode = MODES.NATIVE;
    else if (googleTagManagerId && globalThis.gtag) this.mode = MODES.TAG_MANAGER;
    else this.mode = MODES.OFF;
    if (isNewer) this.builder = Ga4;
    if (this.mode) this.applyConsent(consent);
    else this.problems.add('mode');
  }

  applyConsent(consent: boolean): void {
    if (!this.mode) return;
    this.consent = consent;
    const storage = consent ? 'granted' : 'denied';
    try {
      globalThis.gtag?.('consent', 'update', { ad_storage: storage, analytics_storage: storage });
      if (this.mode === MODES.NATIVE)
        this.shell!.analytics!.setEnabled(consent).catch(() => this.handleConsentFailure());
      else if (consent) this.loadContainerOnce();
    } catch {
      this.handleConsentFailure();
    }
    void this.sendUserId();
  }

  /** Sends the shopper's id to analytics, or null if there is none. Sends nothing while their consent is missing. */
  async sendUserId(): Promise<void> {
    if (!this.mode) return;
    const reading = ++this.userReadings;
    let id: string | undefined;
    try {
      id = toShortText((await this.requireUserSettings()).id);
      if (!id) throw new Error('no id');
    } catch (error) {
      if (error !== USER_ERRORS.NOT_LOGGED_IN) this.reportProblem('analytics error on getting user id', 'userid-get');
    }
    // Drops this id if a newer call has started, because another shopper may have logged in since.
    if (reading !== this.userReadings) return;
    this.userId = id;
    if (!this.consent) return;
    try {
      if (this.mode === MODES.NATIVE) await this.shell!.analytics!.setUserId(id ?? null);
      else this.resetFieldsAndSend({ user_id: id ?? null });
    } catch {
      this.reportProblem('analytics error on setting user id', 'userid-set');
    }
  }

  forgetUser(): void {
    this.userId = undefined;
    void this.sendUserId();
    if (this.mode === MODES.TAG_MANAGER) resetTagManager();
  }

  /**
   * Call this when an order was placed. Ignores all events but purchases and page views for ten seconds, or until
   * `unmuteMinorEvents` is called.
   */
  muteMinorEventsBriefly(): void {
    this.unmuteMinorEvents();
    this.quiet = setTimeout(() => this.unmuteMinorEvents(), QUIET_MS);
  }

  unmuteMinorEvents(): void {
    clearTimeout(this.quiet);
    this.quiet = undefined;
  }

  /**
   * Converts a shop event to analytics events, and sends these to the tag manager or to the phone app's own analytics.
   * `path` is the path of the URL at which the shop event happened.
   */
  push(event: EventName, payload: DataLayerPayload, path: string, isLogged: boolean): void {
    // The back end may have ended the login without a `logout` event. In that case, removes the shopper's id here.
    if (this.userId && !this.session.getUserLoginData()) this.forgetUser();
    if (this.quiet && event !== EVENTS.PURCHASE && event !== EVENTS.PAGE_VIEW) return;
    const reportDropped = (message: string) => this.pushDebug(`analytics ${message} event ${event}`, isLogged);
    if (!this.consent || this.isIgnored(event)) return reportDropped('info on skipping');
    const { builder, warnings } = this;
    const location = payload.data?.toState === FINISH ? '/cart/checkout/finish' : toShortText(path);
    const purchase = !!this.config.retailer!.settings.isDataLayerServerPurchaseEventActive;
    const circumstances = { location, cartUpdateComplete: this.isCartReady, serverEvents: { purchase } };
    let step = 'preparing';
    let events: AnalyticsEvent[];
    try {
      const prepared = prepareEvent(event, payload, builder, circumstances);
      step = 'building';
      const built = builder[event](prepared);
      if (!built) return reportDropped('warning on building');
      if ('skip' in built) return;
      events = [built].flat() as AnalyticsEvent[];
    } catch {
      warnings.add(step === 'preparing' ? 'prepare-event' : 'build-event');
      return reportDropped(`error on ${step}`);
    }
    const enriched = this.enrich(events).catch(() => {
      warnings.add('enrich');
      for (const each of events) each['error_description'] = 'enriching event';
      reportDropped('error on enriching');
    });
    // Events are enriched in parallel, but sent in the order in which they happened.
    this.sent = this.sent.then(() => enriched).then(() => events.forEach(each => this.send(each, isLogged)));
  }

  /**
   * Sends a debug message to analytics, so that a missing event can be traced. With `isLogged`, also sends it to the
   * back end.
   */
  pushDebug(message: string, isLogged = false): void {
    if (this.consent) {
      const event = { event: 'qv_debug', qv_message: message, qv_metadata: this.metadata };
      quietly(this.resetFieldsAndSend(event));
    }
    if (isLogged) this.logToBackEnd({ message });
  }

  async getGaParams(): Promise<GaParams> {
    const { mode, consent, platform, problems, warnings, shell } = this;
    const { googleAnalyticsId } = this.config.retailer!;
    const warn = (message: string, warning: string) => {
      warnings.add(warning);
      this.pushDebug(message);
    };
    const findId = async (id: typeof CLIENT_ID): Promise<string | undefined> => {
      if (mode === MODES.TAG_MANAGER && googleAnalyticsId) return findTagId(id, googleAnalyticsId, warn);
      const isClient = id === CLIENT_ID;
      if (mode === MODES.NATIVE) {
        return isClient ? findNativeId(() => shell!.analytics!.getAppInstanceId(), warn) : undefined;
      }
      const name = isClient ? 'getClientId' : 'getSessionId';
      warn(`analytics error on ${name}`, name);
      return undefined;
    };
    try {
      // Without the shopper's consent, the ids aren't sent with an order.
      const [client, session] = consent ? await Promise.all([findId(CLIENT_ID), findId(SESSION_ID)]) : [];
      return {
        d: 1,
        ga_gp: platform,
        ga_gm: mode,
        ga_gc: consent,
        ga_gci: client,
        ga_gsi: session,
        ga_err: [...problems].join(';') || undefined,
        ga_warn: [...warnings].join(';') || undefined,
        dl_len: globalThis.dataLayer?.length,
      };
    } catch {
      this.pushDebug('analytics error on getting ga params c');
      return { err: 'gaparams-c' };
    } finally {
      warnings.clear();
    }
  }

  private get metadata(): string {
    return `platform:${this.platform};mode:${this.mode};consent:${this.consent}`;
  }

  private isIgnored(event: EventName): boolean {
    const { isDataLayerSelectContentActive, isDataLayerPageviewEventActive } = this.config.retailer!.settings;
    if (event === EVENTS.SELECT_CONTENT) return isDataLayerSelectContentActive === false;
    return event === EVENTS.PAGE_VIEW && isDataLayerPageviewEventActive === false;
  }

  private handleConsentFailure(): void {
    this.consent = false;
    this.reportProblem('analytics error on setting consent', 'consent');
  }

  private reportProblem(message: string, problem: string): void {
    this.problems.add(problem);
    this.pushDebug(message);
  }

  private loadContainerOnce(): void {
    if (this.hasContainer) return;
    this.hasContainer = true;
    // Ignores errors, because some browsers block this script.
    quietly(loadContainer(this.config.retailer!.googleTagManagerId!));
  }

  /** Returns the shopper's account. Rejects with `USER_ERRORS.NOT_LOGGED_IN` for a guest. */
  private async requireUserSettings(): Promise<UserSettings> {
    if (!this.session.getUserLoginData()) throw USER_ERRORS.NOT_LOGGED_IN;
    return this.users.getUserSettings();
  }

  private async enrich(events: AnalyticsEvent[]): Promise<void> {
    const { builder, config, mode } = this;
    const warn = (message: string) => this.pushDebug(message);
    const found = await collectEnrichment({ retailer: config.retailer, user: this.requireUserSettings(), warn });
    if (mode === MODES.NATIVE) delete found.userEmail;
    builder.enrichEvents(events, found);
    if (found.withError) throw new Error('incomplete');
  }

  private send(event: AnalyticsEvent, isLogged: boolean): void {
    const logOutcome = (failure?: unknown) => {
      const { message } = Object(failure) as Partial<Error>;
      const outcome = failure ? 'error' : 'info';
      if (isLogged) {
        this.logToBackEnd({
          message: `analytics ${outcome} on pushing event ${event.event}`,
          event: asJson(event),
          error: message,
        });
      }
    };
    this.resetFieldsAndSend(event).then(() => logOutcome(), logOutcome);
  }

  /**
   * Sends an entry to analytics. For the tag manager, first resets fields that the previous entry may have set, because
   * the tag manager would otherwise reuse their values.
   */
  private async resetFieldsAndSend(entry: Record<string, unknown>): Promise<void> {
    try {
      if (this.mode === MODES.NATIVE) {
        const { event, ecommerce, ...others } = entry as AnalyticsEvent;
        await this.shell!.analytics!.logEvent(event, { ...others, ...ecommerce });
      } else {
        const fields = ['ecommerce', 'qv_message', 'qv_metadata', 'error_description', ...this.builder.CUSTOM_PARAMS];
        enqueue(Object.fromEntries(fields.map(field => [field, null])), entry);
      }
    } catch (error) {
      this.warnings.add(this.mode === MODES.NATIVE ? 'push-firebase' : 'push-gtm');
      throw error;
    }
  }

  private logToBackEnd(entry: { message: string; event?: string; error?: string }): void {
    const data = { ...entry, metadata: this.metadata, userId: this.userId };
    const url = '/v2/retailers/:rid/analytic-services/_log';
    quietly(this.api.request({ method: 'POST', url, data }, { fireAndForgot: true }));
  }
}

function asJson(event: AnalyticsEvent): string {
  try {
    return JSON.stringify(event);
  } catch (error) {
    return `json error - ${(error as Error).message}`;
  }
}
