import { Injectable, inject } from '@angular/core';
import { Api } from '../frame/api/api';
import { quietly } from '../frame/quietly';
import { DataLayer } from './data-layer';
import { EVENTS } from './enums';

/** A banner, recipe, video or advertisement that the shopper tapped. */
export interface TappedPromotion {
  adId?: number | string;
  id?: number | string;
}

@Injectable({ providedIn: 'root' })
export class Promotions {
  private readonly api = inject(Api);
  private readonly dataLayer = inject(DataLayer);

  /**
   * Reports to analytics that the shopper has tapped a promotion, or has added a product to the cart on a screen that
   * an advertisement has opened. Also notifies the back end if the id of the advertisement is known.
   */
  firePromotionEvent(promotion: TappedPromotion | number | string, type?: string): void {
    const isId = typeof promotion !== 'object';
    const tapped = isId ? { id: promotion } : promotion;
    this.dataLayer.push(EVENTS.SELECT_PROMOTION, { promotion: tapped, data: { type } });
    const adId = isId ? Number(promotion) : (promotion.adId ?? promotion.id);
    if (!adId) return;
    const url = '/v2/retailers/:rid/native-promotion/fire';
    quietly(this.api.request({ url, params: { adId } }, { fireAndForgot: true }));
  }
}
