import { Injectable, inject } from '@angular/core';
import { TransitionService } from '@uirouter/angular';

/**
 * Stores the badge whose explanation is open. It doesn't store the product, because a product may have several badges
 * on the screen. The explanation closes when the shopper opens another screen.
 */
@Injectable({ providedIn: 'root' })
export class OpenTooltip {
  badge?: object;

  constructor() {
    inject(TransitionService).onStart({}, () => void (this.badge = undefined));
  }
}
