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
   * Reports to analytics that the shopper has tapped a promotion. Also notifies the back end if the id of the
   * advertisement is known. If the shopper has added a product to the cart on a screen that an advertisement has opened,
   * `promotion` is only that advertisement's id. Analytics then sends no event, because this is no tap on a promotion.
   */
  firePromotionEvent(promotion: TappedPromotion | number | string, type?: string): void {
    this.dataLayer.push(EVENTS.SELECT_PROMOTION, { promotion, data: { type } });
    const adId = typeof promotion === 'object' ? (promotion.adId ?? promotion.id) : Number(promotion);
    if (!adId) return;
    const url = '/v2/retailers/:rid/native-promotion/fire';
    quietly(this.api.request({ url, params: { adId } }, { fireAndForgot: true }));
  }
}
