import { Injectable, inject } from '@angular/core';
import { Config } from '../frame/config/config';
import { DialogAvailability } from '../frame/dialogs/dialog-availability';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { NativeShellService } from '../frame/shell/native-shell-service';
import { Consent } from './consent';

declare module '../frame/events' {
  interface AppEvents {
    /** Emitted when it is known whether the shopper may be tracked, even if they weren't asked on this visit. */
    'tracking.permissionRequested': void;
    'tracking.permissions.updated': void;
  }
}

export const COOKIE_CATEGORIES = ['marketing', 'additionalFeatures', 'audienceMeasurement', 'googleAnalytics'] as const;
export type CookieCategories = Record<(typeof COOKIE_CATEGORIES)[number], boolean>;

export const ALL_COOKIES: CookieCategories = {
  marketing: true,
  additionalFeatures: true,
  audienceMeasurement: true,
  googleAnalytics: true,
};

export interface TrackingPermission {
  /** Null as long as the shopper hasn't decided. */
  isTrackingAllowed: boolean | null;
  /** The accepted cookies, if they still have to be stored. */
  cookies?: CookieCategories;
}

/** The first version of iOS that asks for permission to track with its own dialog. */
const APP_TRACKING_TRANSPARENCY_SUPPORTED = 14;

const UNDECIDED: TrackingPermission = { isTrackingAllowed: null };
const ALLOWED: TrackingPermission = { isTrackingAllowed: true };
const REFUSED: TrackingPermission = { isTrackingAllowed: false };
const ALL_ALLOWED: TrackingPermission = { isTrackingAllowed: true, cookies: ALL_COOKIES };

/** Finds out whether the shopper may be tracked. Asks them only if their consent is needed and not known yet. */
@Injectable({ providedIn: 'root' })
export class TrackingTransparency {
  private readonly availability = inject(DialogAvailability);
  private readonly config = inject(Config);
  private readonly consent = inject(Consent);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly shell = inject(NativeShellService).shell;
  private strategy: 'allowAll' | 'cookieWall' | 'native' = 'allowAll';

  /** Null until it is decided. After that, it stays the same until the app restarts. */
  isTrackingAllowed: boolean | null = null;
  private readonly initiated = this.applyKnownPermission();

  /** Resolves when it is known whether the shopper may be tracked, even if they refuse. */
  async waitForPermission(): Promise<true> {
    if (this.isTrackingAllowed === null) await this.events.next('tracking.permissionRequested');
    return true;
  }

  /** Asks the shopper whether they may be tracked, unless that is known. Never rejects. */
  async requestTrackingPermission(): Promise<void> {
    await this.initiated;
    if (this.isTrackingAllowed === null) {
      await this.applyPermission(async () => {
        await this.availability.requestDialog('TRACKING');
        return this.askForPermission();
      });
    }
    this.emitIfDecided();
  }

  /** Stores on the device which cookies the shopper has accepted. */
  storeAcceptedCookies(cookies: CookieCategories): void {
    const accepted = Object.entries(cookies).filter(([, isOn]) => isOn);
    this.consent.setApprovedCookies({
      ...Object.fromEntries(accepted),
      _time: new Date().toISOString(),
      _usedStrategy: this.strategy,
    });
  }

  private async applyKnownPermission(): Promise<void> {
    await this.config.waitForInit();
    await this.applyPermission(() => {
      this.strategy = this.chooseStrategy();
      const { approvedCookies } = this.consent;
      // Removes the stored answer if it was given under another strategy, for example before the retailer asked for
      // consent.
      if (approvedCookies && approvedCookies._usedStrategy !== this.strategy) this.consent.setApprovedCookies(null);
      return this.getKnownPermission();
    });
    this.emitIfDecided();
  }

  private chooseStrategy() {
    const { shell } = this;
    const asksItself =
      parseInt(shell?.osVersion ?? '', 10) >= APP_TRACKING_TRANSPARENCY_SUPPORTED && shell?.trackingTransparency;
    if (shell?.platform === 'ios') return asksItself ? 'native' : 'cookieWall';
    return this.config.retailer?.isCookieWallEnabled ? 'cookieWall' : 'allowAll';
  }

  private async getKnownPermission(): Promise<TrackingPermission> {
    const { approvedCookies } = this.consent;
    if (this.strategy === 'native') {
      const { isLimited, isDetermined } = await this.shell!.trackingTransparency!.getState();
      if (isLimited) return isDetermined ? REFUSED : UNDECIDED;
    }
    if (approvedCookies) return ALLOWED;
    if (this.strategy !== 'cookieWall') return ALL_ALLOWED;
    return this.config.preventDialogsOnLoad ? REFUSED : UNDECIDED;
  }

  private async askForPermission(): Promise<TrackingPermission> {
    if (this.strategy === 'native') {
      return (await this.shell!.trackingTransparency!.request()) ? ALL_ALLOWED : REFUSED;
    }
    return this.design.dialog({
      load: () => import('./cookie-wall/cookie-wall').then(m => m.CookieWall),
      clickOutsideToClose: false,
      comesAgain: true,
      multiple: false,
    });
  }

  /**
   * Applies and stores the permission that `find` returns. A failure counts as a refusal. A refusal is stored as null,
   * so the shopper may be asked again on the next visit.
   */
  private async applyPermission(find: () => Promise<TrackingPermission>): Promise<void> {
    const { isTrackingAllowed, cookies } = await find().catch(() => REFUSED);
    if (isTrackingAllowed === false) this.consent.setApprovedCookies(null);
    else if (cookies) this.storeAcceptedCookies(cookies);
    this.isTrackingAllowed = isTrackingAllowed;
  }

  private emitIfDecided(): void {
    if (this.isTrackingAllowed === null) return;
    this.events.emit('tracking.permissionRequested');
    this.events.emit('tracking.permissions.updated');
  }
}
