import { Injectable, Injector, inject } from '@angular/core';
import type { Cart } from '../cart/cart';
import { Config } from '../frame/config/config';
import { fetchPart } from '../frame/fetch-part';

/** The cart for the bars, which show before its code is there. */
@Injectable({ providedIn: 'root' })
export class LoadedCart {
  cart?: Cart;

  constructor() {
    const injector = inject(Injector);
    void inject(Config)
      .waitForInit()
      .then(async () => (this.cart = injector.get((await fetchPart(() => import('../cart/cart'))).Cart)));
  }
}
