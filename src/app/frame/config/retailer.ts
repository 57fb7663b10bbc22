import { Injectable, inject } from '@angular/core';
import { Api } from '../api/api';
import type { RetailerSettings } from './types';

/** What the back end says of the retailer. */
@Injectable({ providedIn: 'root' })
export class Retailer {
  private readonly api = inject(Api);
  /** Address of the home background picture chosen at the last fetch. */
  backgroundImage?: string;

  /** One copy, shared for 30 minutes. */
  async getRetailerSettings(): Promise<RetailerSettings> {
    return qv.mobileData.retailer ?? this.api.request({ url: 'retailers/:rid/configuration', params: { isDoEbt: 1 } });
  }
}
