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

/** What a shop event says beside what it is about. */
export interface PushedData {
  toState?: string;
  query?: string;
  results?: number;
  quantity?: number;
  /** Of the checkout. */
  step?: number;
  option?: string;
  clubMemberAmount?: number;
  email?: string;
  /** Of a request, or any other. */
  error?: unknown;
  type?: string;
  category?: string;
  action?: string;
  label?: Names;
  productsStartingPosition?: number;
}

/** What a shop event is about. */
export interface DataLayerPayload {
  data?: PushedData;
  /** Products, or records that hold one as `item`. */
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
  /** Its id, name and picture count. */
  promotion?: object;
  wishListItem?: Product;
}

/**
 * Takes every shop event that a retailer's marketing hears of. What makes analytics events of them is fetched while
 * the app is idle; until then they wait here, in order. What happens before the retailer is known, or without the
 * shopper's consent, is dropped.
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
  /** The cart that the shopper came with is there; only then does anything count as added. */
  private readonly cartReady = this.events.next('cart.update.complete');

  constructor() {
    void this.config.waitForInit().then(() => this.start());
  }

  /** Records a shop event. `isLogged` also tells the back end what became of it. */
  push(event: EventName, payload: DataLayerPayload = {}, isLogged = false): void {
    const path = this.router.urlService.path() || location.pathname;
    if (this.isActive || isLogged) this.tell(pipeline => pipeline.push(event, payload, path, isLogged));
  }

  /** The shopper has pressed something that the retailer counts. */
  click(label: string): void {
    this.push(EVENTS.SELECT_CONTENT, { data: { category: 'Button', action: 'Click', label } });
  }

  /** Adds to the trail by which lost purchases are found; `isLogged` also tells the back end. */
  pushDebug(message: string, isLogged = false): void {
    if (this.isActive || isLogged) this.tell(pipeline => pipeline.pushDebug(message, isLogged));
  }

  /** What ties an order to the visit; nothing where analytics is off. Never fails and never takes long. */
  async getGaParams(): Promise<GaParams | undefined> {
    if (!this.isActive) return undefined;
    const pipeline = await Promise.race([this.load(), wait(PARAMETERS_WITHIN)]);
    return pipeline ? pipeline.getGaParams() : { err: 'timeout' };
  }

  private start(): void {
    const { events, router } = this;
    if (!this.config.retailer?.settings.isDataLayerEventActive) return;
    this.isActive = true;
    const consent = this.consent.mayRecord();
    this.tell(pipeline => pipeline.start(consent));
    events.on('tracking.permissions.updated', () => {
      const consent = this.consent.mayRecord();
      this.tell(pipeline => pipeline.setConsent(consent));
    });
    events.on('login', () => this.tell(pipeline => pipeline.readUser()));
    events.on('logout', () => this.tell(pipeline => pipeline.forgetUser()));
    events.on('checkout', () => this.tell(pipeline => pipeline.keepQuiet()));
    events.on('checkoutFinished', () => this.tell(pipeline => pipeline.endQuiet()));
    void this.cartReady.then(() => this.tell(pipeline => (pipeline.isCartReady = true)));
    const see = (toState?: string) => this.push(EVENTS.PAGE_VIEW, { data: { toState } });
    // The first screen may have come before the retailer's settings.
    const { name } = router.globals.current;
    if (name) see(name);
    // Before the screen itself, which may have more to tell.
    const isSeen = (transition: Transition) => void (transition.dynamic() || see(transition.to().name));
    router.transitionService.onSuccess({}, isSeen, { priority: 1 });
  }

  private tell(work: (pipeline: Pipeline) => void): void {
    void this.load().then(work);
  }

  private load(): Promise<Pipeline> {
    return (this.pipeline ??= idle()
      .then(() => fetchPart(() => import('./pipeline/pipeline')))
      .then(({ Pipeline }) => this.injector.get(Pipeline)));
  }
}
