import { Injectable, inject } from '@angular/core';
import { inForm } from '../api/answer-form';
import { Api } from '../api/api';
import type { RequestError } from '../api/types';
import { API_BASE_URL, MOBILE_SERVICE_ID } from '../enums';
import { Events } from '../events';
import { onDevice } from '../kept';
import { CONFIGURATION } from './configuration';
import { parseSettings } from './parse-settings';
import type { RetailerSettings } from './types';

declare module '../events' {
  interface AppEvents {
    /** The configuration was fetched once more: `Retailer` has the new one, and `Config` that of the start. */
    'retailer.renewed': RetailerSettings;
  }
}

type ByCulture = Partial<Record<string, string>>;

export interface CameraPermissionPopup {
  title?: ByCulture;
  text?: ByCulture;
  allowButtonText?: ByCulture;
  notAllowButtonText?: ByCulture;
}

export interface AppVersionUpdatePopup {
  title?: ByCulture;
  text?: ByCulture;
  allowButtonText?: ByCulture;
}

const HELD_FOR = 30 * 60 * 1000;
const AGAIN_AFTER = 60 * 1000;
/** The first configuration is asked for again so soon, and then after twice the time, up to `AGAIN_AFTER`. */
const FIRST_AGAIN_AFTER = 2 * 1000;
const PICTURE_INDEX = 'zentaroHomePageImageIndex';

/** What the back end says of the retailer. */
@Injectable({ providedIn: 'root' })
export class Retailer {
  private readonly api = inject(Api);
  private readonly events = inject(Events);
  private settings?: Promise<RetailerSettings>;
  private latest?: RetailerSettings;
  private staleAt = Infinity;
  private askedAt = 0;
  private checking?: ReturnType<typeof setTimeout>;
  private domain?: Promise<string>;
  /** The back end's own addresses, as far as they are known; only they get the login token. */
  private readonly ownOrigins = new Set([origin(API_BASE_URL)]);
  private cameraPopup?: Promise<{ CameraPermissionPopup?: CameraPermissionPopup }>;
  private updatePopup?: Promise<{ AppVersionUpdatePopup?: AppVersionUpdatePopup }>;

  /** Address of the home background picture chosen at the last fetch. */
  backgroundImage?: string;
  /**
   * Set while the app can't start for want of the configuration; status 0 is no connection. Without `retry` it is being
   * asked for again.
   */
  failure?: { status: number; retry?: () => void };

  /**
   * One copy, shared. The first fetch goes on until it succeeds. After 30 minutes who asks has the next one fetched, but
   * nobody waits for it: until it is there, the copy before holds.
   */
  getRetailerSettings(): Promise<RetailerSettings> {
    this.settings ??= this.load(true).catch(error => {
      this.settings = undefined;
      throw error;
    });
    if (Date.now() >= this.staleAt) void this.renew();
    return this.settings;
  }

  /** What `getRetailerSettings` would answer, if it is at hand. */
  get current(): RetailerSettings | undefined {
    return this.latest;
  }

  /** Something speaks against the configuration: it is fetched again, but never twice a minute. */
  check(): void {
    this.checking ??= setTimeout(
      () => {
        this.checking = undefined;
        void this.renew();
      },
      this.askedAt + AGAIN_AFTER - Date.now(),
    );
  }

  /** The retailer's texts of the dialog that asks for the camera. */
  getCameraPermissionPopupSettings(): Promise<{ CameraPermissionPopup?: CameraPermissionPopup }> {
    return (this.cameraPopup ??= this.api.request({
      url: 'v2/retailers/:rid/configurations/cameraPermissionPopup',
    }));
  }

  /** The retailer's texts of the dialog that asks for an update of the app. */
  getAppVersionUpdatePopupSettings(): Promise<{ AppVersionUpdatePopup?: AppVersionUpdatePopup }> {
    return (this.updatePopup ??= this.api.request({
      url: 'v2/retailers/:rid/configurations/appVersionUpdatePopup',
    }));
  }

  /** The base of every relative address, with a "/" at its end. Never fails. */
  getRetailerMainDomain(): Promise<string> {
    return (this.domain ??= this.findDomain().then(domain => {
      this.ownOrigins.add(origin(domain));
      return domain;
    }));
  }

  /** Whether an address is the back end's, so that it may get the login token. */
  isOwnAddress(url: string): boolean {
    return this.ownOrigins.has(origin(url));
  }

  private async renew(): Promise<void> {
    this.staleAt = Infinity;
    const settings = await this.load(false).catch(() => undefined);
    if (!settings) return void (this.staleAt = Date.now() + AGAIN_AFTER);
    this.settings = Promise.resolve(settings);
    this.events.emit('retailer.renewed', settings);
  }

  private async load(isFirst: boolean): Promise<RetailerSettings> {
    this.askedAt = Date.now();
    const { retailer: embedded, multiRetailers } = qv.mobileData;
    // Later the app's own records hang on them, which lead back to themselves.
    const onPage = isFirst ? [embedded ?? [], multiRetailers.retailers ?? []].flat() : [];
    for (const each of onPage) parseSettings(inForm(each, CONFIGURATION.url));
    const retailer = embedded ?? parseSettings(await this.fetch(isFirst));
    if (!embedded) this.staleAt = Date.now() + HELD_FOR;
    this.rotatePicture(retailer);
    const videos = retailer.homePageVideos ?? [];
    retailer.homePageActiveVideo =
      videos.find(({ serviceId }) => Number(serviceId) === MOBILE_SERVICE_ID) ?? retailer.homePageActiveVideo;
    // Where the retailer has none, the first branch's was taken.
    retailer.contactPhone ||= this.latest?.contactPhone;
    return (this.latest = retailer);
  }

  private async fetch(isFirst: boolean): Promise<RetailerSettings> {
    for (let pause = FIRST_AGAIN_AFTER; ; pause = Math.min(2 * pause, AGAIN_AFTER)) {
      try {
        const retailer = await this.api.request<RetailerSettings>(
          CONFIGURATION,
          // At the start the page's placeholder shows, and later nobody waits.
          { hideError: true, ownLoading: true },
        );
        if (retailer.id) {
          this.failure = undefined;
          return retailer;
        }
        // A network that wants a login answers every request with a page of its own.
        throw new Error('The answer is no retailer configuration');
      } catch (failure) {
        if (!isFirst) throw failure;
        const { status = 0 } = failure as Partial<RequestError>;
        await this.pause(pause, status);
      }
    }
  }

  /** The shopper is told meanwhile, and needn't wait. */
  private async pause(ms: number, status: number): Promise<void> {
    let timer!: ReturnType<typeof setTimeout>;
    await new Promise<void>(retry => {
      this.failure = { status, retry };
      timer = setTimeout(retry, ms);
    });
    clearTimeout(timer);
    this.failure = { status };
  }

  private rotatePicture({ homePageImages = [] }: RetailerSettings): void {
    const pictures = homePageImages.filter(({ serviceId }) => Number(serviceId) === MOBILE_SERVICE_ID);
    if (!pictures.length) return;
    const last = Number(onDevice.getItem(PICTURE_INDEX) ?? 0);
    const index = last >= 0 ? Math.trunc(last + 1) % pictures.length : 0;
    onDevice.setItem(PICTURE_INDEX, String(index));
    this.backgroundImage = pictures[index].url;
  }

  private async findDomain(): Promise<string> {
    if (qv.mobileData.apiUrl) return qv.mobileData.apiUrl;
    const get = <T>(url: string) => this.api.request<T>({ url }, { fireAndForgot: true });
    try {
      const { url } = await get<{ url?: string }>(`${API_BASE_URL}v2/retailers/:rid/domains/main`);
      const candidate = url ? `https://${url.replace(/\/?$/, '/')}` : API_BASE_URL;
      if (candidate === API_BASE_URL || (await get(`${candidate}ping`)) === 'pong') return candidate;
    } catch (failure) {
      console.error('Cannot get retailer main domain', (failure as RequestError).status ?? failure);
    }
    return API_BASE_URL;
  }
}

const origin = (url: string) => new URL(url, location.href).origin;
