import { Injectable, Injector, inject } from '@angular/core';
import { Transition, UIRouter } from '@uirouter/angular';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { fetchPart } from '../frame/fetch-part';
import type { Names } from '../frame/filters/name';
import { idle } from '../frame/later';
import { wait } from '../frame/wait';
import type { Product } from '../product/product';
import { Consent } from './consent';
import { EVENTS, EventName, PARAMETERS_WITHIN } from './enums';
import type { GaParams } from './pipeline/ga-params';
import type { Pipeline } from './pipeline/pipeline';

/** Details of a shop event. Each kind of event uses some of these fields. */
export interface PushedData {
  toState?: string;
  query?: string;
  results?: number;
  quantity?: number;
  /** Number of the checkout step. `option` is its name. */
  step?: number;
  option?: string;
  clubMemberAmount?: number;
  email?: string;
  /** The error of a failed request, or any other error. */
  error?: unknown;
  type?: string;
  category?: string;
  action?: string;
  label?: Names;
  productsStartingPosition?: number;
}

/** The products, the order or the promotion that a shop event is about, and further details. */
export interface DataLayerPayload {
  data?: PushedData;
  /** Products, or objects that contain a product in their field `item`. */
  products?: unknown[];
  purchase?: {
    id: number;
    affiliation?: string;
    revenue?: number | string;
    tax?: number | string;
    shipping?: number | string;
    coupon?: string;
    paymentType?: string;
  };
  /** Only the promotion's id, its name, and its picture or URL are reported. A mere id isn't reported. */
  promotion?: object | number | string;
  wishListItem?: Product;
}

/**
 * Records shop events for the retailer's analytics. The code that processes them, `Pipeline`, is loaded while the app
 * is idle, and the events wait for it. Events are dropped until the retailer's settings are loaded, if these switch
 * analytics off, and while the shopper's consent is missing.
 */
@Injectable({ providedIn: 'root' })
export class DataLayer {
  private readonly config = inject(Config);
  private readonly consent = inject(Consent);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly router = inject(UIRouter);

  private isActive = false;
  private pipeline?: Promise<Pipeline>;
  /**
   * Resolves when the cart has been synchronised with the back end for the first time. Earlier changes of the cart
   * aren't reported, because they may only restore products that were already in it.
   */
  private readonly cartReady = this.events.next('cart.update.complete');

  constructor() {
    void this.config.waitForInit().then(() => this.startRecording());
  }

  /** Records a shop event. With `isLogged`, also reports to the back end whether the event was sent to analytics. */
  push(event: EventName, payload: DataLayerPayload = {}, isLogged = false): void {
    const path = this.router.urlService.path() || location.pathname;
    if (this.isActive || isLogged) this.withPipeline(pipeline => pipeline.push(event, payload, path, isLogged));
  }

  /** Records a tap on the button with this name. */
  recordButtonClick(label: string): void {
    this.push(EVENTS.SELECT_CONTENT, { data: { category: 'Button', action: 'Click', label } });
  }

  /**
   * Sends a debug message to analytics, so that missing purchases can be traced. With `isLogged`, also sends it to the
   * back end.
   */
  pushDebug(message: string, isLogged = false): void {
    if (this.isActive || isLogged) this.withPipeline(pipeline => pipeline.pushDebug(message, isLogged));
  }

  /**
   * Returns data about this visit that is sent with an order, so that analytics can connect the two. Returns undefined
   * if analytics is off. Never rejects, and takes about a second at most.
   */
  async getGaParams(): Promise<GaParams | undefined> {
    if (!this.isActive) return undefined;
    const pipeline = await Promise.race([this.loadPipeline(), wait(PARAMETERS_WITHIN)]);
    return pipeline ? pipeline.getGaParams() : { err: 'timeout' };
  }

  private startRecording(): void {
    const { events, router } = this;
    if (!this.config.retailer?.settings.isDataLayerEventActive) return;
    this.isActive = true;
    const consent = this.consent.mayRecord();
    this.withPipeline(pipeline => pipeline.start(consent));
    events.on('tracking.permissions.updated', () => {
      const consent = this.consent.mayRecord();
      this.withPipeline(pipeline => pipeline.applyConsent(consent));
    });
    events.on('login', () => this.withPipeline(pipeline => pipeline.sendUserId()));
    events.on('logout', () => this.withPipeline(pipeline => pipeline.forgetUser()));
    events.on('checkout', () => this.withPipeline(pipeline => pipeline.muteMinorEventsBriefly()));
    events.on('checkoutFinished', () => this.withPipeline(pipeline => pipeline.unmuteMinorEvents()));
    void this.cartReady.then(() => this.withPipeline(pipeline => (pipeline.isCartReady = true)));
    const recordPageView = (toState?: string) => this.push(EVENTS.PAGE_VIEW, { data: { toState } });
    // The listener below is called for later screens, but not for one that is already open.
    const { name } = router.globals.current;
    if (name) recordPageView(name);
    // With priority 1, the page view is recorded before the new screen's own events.
    const recordTransition = (transition: Transition) =>
      void (transition.dynamic() || recordPageView(transition.to().name));
    router.transitionService.onSuccess({}, recordTransition, { priority: 1 });
  }

  private withPipeline(work: (pipeline: Pipeline) => void): void {
    void this.loadPipeline().then(work);
  }

  private loadPipeline(): Promise<Pipeline> {
    return (this.pipeline ??= idle()
      .then(() => fetchPart(() => import('./pipeline/pipeline')))
      .then(({ Pipeline }) => this.injector.get(Pipeline)));
  }
}
