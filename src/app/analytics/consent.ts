import { Injectable, inject } from '@angular/core';
import { Config } from '../frame/config/config';
import { tryParseJson } from '../frame/json';
import { onDevice } from '../frame/kept';

/** The accepted categories of tracking. `_usedStrategy` is "allowAll" if this shop doesn't ask for consent. */
export interface ApprovedCookies {
  _time?: number | string;
  _usedStrategy?: string;
  [category: string]: unknown;
}

/** Stores on the device which tracking the shopper has accepted. */
@Injectable({ providedIn: 'root' })
export class Consent {
  private readonly config = inject(Config);

  approvedCookies = tryParseJson<ApprovedCookies | null>(onDevice.getItem('approvedCookies'), null);

  setApprovedCookies(approved: ApprovedCookies | null): void {
    this.approvedCookies = approved;
    onDevice.setItem('approvedCookies', JSON.stringify(approved));
  }

  /**
   * Whether analytics may record what the shopper does. True if this shop doesn't ask for consent, or if the shopper
   * has accepted analytics.
   */
  mayRecord(): boolean {
    const { retailer } = this.config;
    const isAsked = !retailer || !!retailer.isCookieWallEnabled || globalThis.nativeShell?.platform === 'ios';
    const { googleAnalytics, _usedStrategy } = this.approvedCookies ?? {};
    // With "allowAll", the shopper wasn't asked, so the stored categories are no consent.
    return !isAsked || (googleAnalytics === true && _usedStrategy !== 'allowAll');
  }
}
