import { Injectable, inject } from '@angular/core';
import { Config } from '../frame/config/config';
import { tryParseJson } from '../frame/json';
import { onDevice } from '../frame/kept';

/** What the shopper allows to be tracked. */
export interface ApprovedCookies {
  _time?: number | string;
  _usedStrategy?: string;
  [category: string]: unknown;
}

/** What the shopper has answered about being tracked, as the device keeps it. */
@Injectable({ providedIn: 'root' })
export class Consent {
  private readonly config = inject(Config);

  approvedCookies = tryParseJson<ApprovedCookies | null>(onDevice.getItem('approvedCookies'), null);

  setApprovedCookies(approved: ApprovedCookies | null): void {
    this.approvedCookies = approved;
    onDevice.setItem('approvedCookies', JSON.stringify(approved));
  }

  /** Whether shop events may be recorded: no shopper is asked, or this one has accepted it. */
  mayRecord(): boolean {
    const { retailer } = this.config;
    const isAsked = !retailer || !!retailer.isCookieWallEnabled || globalThis.nativeShell?.platform === 'ios';
    const { googleAnalytics, _usedStrategy } = this.approvedCookies ?? {};
    // What was allowed while nobody was asked is no answer.
    return !isAsked || (googleAnalytics === true && _usedStrategy !== 'allowAll');
  }
}
