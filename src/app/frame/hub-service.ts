import { Injectable, inject } from '@angular/core';
import { Api } from './api/api';
import type { HubRetailer } from './mobile-data';

declare global {
  /** Set by a hub's phone app that shows this shop inside itself. */
  var qvHostMobileAppId: string | undefined;
}

/** The portal of several retailers' shops to which this one belongs. */
@Injectable({ providedIn: 'root' })
export class HubService {
  private readonly api = inject(Api);
  private data?: Promise<HubRetailer>;

  /** The hub's record; held unless forced. */
  getData(id: number, force = false): Promise<HubRetailer> {
    if (force || !this.data) {
      this.data = this.api
        .request<{ retailer: HubRetailer }>({ url: `/v2/retailers/:rid/retailers/${id}` }, { fireAndForgot: true })
        .then(({ retailer }) => retailer);
      this.data.catch(() => (this.data = undefined));
    }
    return this.data;
  }
}

/** The way back to the hub. */
export function hubAddress(domain: string): string {
  const { origin, hostname, protocol } = location;
  const appId = globalThis.qvHostMobileAppId;
  if (appId) return `${origin}/?mobileAppId=${encodeURIComponent(appId)}&clear=1`;
  if (hostname === 'localhost') return `${origin}/?domain=${domain}&clear=1`;
  return `${protocol}//${domain}/?clear=1`;
}
