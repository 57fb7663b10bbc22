import { Injectable, inject } from '@angular/core';
import { normalizeFields } from '../api/answer-form';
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
    /**
     * The configuration was loaded again. `Retailer` has the new one, but `Config` still has the one from the start of
     * the app.
     */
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
/**
 * If the configuration can't be loaded at the start of the app, the app tries again after this pause. The pause doubles
 * with each failure, up to `AGAIN_AFTER`.
 */
const FIRST_AGAIN_AFTER = 2 * 1000;
const PICTURE_INDEX = 'zentaroHomePageImageIndex';

/** Loads the retailer's configuration, and other data about the retailer, from the back end. */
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
  /** The origins that are known to be the back end's. Only requests to these contain the login token. */
  private readonly ownOrigins = new Set([originOf(API_BASE_URL)]);
  private cameraPopup?: Promise<{ CameraPermissionPopup?: CameraPermissionPopup }>;
  private updatePopup?: Promise<{ AppVersionUpdatePopup?: AppVersionUpdatePopup }>;

  /**
   * URL of the home screen's background picture. The retailer's pictures take turns: each time the configuration is
   * loaded, the next one is chosen.
   */
  backgroundImage?: string;
  /**
   * Set while the app can't start because the configuration couldn't be loaded. `retry` repeats the request at once. It
   * is missing while the request is being repeated.
   */
  failure?: { status: number; retry?: () => void };

  /**
   * Returns the configuration. The first request is repeated until it succeeds. If the response is older than 30
   * minutes, a call also starts to load the configuration again, but returns the old one without waiting.
   */
  getRetailerSettings(): Promise<RetailerSettings> {
    this.settings ??= this.loadSettings(true).catch(error => {
      this.settings = undefined;
      throw error;
    });
    if (Date.now() >= this.staleAt) void this.reloadSettings();
    return this.settings;
  }

  /** The latest configuration, or undefined if none is loaded yet. */
  get latestSettings(): RetailerSettings | undefined {
    return this.latest;
  }

  /**
   * Loads the configuration again, but not more than once a minute. Call this if something suggests that it has
   * changed.
   */
  check(): void {
    this.checking ??= setTimeout(
      () => {
        this.checking = undefined;
        void this.reloadSettings();
      },
      this.askedAt + AGAIN_AFTER - Date.now(),
    );
  }

  getCameraPermissionPopupSettings(): Promise<{ CameraPermissionPopup?: CameraPermissionPopup }> {
    return (this.cameraPopup ??= this.api.request({
      url: 'v2/retailers/:rid/configurations/cameraPermissionPopup',
    }));
  }

  getAppVersionUpdatePopupSettings(): Promise<{ AppVersionUpdatePopup?: AppVersionUpdatePopup }> {
    return (this.updatePopup ??= this.api.request({
      url: 'v2/retailers/:rid/configurations/appVersionUpdatePopup',
    }));
  }

  /** Returns the URL to which the relative URLs of requests are appended. Never rejects. */
  getRetailerMainDomain(): Promise<string> {
    return (this.domain ??= this.findMainDomain().then(domain => {
      this.ownOrigins.add(originOf(domain));
      return domain;
    }));
  }

  /** Whether a URL belongs to the back end. Only then may a request to it contain the login token. */
  isBackEndUrl(url: string): boolean {
    return this.ownOrigins.has(originOf(url));
  }

  private async reloadSettings(): Promise<void> {
    this.staleAt = Infinity;
    const settings = await this.loadSettings(false).catch(() => undefined);
    if (!settings) return void (this.staleAt = Date.now() + AGAIN_AFTER);
    this.settings = Promise.resolve(settings);
    this.events.emit('retailer.renewed', settings);
  }

  private async loadSettings(isFirst: boolean): Promise<RetailerSettings> {
    this.askedAt = Date.now();
    const { retailer: embedded, multiRetailers } = qv.mobileData;
    // The start page may contain the configurations of retailers. They are converted only at the start, because the app
    // later adds circular references to them, which the conversion can't handle.
    const onPage = isFirst ? [embedded ?? [], multiRetailers.retailers ?? []].flat() : [];
    for (const each of onPage) parseSettings(normalizeFields(each, CONFIGURATION.url));
    const retailer = embedded ?? parseSettings(await this.requestSettings(isFirst));
    if (!embedded) this.staleAt = Date.now() + HELD_FOR;
    this.chooseNextPicture(retailer);
    const videos = retailer.homePageVideos ?? [];
    retailer.homePageActiveVideo =
      videos.find(({ serviceId }) => Number(serviceId) === MOBILE_SERVICE_ID) ?? retailer.homePageActiveVideo;
    // If the retailer has no phone number, `ChosenArea` has added that of a branch to the previous configuration.
    // Copies it to the new one.
    retailer.contactPhone ||= this.latest?.contactPhone;
    return (this.latest = retailer);
  }

  private async requestSettings(isFirst: boolean): Promise<RetailerSettings> {
    for (let pause = FIRST_AGAIN_AFTER; ; pause = Math.min(2 * pause, AGAIN_AFTER)) {
      try {
        const retailer = await this.api.request<RetailerSettings>(
          CONFIGURATION,
          // Shows no loading indicator. At the start of the app, the page has a placeholder, and later, nobody waits
          // for the response.
          { hideError: true, ownLoading: true },
        );
        if (retailer.id) {
          this.failure = undefined;
          return retailer;
        }
        // A Wi-Fi network that requires a login may have responded instead of the back end.
        throw new Error('The answer is no retailer configuration');
      } catch (failure) {
        if (!isFirst) throw failure;
        const { status = 0 } = failure as Partial<RequestError>;
        await this.waitForRetry(pause, status);
      }
    }
  }

  /**
   * Waits before the request is repeated. Meanwhile, the screen shows the failure, and the shopper can retry at once.
   */
  private async waitForRetry(ms: number, status: number): Promise<void> {
    let timer!: ReturnType<typeof setTimeout>;
    await new Promise<void>(retry => {
      this.failure = { status, retry };
      timer = setTimeout(retry, ms);
    });
    clearTimeout(timer);
    this.failure = { status };
  }

  private chooseNextPicture({ homePageImages = [] }: RetailerSettings): void {
    const pictures = homePageImages.filter(({ serviceId }) => Number(serviceId) === MOBILE_SERVICE_ID);
    if (!pictures.length) return;
    const last = Number(onDevice.getItem(PICTURE_INDEX) ?? 0);
    const index = last >= 0 ? Math.trunc(last + 1) % pictures.length : 0;
    onDevice.setItem(PICTURE_INDEX, String(index));
    this.backgroundImage = pictures[index].url;
  }

  private async findMainDomain(): Promise<string> {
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

const originOf = (url: string) => new URL(url, location.href).origin;
