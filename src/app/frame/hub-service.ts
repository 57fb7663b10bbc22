import { Injectable, inject } from '@angular/core';
import { Api } from './api/api';
import type { HubRetailer } from './mobile-data';

declare global {
  /** Set if a hub's phone app shows this shop inside itself. */
  var qvHostMobileAppId: string | undefined;
}

/** Loads data of the hub to which this shop belongs. A hub is a portal for the shops of several retailers. */
@Injectable({ providedIn: 'root' })
export class HubService {
  private readonly api = inject(Api);
  private data?: Promise<HubRetailer>;

  /** Returns the hub's data. They are cached, but `force` loads them again. */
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

/** Returns the URL by which a shopper returns from this shop to the hub. */
export function hubUrl(domain: string): string {
  const { origin, hostname, protocol } = location;
  const appId = globalThis.qvHostMobileAppId;
  if (appId) return `${origin}/?mobileAppId=${encodeURIComponent(appId)}&clear=1`;
  if (hostname === 'localhost') return `${origin}/?domain=${domain}&clear=1`;
  return `${protocol}//${domain}/?clear=1`;
}
