import { Injectable, inject } from '@angular/core';
import { TransitionService } from '@uirouter/angular';

/**
 * Stores which badge's explanation is open. It is the badge and not the product, because a product may have several
 * badges on the screen. A change of the screen closes the explanation.
 */
@Injectable({ providedIn: 'root' })
export class OpenTooltip {
  badge?: object;

  constructor() {
    inject(TransitionService).onStart({}, () => void (this.badge = undefined));
  }
}
